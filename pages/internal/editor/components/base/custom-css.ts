import type { QZ_Component } from '../../model/QZ_Component.ts';

/** CSS property names with their values, in the order written. */
export type Declarations = Readonly<Record<string, string>>;

/** What stands in `cssJson`: the user's declarations for each part of a component's drawing. */
type StyledParts = Readonly<Record<string, Declarations>>;

interface Styled {
  readonly cssJson?: string;
  /** The parts of the drawing that take CSS of their own; most kinds have one, named after them. */
  readonly cssClasses?: readonly string[];
}

export function cssClassesOf(component: QZ_Component): readonly string[] {
  const { cssClasses = [`${component.NAME.replace(/^QZ_|\d+$/g, '').toLowerCase()}_css`] } = component as Styled;
  return cssClasses;
}

/** The custom CSS of a part, as a style for its element. It goes last into `look`. */
export function customLook(component: QZ_Component): Declarations {
  const [part = ''] = cssClassesOf(component);
  const { cssJson } = component as Styled;
  return cssJson ? harmless(Object.entries(parseCustomCSS(cssJson)[part] ?? {})) : {};
}

/** A broken text counts as none. */
export function parseCustomCSS(json = ''): StyledParts {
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
function harmless(entries: Iterable<readonly [name: string, value: string]>): Declarations {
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
