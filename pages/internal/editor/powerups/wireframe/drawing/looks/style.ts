import { clamp } from '#contract/clamp.ts';
import { gradientOf, isHexColor } from './colors.ts';

/** What a widget's own style may set. */
export interface StyleField {
  readonly kind: 'color' | 'font' | 'boolean' | 'number';
  /** A linear gradient will do too. */
  readonly gradient?: true;
  /** Takes the place of the theme's field of that name. */
  readonly token?: true;
  readonly min?: number;
  readonly max?: number;
  /** The only numbers that count. */
  readonly values?: readonly number[];
  /** What stored numbers are rounded to. */
  readonly step?: number;
  /** The value that shows whether a widget uses the field. */
  readonly probe?: number | boolean;
  /** Shapes the words. */
  readonly type?: true;
  /** Counts in every theme, also in those that keep their colours. */
  readonly structure?: true;
  /** What an AI agent is told about it. */
  readonly ai: string;
}

export const STYLE = {
  surface: { kind: 'color', gradient: true, token: true, ai: 'its background, a colour or a linear-gradient' },
  fill: { kind: 'color', gradient: true, token: true, ai: 'its quiet fills, a colour or a linear-gradient' },
  accent: { kind: 'color', gradient: true, token: true, ai: 'what stands out in it, a colour or a linear-gradient' },
  line: { kind: 'color', gradient: true, token: true, ai: 'its outline, a colour or a linear-gradient' },
  icon: { kind: 'color', token: true, ai: 'its icons, a colour' },
  text: { kind: 'color', ai: 'its main words, a colour' },
  font: { kind: 'font', token: true, type: true, ai: 'a web font by its name' },
  size: { kind: 'number', min: 6, max: 200, step: 0.1, type: true, structure: true, ai: 'pixels of its main words, the others grow along' },
  weight: { kind: 'number', values: [300, 400, 500, 600, 700, 800], type: true, structure: true, ai: 'of its main words, 300 to 800' },
  italic: { kind: 'boolean', type: true, structure: true, ai: 'slants its main words, true' },
  leading: {
    kind: 'number',
    min: 0.8,
    max: 4,
    step: 0.01,
    token: true,
    type: true,
    structure: true,
    ai: 'from line to line of its words, in sizes of them, such as 1.5',
  },
  tracking: { kind: 'number', min: -5, max: 30, step: 0.01, token: true, type: true, structure: true, ai: 'pixels between its letters' },
  radius: { kind: 'number', min: 0, max: 100, step: 1, token: true, probe: 13, ai: 'pixels of its corners' },
  lineW: { kind: 'number', min: 0, max: 12, step: 0.5, token: true, probe: 5, ai: 'pixels of its outline' },
} as const satisfies Readonly<Record<string, StyleField>>;

export type StyleKey = keyof typeof STYLE;

export const widgetStyleKeys = Object.keys(STYLE) as StyleKey[];
export const TYPE_KEYS = widgetStyleKeys.filter((key) => 'type' in STYLE[key]);

/** The colours that a widget paints with, the likeliest one to be meant first. Words take theirs in every widget. */
export const COLOR_KEYS = ['surface', 'fill', 'accent', 'line', 'icon'] as const satisfies StyleKey[];
export type ColorKey = (typeof COLOR_KEYS)[number];

/** The checked values of a style. */
export type NodeStyle = { readonly [Key in StyleKey]?: ValueOf<(typeof STYLE)[Key]['kind']> };
type ValueOf<Kind> = Kind extends 'number' ? number : Kind extends 'boolean' ? true : string;

/** The name of a family, as the directory of web fonts has it, or that of a font file, which is the family of an uploaded font. */
export const isFontName = (name: string): boolean => /^\s*[\p{L}\d][\p{L}\d ]{1,39}\s*$/u.test(name) || isFontFile(name);

/** Nothing in it ends the quotes of a style sheet, or is markup. */
const isFontFile = (name: string): boolean => /^[^\p{C}\p{Zl}\p{Zp}"\\<>{};]{1,250}\.(ttf|otf|ttc|woff2?)$/iu.test(name);

/** A value as it is stored; undefined for one that the field does not take. */
export function styleValue(key: string, value: unknown): string | number | true | undefined {
  if (!Object.hasOwn(STYLE, key) || value === undefined || value === null || value === '') return undefined;
  const { kind, gradient, values, min = -Infinity, max = Infinity }: StyleField = STYLE[key as StyleKey];
  if (kind === 'boolean') return value === true || undefined;
  if (kind === 'font') return typeof value === 'string' && isFontName(value) ? value.trim() : undefined;
  if (kind === 'color') {
    if (typeof value !== 'string') return undefined;
    return (gradient && gradientOf(value)?.css) || (isHexColor(value) ? value.trim().toLowerCase() : undefined);
  }
  const number = typeof value === 'string' || typeof value === 'number' ? Number(value) : Number.NaN;
  if (!Number.isFinite(number)) return undefined;
  if (values) return values.includes(number) ? number : undefined;
  return Math.round(clamp(number, min, max) * 100) / 100;
}

/** The part of a stored style that is valid; nothing where that is none. */
export function cleanStyle(style: Readonly<Record<string, unknown>> | undefined): NodeStyle | undefined {
  const values = Object.entries(style ?? {}).flatMap(([key, value]) => {
    const checked = styleValue(key, value);
    return checked === undefined ? [] : [[key, checked]];
  });
  return values.length ? Object.fromEntries(values) : undefined;
}
