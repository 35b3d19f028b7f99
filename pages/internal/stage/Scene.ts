import type { SVGTemplateResult } from 'lit';
import type { IconName } from '#common/icons.ts';
import type { Box, Point } from '#common/utils/geometry.ts';
import type { TurnedBox } from './boxes.ts';
import type { Gesture, ScreenPoint } from './run-gesture.ts';
import type { Stage } from './Stage.ts';
import type { Side } from './sides.ts';

/** Something on a stage that can be selected. */
export interface Thing extends TurnedBox {
  readonly id: string;
  /** What it is called while the user has given it no name: "Rectangle". */
  readonly label: string;
  readonly name?: string;
  /** What is written in it. */
  readonly words?: string;
  /** Further words by which it is found. */
  readonly kind?: string;
  readonly icon?: IconName;
  /** What holds it; missing at the top level. */
  readonly parent?: string;
  readonly isHidden?: boolean;
  readonly isLocked?: boolean;
  /** The thing is a group: its box is the one around its members, and what changes are they. */
  readonly isGroup?: boolean;
  /** The drawing keeps no name for it. */
  readonly isNameless?: boolean;
  /** What holds it says where it lies, so it is not put in line with others. */
  readonly isPlaced?: boolean;
  /** Others can be put into it. */
  readonly holds?: boolean;
  /** The handles that suit it; all eight when left out. */
  readonly sides?: readonly Side[];
  /** The thing keeps its proportions when a corner is dragged, as a text does. */
  readonly isScaled?: boolean;
  readonly isLine?: boolean;
  /** The thing's place follows from other things, as that of a connector does. */
  readonly isBound?: boolean;
}

export const thingName = ({ name, label }: Thing): string => name ?? label;

/** A text that can be written where it stands. */
export interface Words {
  readonly text: string;
  /** How it stands in the box of its thing, as CSS. */
  readonly style: string;
  /** Enter ends it. */
  readonly isLine?: boolean;
  /** Enter goes on to the one below. */
  readonly isCell?: boolean;
  /** Tab indents its lines. */
  readonly isCode?: boolean;
  /** Escape takes back what was typed. */
  readonly isTakenBack?: boolean;
  /** What `write` gets besides: which of several texts it is. */
  readonly fields?: object;
  /** The same, of what was written. */
  fieldsOf?(text: string): object;
  /** How a text with words in several styles is written and read. */
  readonly form?: {
    fill(field: HTMLElement, text: string): void;
    read(field: HTMLElement): string;
    toggle(field: HTMLElement, style: TextStyle): void;
    /** Whether the selected words have the style, or the next letter will. */
    has(field: HTMLElement, style: TextStyle): boolean;
  };
}

export type TextStyle = 'bold' | 'italic' | 'underline';

/** The direction in which writing moves on from one text to another. */
export type Turn = 'next' | 'previous' | 'below' | 'above';

/** The destination of things that are dropped: a container, or the top level. */
export interface Host {
  readonly parent?: string;
  /** The place among what the container holds, where that places it. */
  readonly index?: number;
  /** Shows the place. */
  readonly line?: { readonly x1: number; readonly y1: number; readonly x2: number; readonly y2: number };
}

/** A press on a place or in a mode that has a gesture of its own. */
export interface Press {
  start(): Gesture;
  /** Called in place of the gesture, when the pointer stayed where it was. */
  click?(): void;
}

/** The document on a stage, as the stage sees it. Each kind of drawing implements this for its own. */
export interface Scene<Document> {
  /** What of its plane the drawing shows: it fills the component. */
  readonly ground: Box;
  /** What things are put in line with, where that is not all of the ground. */
  readonly alignedTo?: Box;
  /** Nothing in it is ever turned. */
  readonly isUpright?: boolean;
  /** Places are whole numbers, as far as one cannot see the difference. */
  readonly isWhole?: boolean;
  /** How far an arrow key moves things, if not by one unit. */
  readonly stride?: number;
  /** The handles around a box of this size, in screen pixels, where those differ from `sidesWithRoom`. */
  readonly sidesOf?: (width: number, height: number) => readonly Side[];
  /** The shortest drag already brings things to what is near, also when that lies behind them. */
  readonly snapsAtOnce?: boolean;
  /** Several things at once keep their sizes. */
  readonly keepsSizes?: boolean;
  /** Only a double click begins to write, and not a second one on what is selected. */
  readonly needsDoubleClick?: boolean;
  /** A double click on a group goes into it, and no further. */
  readonly entersGroups?: boolean;
  /** What is pasted comes to lie under the pointer. */
  readonly pastesAtPointer?: boolean;
  /** The thing whose text is being written is not drawn meanwhile. */
  written: string | undefined;
  /** Draws a document. With `ids` only these things have changed since the last drawing. All that follows is answered by what is drawn. */
  show(document: Document, ids?: readonly string[]): void;
  find(id: string): Thing | undefined;
  /** Back to front; without a thing, those of the top level. */
  childrenOf(id?: string): readonly Thing[];
  /** The hit test: what lies under a point, from the outermost to the innermost thing; with a group, only its members count. */
  pick(point: Point, tolerance: number, group?: string): readonly Thing[];
  /** The element of a thing. While the thing is moved, this alone is shifted. */
  elementOf(id: string): SVGElement | HTMLElement | readonly SVGElement[] | null | undefined;
  /** What changes along with these things and is drawn anew then, such as connectors. */
  attachedTo?(ids: readonly string[]): readonly string[];
  /** Which of these can be selected together; all when left out. */
  together?(ids: readonly string[]): readonly string[];
  /** What is dragged in the place of this thing, unless that was selected before: the box that it is written on. */
  holderOf?(id: string): string | undefined;
  /** The box of all that a thing draws, where that may be more than its own. */
  drawnBox?(id: string): Box | undefined;
  /** What attracts things that are moved, unless that is the ground and all that shows: of two that are equally near, the first does. */
  attractorsFor?(ids: readonly string[]): readonly Box[];
  /** Tells that these things are being dragged; with none, that all are let go. A container that they leave does not cut them any more. */
  lift?(ids: readonly string[]): void;
  /** The container that these things come into when they are dropped at this point. */
  hostAt?(point: Point, ids: readonly string[]): Host;
  /** An arrow key that has a use of its own, such as stepping along a list; false where it only moves the selection. */
  step?(ids: readonly string[], x: number, y: number, stage: Stage<Document>): boolean;
  /** Keys for what only this kind of drawing does, named as `keyName` does. */
  readonly keys?: Readonly<Record<string, (stage: Stage<Document>) => unknown>>;
  /** Lies over what is selected, such as a handle of its own. */
  marks?(stage: Stage<Document>): unknown;
  /**
   * A gesture that this place has of its own, such as drawing a room: asked before those of the stage. `written` is what somebody wrote in
   * until this press.
   */
  press?(event: PointerEvent, at: Point, stage: Stage<Document>, written?: string): Press | undefined;
  /** What dragging the selection does, where it is not moved as anything else. */
  drag?(from: ScreenPoint, stage: Stage<Document>): Gesture | undefined;
  /** What dragging the handle at a side does. */
  pull?(from: ScreenPoint, side: Side, stage: Stage<Document>): Gesture | undefined;
  /** What is written in a thing; nothing for what has no words. Of several texts it turns to the one nearest to `at`. */
  wordsOf?(id: string, at?: Point): Words | undefined;
  /** Whether a point lies on the words of a thing, of which they are a small part. */
  isOnWords?(id: string, at: Point): boolean;
  /** Turns to another text of a thing; false when there is none that way. */
  turnWords?(id: string, turn: Turn, stage: Stage<Document>): boolean;
  /** The drawing takes the place of one in which somebody was writing: of several texts it turns to that one. */
  takeWords?(before: Scene<Document>): void;
  /** Puts copied cells into the one that was written and those after it. */
  pasteCells?(id: string, text: string, stage: Stage<Document>): void;
  /** What a double click and Enter do to a thing without words. It may begin a `SceneMode`. */
  open?(id: string, stage: Stage<Document>): SceneMode | undefined;
  /** Takes what was copied elsewhere. Answers whether it has a use for it. */
  pasteOther?(data: DataTransfer | null): boolean;
  /** What does more than its box says, such as a text whose height follows its width: alone below its upper edge, among others about its middle. */
  settle?(placement: Placement, isAlone: boolean): Placement;
  readonly edits: SceneEdits<Document>;
  /** The stored record of a thing, which the steps of a gesture put back. */
  recordOf(document: Document, id: string): object | undefined;
  /** What the clipboard holds of these things, in the form that `paste` takes. */
  copy(document: Document, ids: readonly string[]): object;
  /** Stands before copies in the clipboard, so that only drawings of this kind take them. */
  readonly clipTag: string;
}

/** A way of working, such as cropping a picture or drawing a button. It lasts until another selection, or Escape. */
export interface SceneMode {
  /** The cursor while the pointer holds nothing. */
  readonly cursor?: string;
  /** Asked before the gestures of the stage. */
  press(event: PointerEvent, at: Point): Press | undefined;
  /** What the handle at a side does, if not what it does otherwise. */
  pull?(side: Side, at: Point): Gesture | undefined;
  /** What the arrow keys do with the things that are held then: they have come so far since the first of them. */
  nudge?(way: Point): void;
  /** What Enter does, which else ends it. */
  confirm?(): void;
  /** Whether there is nothing left to work on. */
  readonly isOver?: boolean;
  /** Lies over the drawing. */
  marks(): SVGTemplateResult;
  /** Stand over the selection. */
  tools(): unknown;
}

/** The new place of a thing. */
export interface Placement extends TurnedBox {
  readonly id: string;
  /** The factor by which the thing has grown evenly; 1 for what was only moved, or stretched one way. */
  readonly scale: number;
}

/** A step in the stacking order: in front of all others, one step forward, and so on. */
export type OrderStep = 'front' | 'back' | 'forward' | 'backward';
export type Flag = 'hidden' | 'locked';

/**
 * What a stage does to a document: a part of the `changes` that the kind has. Each function changes the document that it is given.
 * An id may be that of a group, which stands for its members, and what is locked stays as it is.
 */
export interface SceneEdits<Document> {
  /** Gives things another place, size or angle. With a host they are dropped into that. */
  reshape(document: Document, fields: { things: readonly Placement[]; host?: Host }): void;
  delete(document: Document, fields: { ids: readonly string[] }): void;
  /** Other words. What lives by them goes with the last one. */
  write?(document: Document, fields: { id: string; text: string }): void;
  order(document: Document, fields: { ids: readonly string[]; how: OrderStep }): void;
  rename(document: Document, fields: { id: string; name: string }): void;
  /** Left out where nothing can be hidden or locked. */
  flag?(document: Document, fields: { ids: readonly string[]; flag: Flag; on: boolean }): void;
  /** Into a parent, or with none to the top level: in front of `ref` with `after`, else behind it; without one, in front of all there. */
  move(document: Document, fields: { ids: readonly string[]; parent?: string; ref?: string; after?: boolean }): void;
  /** Adds copies on top, or on top of the open group, and answers their ids. They lie beside their originals, or with their middle `at` a place. */
  paste(document: Document, fields: { copies: unknown; group?: string; at?: Readonly<Point> }): readonly string[];
  group?(document: Document, fields: { ids: readonly string[] }): void;
  ungroup?(document: Document, fields: { ids: readonly string[] }): void;
}
