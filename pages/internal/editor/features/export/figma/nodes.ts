/*
 * Builds plain node objects from one loose set of options. Each builder starts with `placed` for
 * the type, name and box, adds its own fields, and may end with helpers that leave out what has no
 * value. A field written later replaces an earlier one but keeps its position, which is how
 * `FigmaLine` sets its height to 0 without changing the order. Children arrive already built, so a
 * tree grows from its leaves upwards.
 */
import type { Markup } from '#editor/powerups/design/drawing/markup.ts';
import { type FigmaEffect, numberOr, type Paint, type StrokeSet } from './paints.ts';

/** The order of its fields is part of the format. */
export interface FigmaNode extends Record<string, unknown> {
  type: string;
  name: string;
  x: number;
  y: number;
  width: number;
  height: number;
  children?: FigmaNode[];
  /** An SVG in the place of a shape. */
  drawing?: Markup;
}

/**
 * For a line height, PERCENT is a share of the font size: 120 at size 10 makes a step of 12 in the
 * SVG drawing. PIXELS is taken as it is.
 */
interface Measure {
  value: number;
  unit: 'PERCENT' | 'PIXELS';
}

interface AllOptions extends StrokeSet, Pick<FigmaNode, 'name' | 'x' | 'y' | 'width' | 'height'> {
  fills: Paint[];
  children: FigmaNode[];
  /** The corners from the top left one, clockwise. */
  rectangleCornerRadii: number[];
  effects: FigmaEffect[];
  /**
   * In degrees. The SVG drawing turns a line against the clock about its start, and other nodes
   * with the clock about their middle.
   */
  rotation: number;
  /**
   * Unknown because stored values may be texts; `commonFields` reads the number out of it.
   */
  opacity: unknown;
  clipsContent: boolean;
  characters: string;
  fontFamily: string;
  fontStyle: string;
  fontSize: number;
  textAlignHorizontal: string;
  textAlignVertical: string;
  textDecoration: string;
  lineHeight: Measure;
  letterSpacing: Measure;
  vectorPaths: object[];
}

/** The options of a node. Each builder takes those that its node has. */
export type FigmaNodeOptions = { readonly [Name in keyof AllOptions]?: AllOptions[Name] | undefined };

/**
 * A `clipsContent` of false stays in the node, since `given` drops undefined and empty values but
 * not false.
 */
export const FigmaFrame = (options: FigmaNodeOptions): FigmaNode => ({
  ...placed('FRAME', 'Frame', options),
  fills: options.fills ?? [],
  children: options.children ?? [],
  ...strokeFields(options),
  ...cornerFields(options),
  ...commonFields(options),
  ...given({ clipsContent: options.clipsContent }),
});

export const FigmaRectangle = (options: FigmaNodeOptions): FigmaNode => ({
  ...placed('RECTANGLE', 'Rectangle', options),
  fills: options.fills ?? [],
  ...strokeFields(options),
  ...cornerFields(options),
  ...commonFields(options),
});

export const FigmaEllipse = (options: FigmaNodeOptions): FigmaNode => ({
  ...placed('ELLIPSE', 'Ellipse', options),
  fills: options.fills ?? [],
  ...strokeFields(options),
  ...commonFields(options),
});

/**
 * The empty list for missing paths matters: the SVG drawing maps over `vectorPaths` without a
 * check.
 */
export const FigmaVector = (options: FigmaNodeOptions): FigmaNode => ({
  ...placed('VECTOR', 'Vector', options),
  fills: options.fills ?? [],
  vectorPaths: options.vectorPaths ?? [],
  ...strokeFields(options),
  ...commonFields(options),
});

/** The places of its children count from its corner. */
export const FigmaGroup = (options: FigmaNodeOptions): FigmaNode => ({
  ...placed('GROUP', 'Group', options),
  children: options.children ?? [],
});

/**
 * The height falls back to 20 before `placed` would raise a missing or zero one to 1. Missing
 * fills give black letters, while an empty list stays empty and paints nothing.
 */
export function FigmaText(options: FigmaNodeOptions): FigmaNode {
  const { textAlignHorizontal, textAlignVertical, textDecoration, lineHeight, letterSpacing } = options;
  return {
    ...placed('TEXT', 'Text', { ...options, height: options.height || 20 }),
    characters: options.characters ?? '',
    fontName: { family: options.fontFamily || 'Inter', style: options.fontStyle || 'Regular' },
    fontSize: options.fontSize || 12,
    fills: options.fills ?? black(),
    textAutoResize: 'NONE',
    ...given({ textAlignHorizontal, textAlignVertical, textDecoration: textDecoration === 'NONE' ? undefined : textDecoration }),
    ...given({ lineHeight, letterSpacing }),
  };
}

/** A Figma line. It stands at its start, and `width` is its length. */
export const FigmaLine = (options: FigmaNodeOptions): FigmaNode => ({
  ...placed('LINE', 'Line', options),
  width: options.width || 100,
  height: 0,
  strokes: options.strokes ?? black(),
  strokeWeight: options.strokeWeight || 1,
  strokeAlign: 'INSIDE',
  ...given({ dashPattern: options.dashPattern, rotation: options.rotation || undefined }),
});

/**
 * Makes a new list on each call, so nodes do not share a paint that a later step could change.
 */
const black = (): Paint[] => [{ type: 'SOLID', color: { r: 0, g: 0, b: 0 } }];

/**
 * Width and height are at least 1: a missing, zero or negative width and one of 0.4 all become 1.
 * A node that needs less has to overwrite the field afterwards.
 */
const placed = (type: string, name: string, options: FigmaNodeOptions): FigmaNode => ({
  type,
  name: options.name || name,
  x: options.x || 0,
  y: options.y || 0,
  width: Math.max(1, options.width || 0),
  height: Math.max(1, options.height || 0),
});

/** The fields that are neither missing nor empty. */
const given = (fields: object) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined && value?.length !== 0));

/**
 * Weights and alignment go in only along with a stroke. A side weight of 0 is kept, so that a
 * border on one side stays on that side.
 */
function strokeFields(options: FigmaNodeOptions): object {
  const { strokes, strokeTopWeight, strokeRightWeight, strokeBottomWeight, strokeLeftWeight, dashPattern } = options;
  const line = { strokes, strokeWeight: options.strokeWeight || 1, strokeAlign: options.strokeAlign || 'INSIDE' };
  const sides = { strokeTopWeight, strokeRightWeight, strokeBottomWeight, strokeLeftWeight };
  return given({ ...(strokes?.length ? { ...line, ...sides } : {}), dashPattern });
}

/**
 * A list of radii wins over the single radius, and a short one is filled up with zeros: [8, 8]
 * gives 8, 8, 0, 0.
 */
function cornerFields({ rectangleCornerRadii, cornerRadius }: FigmaNodeOptions): object {
  if (!rectangleCornerRadii) return cornerRadius ? { cornerRadius } : {};
  const [topLeftRadius = 0, topRightRadius = 0, bottomRightRadius = 0, bottomLeftRadius = 0] = rectangleCornerRadii;
  return { topLeftRadius, topRightRadius, bottomRightRadius, bottomLeftRadius };
}

/**
 * An opacity of 1 or more, or one that is no number, leaves the field out, while 0 stays and hides
 * the node. The text '0.5' counts as 0.5.
 */
function commonFields({ effects, rotation, opacity }: FigmaNodeOptions): object {
  const share = numberOr(opacity, 1);
  return given({ effects, rotation: rotation || undefined, opacity: share < 1 ? share : undefined });
}
