import type { StyledRun } from '../words/rich-text.ts';

/**
 * What a widget has drawn, in its own pixels. One list of notes is the picture, clean or by hand, tells where its words can be
 * edited and how large they are, and leaves as an export.
 */
export type Note = RectNote | LineNote | EllipseNote | PolyNote | PathNote | WordsNote | LinesNote | ImageNote | IconNote;

export interface NoteBox {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
}

export interface OutlinePaint {
  /** A colour or a gradient; "none" for no outline. */
  readonly stroke: string;
  readonly sw: number;
  readonly dash?: string;
  readonly opacity?: number;
}

export interface ShapePaint extends OutlinePaint {
  readonly fill: string;
}

export interface RectNote extends NoteBox, ShapePaint {
  readonly k: 'rect';
  readonly r: number;
  /** Never drawn by hand. */
  readonly plain?: boolean;
  /** The box floats, as glass does, and has a shadow. */
  readonly shadow?: true;
  /** The page of the screen. */
  readonly paper?: true;
}

export interface LineNote extends OutlinePaint {
  readonly k: 'line';
  readonly x1: number;
  readonly y1: number;
  readonly x2: number;
  readonly y2: number;
}

export interface EllipseNote extends NoteBox, ShapePaint {
  readonly k: 'ellipse';
}

export type NotePoint = readonly [x: number, y: number];

export interface PolyNote extends ShapePaint {
  readonly k: 'poly';
  readonly points: readonly NotePoint[];
  /** A line that does not come back to its start. */
  readonly open?: boolean;
}

/** A path, which is the same in every look. */
export interface PathNote extends ShapePaint {
  readonly k: 'path';
  readonly d: string;
  readonly x: number;
  readonly y: number;
  readonly scale: number;
}

export type Anchor = 'start' | 'middle' | 'end';

/** The place of words in the props of their widget: a whole prop, an item of a list, or a cell. */
export interface PartPath {
  readonly k: string;
  readonly i?: number;
  readonly j?: number;
}

interface Typed {
  readonly k: 'text';
  /** What the prop holds, before capitals and cuts. */
  readonly words: string;
  /** The prop itself, where other props may hold the same words. */
  readonly path?: PartPath;
  /** What shows. */
  readonly text: string;
  readonly x: number;
  readonly y: number;
  /** The size as it is drawn, with the widget's text size. */
  readonly size: number;
  readonly weight: number;
  readonly color: string;
  readonly anchor: Anchor;
  readonly italic: boolean;
  readonly underline: boolean;
  /** Pixels after each letter. */
  readonly spacing: number;
  readonly upper: boolean;
  readonly opacity?: number;
  /** A face of its own. */
  readonly font?: string;
}

/** One line of words; `y` is its middle. */
export interface WordsNote extends Typed {
  readonly multi?: undefined;
  /** What they measure. */
  readonly w: number;
  readonly maxW?: number;
}

/** A paragraph. */
export interface LinesNote extends Typed, NoteBox {
  readonly multi: true;
  readonly lineH: number;
  readonly lines: readonly (readonly StyledRun[])[];
  /** The words carry marks for bold, italic and underlined ones. */
  readonly rich: boolean;
}

export interface ImageNote extends NoteBox {
  readonly k: 'image';
  /** Empty for a picture that is still to come: a crossed box stands in its place. */
  readonly src: string;
  readonly fill: string;
  readonly stroke: string;
  readonly r: number;
  readonly round: boolean;
  /** What stands in its place has no outline. */
  readonly isInside?: boolean;
  /** The shares that are cut off at its left, top, right and bottom. */
  readonly crop?: readonly number[];
  readonly opacity?: number;
}

export interface IconNote extends NoteBox {
  readonly k: 'icon';
  /** Empty for a name that no icon has. */
  readonly name: string;
  readonly color: string;
}

/** The same note at another place. */
export function movedNote<Moved extends Note>(note: Moved, dx: number, dy: number): Moved {
  if (note.k === 'line') return { ...note, x1: note.x1 + dx, y1: note.y1 + dy, x2: note.x2 + dx, y2: note.y2 + dy };
  if (note.k === 'poly') return { ...note, points: note.points.map(([x, y]) => [x + dx, y + dy]) };
  return { ...note, x: note.x + dx, y: note.y + dy };
}
