/** CSS property names with their values, in the order written. */
export type Declarations = Readonly<Record<string, string>>;

/** The user's declarations for each part of a component's drawing, by the names in its `cssClasses`. */
export type StyledParts = Readonly<Record<string, Declarations>>;

/** A broken text counts as none. */
export function parseCustomCSS(json: string): StyledParts {
  if (json.trim() === '') return {};
  try {
    return Object(JSON.parse(json)) as StyledParts;
  } catch {
    return {};
  }
}

/** The declarations of a text as the user types it. */
export function parseDeclarations(text: string): Declarations {
  const pieces = text.replace(/\/\*.*?\*\//gs, '').match(/(?:"[^"]*"|'[^']*'|\([^)]*\)|[^;])+/g) ?? [];
  const entries = pieces.map((piece) => piece.split(/:(.*)/s) as [string, string]);
  return harmless(entries.map(([name, value = '']) => [name.trim().toLowerCase(), value]));
}

/** What the browser understands of declarations, each value up to its end. `position` is refused, as in rich text. */
export function harmless(entries: Iterable<readonly [name: string, value: string]>): Declarations {
  const { style } = document.createElement('i');
  const understood: Record<string, string> = {};
  for (const [name, value] of entries) {
    style.cssText = `${name}: ${value}`;
    const read = style.getPropertyValue(name);
    if (read && name.toLowerCase() !== 'position') understood[name] = style.getPropertyPriority(name) ? `${read} !important` : read;
  }
  return understood;
}

export function writeDeclarations(declarations: Declarations = {}): string {
  return Object.entries(declarations)
    .map(([name, value]) => `${name}: ${value};`)
    .join('\n');
}
