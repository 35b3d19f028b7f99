/** What makes up the look of a topic or an arrow. What would place it, or reach beyond it, is left out. */
const properties =
  /^(color|background|backgroundColor|font(Size|Family|Weight|Style)|textDecoration|textTransform|textAlign|letterSpacing|lineHeight|opacity|border|border(Color|Width|Style|Radius)|padding|width|stroke|strokeWidth|strokeDasharray)$/;

/** A value that would load something from elsewhere. */
const loads = /url|image|src|var\(/i;

/** The CSS of a stored style, which may come from anywhere. */
export function topicLook(style: unknown): Record<string, string> {
  const found: Record<string, string> = {};
  for (const [name, value] of Object.entries(Object(style))) {
    const text = typeof value === 'number' && /size|width$|radius|padding/i.test(name) ? `${value}px` : String(value);
    const cssName = name.replaceAll(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
    if (properties.test(name) && !loads.test(text) && CSS.supports(cssName, text)) found[name] = text;
  }
  return found;
}
