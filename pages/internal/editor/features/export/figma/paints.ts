import { shadow } from '#editor/components/base/properties.ts';

/** Channels go from 0 to 1. */
export interface Colour {
  r: number;
  g: number;
  b: number;
  a?: number;
}

export type Paint = { type: string } & Record<string, unknown>;
export type FigmaEffect = { type: 'DROP_SHADOW' | 'INNER_SHADOW' } & Record<string, unknown>;

/** The stored properties of a component, which may come from any version. */
export type StoredValues = Readonly<Record<string, unknown>>;

/** The border of a component as the options of a node. */
export interface StrokeSet {
  strokes: Paint[];
  strokeWeight?: number;
  strokeAlign?: string;
  strokeTopWeight?: number;
  strokeRightWeight?: number;
  strokeBottomWeight?: number;
  strokeLeftWeight?: number;
  dashPattern?: number[];
  cornerRadius?: number;
}

const shown = { visible: true, blendMode: 'NORMAL' };

// biome-ignore format: each matrix on its line.
const gradients = new Map<unknown, readonly [type: string, transform: number[][]]>([
  ['linear-horizontal', ['GRADIENT_LINEAR', [[1, 0, 0], [0, 1, 0]]]],
  ['linear-vertical', ['GRADIENT_LINEAR', [[0, 1, 0], [-1, 0, 1]]]],
  // biome-ignore lint/suspicious/noApproximativeNumericConstant: the format has four decimals.
  ['linear-diagonally', ['GRADIENT_LINEAR', [[0.7071, 0.7071, 0], [-0.7071, 0.7071, 0]]]],
  ['radial', ['GRADIENT_RADIAL', [[0.5, 0, 0.25], [0, 0.5, 0.25]]]],
]);

export const numberOr = (value: unknown, otherwise: number): number => {
  const number = Number.parseFloat(String(value));
  return Number.isNaN(number) ? otherwise : number;
};

export const noFill = (): Paint[] => [];

/** A solid Figma paint. Without `alpha`, the colour's own opacity counts. */
export function solidFill(hex: unknown, alpha?: unknown): Paint[] {
  if (!hex) return [];
  const { a = 1, ...color } = storedColour(String(hex));
  return [{ type: 'SOLID', color, opacity: alpha === undefined || alpha === null ? a : numberOr(alpha, 1), ...shown }];
}

export function componentFills(fillType: unknown, fillColors: unknown, fillAlpha: unknown): Paint[] {
  if (!fillType || fillType === 'none' || !Array.isArray(fillColors) || fillColors.length === 0) return [];
  const a = numberOr(fillAlpha, 1);
  const [type, gradientTransform] = gradients.get(fillType) ?? [];
  if (!type) return solidFill(fillColors[0], a);
  const stop = (position: number) => ({ position, color: { ...storedColour(String(fillColors[position] || fillColors[0])), a } });
  return [{ type, gradientStops: [stop(0), stop(1)], gradientTransform, ...shown }];
}

/** A border is one value, or a list of the value for all sides and then for the top, right, bottom and left one. */
export function componentStrokes({
  borderColor,
  borderColors,
  borderWidth,
  borderType,
  borderRadius,
  borderShow,
}: StoredValues): StrokeSet {
  const sides = (value: unknown): unknown[] => [1, 2, 3, 4].map((side) => (Array.isArray(value) ? (value[side] ?? value[0]) : value));
  const [colours, types] = [sides(borderColors ?? borderColor), sides(borderType)];
  const weights = sides(borderWidth).map((width, side) => (types[side] === 'none' ? 0 : numberOr(width, 1)));
  const cornerRadius = numberOr(sides(borderRadius)[0], 0);
  const strokeWeight = Math.max(...weights);
  const side = weights.indexOf(strokeWeight);
  if (borderShow === false || strokeWeight <= 0 || !colours[side]) return { strokes: [], cornerRadius };
  const [strokeTopWeight = 0, strokeRightWeight = 0, strokeBottomWeight = 0, strokeLeftWeight = 0] = weights;
  return {
    strokes: solidFill(colours[side]),
    strokeWeight,
    strokeAlign: 'INSIDE',
    ...(new Set(weights).size > 1 && { strokeTopWeight, strokeRightWeight, strokeBottomWeight, strokeLeftWeight }),
    dashPattern: figmaDashes(types[side], strokeWeight),
    cornerRadius,
  };
}

export const figmaDashes = (type: unknown, weight: number): number[] =>
  type === 'dashed' ? [2 * weight, 4] : type === 'dotted' ? [weight, 2] : [];

/** The very shadow that the canvas shows. */
export function shadowToEffects(shadowType: unknown): FigmaEffect[] {
  const effect = parseCSSBoxShadow(String(shadow.css({ shadowType: String(shadowType ?? 'none') }).boxShadow));
  return effect ? [effect] : [];
}

export function parseCSSBoxShadow(text: string): FigmaEffect | undefined {
  if (!text || text === 'none') return undefined;
  const [written] = /rgba?\([^)]*\)/.exec(text) ?? [];
  const [hex] = /#[\da-f]{3,8}/i.exec(text) ?? [];
  const color = written ? parseCSSColor(written) : { ...hexToFigmaColor(hex ?? ''), a: 0.25 };
  const lengths = text
    .replace('inset', '')
    .replace(written ?? hex ?? '', '')
    .trim()
    .split(/\s+/);
  const [x, y, radius, spread] = [0, 1, 2, 3].map((index) => numberOr(lengths[index], 0));
  return { type: text.includes('inset') ? 'INNER_SHADOW' : 'DROP_SHADOW', ...shown, offset: { x, y }, radius, spread, color };
}

/** Black for what cannot be read. The alpha of a hex text does not count. */
export function parseCSSColor(given: string): Required<Colour> {
  const text = given.trim().toLowerCase();
  const [, r, g, b, a] = /rgba?\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)\s*(?:,\s*([\d.]+)\s*)?\)/.exec(text) ?? [];
  if (r) return { r: Number(r) / 255, g: Number(g) / 255, b: Number(b) / 255, a: numberOr(a, 1) };
  if (text === 'transparent') return { r: 0, g: 0, b: 0, a: 0 };
  return { ...hexToFigmaColor(/^[a-z]+$/.test(text) ? hexOfKeyword(text) : text), a: 1 };
}

/** A canvas knows them all, and stays black for any other word. */
const hexOfKeyword = (fillStyle: string) => Object.assign(new OffscreenCanvas(1, 1).getContext('2d') ?? {}, { fillStyle }).fillStyle;

/** The colour of 3, 4, 6 or 8 digits; with 4 and 8 it has an alpha. */
function hexToFigmaColor(hex: string): Colour {
  const [, digits = '000'] = /^#([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i.exec(hex) ?? [];
  const pairs = (digits.length > 4 ? digits : digits.replace(/./g, '$&$&')).match(/../g) ?? [];
  const [r = 0, g = 0, b = 0, a] = pairs.map((pair) => Number.parseInt(pair, 16) / 255);
  return a === undefined ? { r, g, b } : { r, g, b, a };
}

/** Most stored colours are hex texts, but not all. */
const storedColour = (text: string): Colour => (text.startsWith('#') ? hexToFigmaColor(text) : parseCSSColor(text));
