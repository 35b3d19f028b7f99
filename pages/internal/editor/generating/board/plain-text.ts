/** Whole scripts and styles, any other tag, or a character reference. */
const markup = /<(script|style)\b[\s\S]*?<\/\1\s*>|<[^<>]*>|&(?:#(\d+)|#x([\da-f]+)|([a-z]+));/gi;

const named: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: ' ' };

/** The words of a rich text that may have been encoded twice, as what a model hands over often is. Any other text stays as it is. */
export function plainTextFromRich(value: unknown): string {
  let text = String(value ?? '');
  if (!/[<&]/.test(text)) return text;
  // A third time would take away what somebody has really typed.
  for (let pass = 0; pass < 2; pass++) {
    const plain = text.replace(markup, (written, _element, decimal?: string, hex?: string, name?: string) => {
      if (name) return named[name.toLowerCase()] ?? written;
      if (!decimal && !hex) return ' ';
      const code = decimal ? Number.parseInt(decimal, 10) : Number.parseInt(hex ?? '', 16);
      return code >= 9 && code <= 0x10ffff ? String.fromCodePoint(code) : written;
    });
    if (plain === text) break;
    text = plain;
  }
  return text.replaceAll('\u00a0', ' ');
}
