import { areOverlapping, type Box, holds, type Point } from '#common/utils/geometry.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { inLine, nearestFreePlace } from '#stage/free-place.ts';
import type { Placeable } from '../../canvas/input/start-placing.ts';
import { boxAround } from '../../model/box-around.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { ComponentList } from './ComponentList.ts';

/** The place of new content on the page, in page units. */
export interface PalettePlacement {
  readonly offsetXPos: number;
  readonly offsetYPos: number;
}

/** The distance between two places that are tried, and between one component and the next at the same place; in screen pixels. */
const step = 20;
/** The distance between new elements of a screen and those that are there, as long as there is room for it; in page units. */
const leastAir = 12;
/** The distance between a block and what stands left of it, in page units. */
const rowGap = 150;

const titleBar = 44;
const dropOffsets = new WeakMap<QZ_Component, number>();

export const placementOperations = {
  /**
   * Puts new components as near to the middle of what the user sees as they cover nothing; without such a place, in the middle.
   * The fields of a form, picked one after the other, line up beneath each other.
   */
  place({ components, add }: Placeable): void {
    const { width, height } = boxAround(components);
    const { offsetXPos, offsetYPos } = this.getViewportCenterOffsets();
    // What is larger than its page begins at the edge: beyond that no picture of the page would show it.
    const first = qz_main.IDEAMODE ? Number.NEGATIVE_INFINITY : 0;
    const centred = (at: number, length: number) => Math.max(first, Math.round(at - length / 2));
    const middle = { offsetXPos: centred(offsetXPos, width), offsetYPos: centred(offsetYPos, height) };
    const place =
      (components.some(({ SECTION }) => SECTION) ? null : this.findPlaceInFrame(width, height)) ??
      this.findPlaceBeneathLast(middle, width, height) ??
      this.findAvailableViewportSpace(middle, width, height) ??
      this.findPlaceBesideView(middle, width, height) ??
      this.besideEqual(middle);
    // The keys move it from here, also when it was chosen by keyboard.
    focusCanvas(this.editor.canvas.holder);
    add(place.offsetXPos, place.offsetYPos);
    const placed = this.editor.selectorResize.selector?.component ?? null;
    this.editor.notePlaced(placed);
    if (placed && place !== middle) this.editor.scrollToComponent(placed);
  },

  /** A place on a full page: a little further than an equal one that is taken, so that each can be seen. */
  besideEqual(middle: PalettePlacement): PalettePlacement {
    const { offsetXPos, offsetYPos } = middle;
    const isTaken = this.editor.page?.childComponents.data.some(({ x, y }) => x === offsetXPos && y === offsetYPos);
    return isTaken ? this.besideEqual({ offsetXPos: offsetXPos + step, offsetYPos: offsetYPos + step }) : middle;
  },

  /** Only what has no edge goes on beside the view. */
  findPlaceBesideView(_middle: PalettePlacement, _width: number, _height: number): PalettePlacement | null {
    return null;
  },

  /**
   * Finds the place beneath what was placed last, while that is still selected, if it is free and in the viewport. What is too wide for its
   * line lies in the middle.
   */
  findPlaceBeneathLast(middle: PalettePlacement, width: number, height: number): PalettePlacement | null {
    const last = this.editor.justPlaced;
    if (!last?.onPage || qz_main.IDEAMODE) return null;
    const seen = this.visiblePart;
    const fits = (x: number) => x + width <= seen.x + seen.width;
    const x = [last.x, middle.offsetXPos].find(fits);
    if (x === undefined) return null;
    const box = { x, y: last.y + last.height + step, width, height };
    const isFree = !this.editor.page?.childComponents.data.some((component) => areOverlapping(component, box));
    return isFree && box.y + height <= seen.y + seen.height ? { offsetXPos: x, offsetYPos: box.y } : null;
  },

  /** The frame that takes what is picked: the one that is selected, while it is in sight. */
  get activeShapeFrame(): QZ_Component | null {
    const frame = this.editor.selectorResize.selector?.component ?? this.editor.frameBeforeTool;
    return frame?.SECTION && frame.onPage && areOverlapping(frame, this.visiblePart) ? frame : null;
  },

  /** Finds a place in the active frame, near its middle, where there is room; in a full one the shapes cascade. */
  findPlaceInFrame(width: number, height: number): PalettePlacement | null {
    const [frame, cascaded] = [this.activeShapeFrame, this.getShapeFramePlacement(width, height)];
    if (!frame || !cascaded) return null;
    const spot = { offsetXPos: Math.round(cascaded.x), offsetYPos: Math.round(cascaded.y) };
    const inside = { x: frame.x, y: frame.y + titleBar, width: frame.width, height: frame.height - titleBar };
    return this.findAvailableViewportSpace(spot, width, height, inside) ?? spot;
  },

  /** Near the middle of the active frame, each shape a little further than the one before. */
  getShapeFramePlacement(width = 0, height = 0): Point | null {
    const frame = this.activeShapeFrame;
    if (!frame) return null;
    const offset = ((dropOffsets.get(frame) ?? 0) + 20) % 120;
    dropOffsets.set(frame, offset);
    const along = (free: number, first: number, least: number) => {
      const place = Math.max(first, free / 2) + offset;
      return place > free - 5 ? Math.max(least, free - 5) : place;
    };
    return { x: frame.x + along(frame.width - width, 10, 5), y: frame.y + along(frame.height - height, titleBar, titleBar) };
  },

  /** A little way into what the user sees of the page. */
  getInitOffsets(): PalettePlacement {
    const { x, y } = this.editor.getInitialPlacement();
    const { width, height } = this.editor.pageSize;
    const start = this.visiblePart;
    const [offsetXPos, offsetYPos] = [start.x + x, start.y + y];
    return { offsetXPos: offsetXPos > width ? 100 : offsetXPos, offsetYPos: offsetYPos > height ? 100 : offsetYPos };
  },

  /** A place for generated content of this size: in view if there is room, otherwise to the right of all, which then scrolls into view. */
  getFinalOffsets(width: number, height: number): PalettePlacement {
    const start = { ...this.getInitOffsets(), offsetYPos: this.visiblePart.y + 50 };
    return this.findAvailableViewportSpace(start, width, height) ?? this.findAvailableRightSpace(start, width, height);
  },

  /** The place nearest to `start` where a box of this size is in view and covers nothing but its `own` components. */
  findAvailableViewportSpace(
    { offsetXPos, offsetYPos }: PalettePlacement,
    width: number,
    height: number,
    area?: Box,
    own: readonly QZ_Component[] = [],
  ): PalettePlacement | null {
    const seen = area ?? this.visiblePart;
    // A frame around all of it is the ground that one places on.
    const isGround = (component: QZ_Component) => component.SECTION && holds(component, seen);
    const present = (this.editor.page?.childComponents.data ?? []).filter((component) => !isGround(component) && !own.includes(component));
    const taken = [...present, ...this.covered].filter((each) => areOverlapping(each, seen));
    const box = { x: offsetXPos, y: offsetYPos, width, height };
    const air = qz_main.IDEAMODE ? 0 : leastAir;
    const near = (air: number) => nearestFreePlace(box, seen, step / this.editor.SCALE, taken, air);
    const free = near(air) ?? near(0);
    if (!free) return null;
    // What nearly stands in a row of a screen looks like a mistake.
    const { x, y } = qz_main.IDEAMODE ? free : inLine(free, box, taken, step / this.editor.SCALE / 2, air);
    return { offsetXPos: x, offsetYPos: y };
  },

  /** Finds a place in the row of a visible component, where the block covers nothing and is in the viewport too. */
  findRightOfVisibleComponent(width: number, height: number): PalettePlacement | null {
    const seen = this.visiblePart;
    const near = this.getSortedComponentsByX(Number.NEGATIVE_INFINITY)
      .filter((component) => areOverlapping(component, seen))
      .map(({ x, y, width, height }) => ({ x, y, width, height }));
    const isInSight = ({ x, y }: Box) => y >= seen.y && x + width <= seen.x + seen.width && y + height <= seen.y + seen.height;
    // What is in the way mostly follows soon after the component itself.
    const isFree = (box: Box, at: number) => !near.some((_, step) => areOverlapping(near[(at + step) % near.length] as Box, box));
    const spot = near
      .map((left) => ({ x: left.x + left.width + rowGap, y: left.y, width, height }))
      .findLast((box, at) => isInSight(box) && isFree(box, at));
    return spot ? { offsetXPos: spot.x, offsetYPos: spot.y } : null;
  },

  /** Right of everything in the band of this height that starts at `start`. */
  findAvailableRightSpace(start: PalettePlacement, width: number, height: number): PalettePlacement {
    if (width === 0 || height === 0) return start;
    const { offsetXPos, offsetYPos } = start;
    const band = { y: offsetYPos, height };
    const ends = this.getSortedComponentsByX(0).flatMap((component) => (isBeside(component, band) ? [component.x + component.width] : []));
    const place = { offsetXPos: Math.max(offsetXPos, ...ends) + rowGap, offsetYPos };
    this.editor.centerOn({ x: place.offsetXPos + width / 2, y: offsetYPos + height / 2 }, 'smooth');
    return place;
  },

  /** The components of the page but for the selection, from left to right. */
  getSortedComponentsByX(minimum: number): QZ_Component[] {
    const selected = new Set(this.editor.getSelectedComponents());
    const all = this.editor.page?.childComponents.data ?? [];
    return all.filter((component) => component.x >= minimum && !selected.has(component)).sort((one, other) => one.x - other.x);
  },

  /** What floats over the page for longer, such as a timer. */
  get covered(): readonly Box[] {
    return [];
  },

  getViewportCenterOffsets(): PalettePlacement {
    const { x, y, width, height } = this.visiblePart;
    return { offsetXPos: x + width / 2, offsetYPos: y + height / 2 };
  },

  /** The visible part of the page, in page units. If the page is out of the viewport, it is what the canvas shows beside it. */
  get visiblePart(): Box {
    const { canvas, SCALE, pageSize } = this.editor;
    const { left, top, right, bottom } = canvas.holder.getBoundingClientRect();
    const start = canvas.toPage({ clientX: left, clientY: top }, SCALE);
    const end = canvas.toPage({ clientX: right, clientY: bottom }, SCALE);
    const [x, y] = [Math.max(0, start.x), Math.max(0, start.y)];
    const [width, height] = [Math.min(pageSize.width, end.x) - x, Math.min(pageSize.height, end.y) - y];
    return width > 0 && height > 0 ? { x, y, width, height } : { ...start, width: end.x - start.x, height: end.y - start.y };
  },
} satisfies ThisType<ComponentList>;

const isBeside = (one: Pick<Box, 'y' | 'height'>, other: Pick<Box, 'y' | 'height'>) =>
  one.y < other.y + other.height && one.y + one.height > other.y;
