/*
 * Translates stored text properties and rich text into the names and plain characters that a Figma
 * text takes. The functions accept unknown values and fall back to a default, such as Regular,
 * Inter or LEFT, instead of failing. Weight and slant are joined in one style name, which the SVG
 * drawing later takes apart again.
 */
import { type FontChoice, fontFamilyOf, isKnownFont } from '#common/fonts/local-fonts.ts';
import { runsFromRight } from '#common/utils/from-right.ts';

/**
 * The SVG drawing has the same names in the same order to get back to the weight, so both lists
 * must change together.
 */
const styleNames = ['Thin', 'Extra Light', 'Light', 'Regular', 'Medium', 'Semi Bold', 'Bold', 'Extra Bold', 'Black'];

const families = [
  'Source Sans Pro',
  'Arial',
  'Helvetica',
  'Verdana',
  'Georgia',
  'Times New Roman',
  'Courier New',
  'Trebuchet MS',
  'Impact',
  'Comic Sans MS',
  'Open Sans',
  'Roboto',
  'Lato',
  'Montserrat',
  'Raleway',
  'Poppins',
  'Nunito',
  'Inter',
];

const alignments: Record<string, string> = { center: 'CENTER', right: 'RIGHT', justify: 'JUSTIFIED' };

/** The characters of a rich text, also of one whose tags were encoded. */
export function stripHTML(value: unknown): string {
  let text = value ? String(value) : '';
  // Repeats until nothing changes, because a text may be encoded more than once: `&amp;lt;`
  // becomes `&lt;` and then a bracket. Tags can be removed only after that.
  for (let before = ''; before !== text; ) [before, text] = [text, decodedReferences(text)];
  return text
    .replace(/<br\s*\/?>|<\/(div|p)>/gi, '\n')
    .replace(/<\/?[a-z!][^>]*>/gi, '')
    .trim()
    .replace(/^[ \t]+$/gm, '');
}

/** Decodes the character references of a text, and nothing else in it. */
export function decodedReferences(text: string): string {
  // A text area keeps its content as text. The dot is there because the parser drops a line break
  // right at its start; `slice` takes the dot off again.
  const read = (reference: string) => new DOMParser().parseFromString(`<textarea>.${reference}`, 'text/html').body.textContent.slice(1);
  return text.replace(/&#?\w+;/g, read);
}

export function fontWeightToFigma(weight: unknown): number {
  if (typeof weight === 'number') return weight || 400;
  const text = String(weight).toLowerCase();
  if (/^[1-9]00$/.test(text)) return Number(text);
  return text === 'bold' ? 700 : text === 'lighter' ? 100 : 400;
}

export function fontStyleToFigma(weight: unknown, style: unknown): string {
  // Rounds up to the next hundred: 650 gives Bold, and anything above 900 Black.
  const name = styleNames[Math.max(0, Math.ceil(fontWeightToFigma(weight) / 100) - 1)] ?? 'Black';
  if (String(style).toLowerCase() !== 'italic') return name;
  return name === 'Regular' ? 'Italic' : `${name} Italic`;
}

export function resolveFontFamily(fontTypeID: unknown, component: FontChoice = {}): string {
  if (!fontTypeID) return 'Inter';
  const font = { fontType: String(fontTypeID), isGoogleFontUsed: component.isGoogleFontUsed ?? false };
  // An unknown font keeps its own ID as its name.
  const name = (isKnownFont(font) ? fontFamilyOf(font) : font.fontType).replace(/["']/g, '');
  return families.find((family) => keyOf(family) === keyOf(name)) ?? name;
}

/** `words` that run from the right begin there where nobody has chosen. */
export const textAlignToFigma = (textAlign: unknown, words = ''): string =>
  alignments[String(textAlign).toLowerCase()] ?? (textAlign === 'left' && runsFromRight(words) ? 'RIGHT' : 'LEFT');

export function textDecorationToFigma(textDecoration: unknown): string {
  const text = String(textDecoration);
  return text.includes('underline') ? 'UNDERLINE' : text.includes('line-through') ? 'STRIKETHROUGH' : 'NONE';
}

const keyOf = (name: string) => name.toLowerCase().replace(/[\s_-]/g, '');
