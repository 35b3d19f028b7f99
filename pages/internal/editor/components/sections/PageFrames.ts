import { areOverlapping, type Box, type Point } from '#common/utils/geometry.ts';
import { clamp } from '#contract/clamp.ts';
import { middleOf } from '#stage/boxes.ts';
import { outerBox, uprightBox } from '../../model/box-around.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { carriedWithEach, liesMostlyIn, rootGroupOf } from '../../model/riding.ts';
import { carryContents } from './carry.ts';
import type { Frame } from './Frame.ts';
import { FrameClip } from './FrameClip.ts';
import { areaOf, isFrame, ownerFinder, StackingOrder } from './holding.ts';
import { growAround } from './make-room.ts';
import { PlaceIndex } from './PlaceIndex.ts';

type Size = Readonly<Pick<Box, 'width' | 'height'>>;
type Children = Map<QZ_Component, QZ_Component[]>;

/** The frames of a page with their contents, `page.frames`. Nothing of it is stored: it follows from places and levels. */
export class PageFrames {
  readonly clip: FrameClip;
  readonly carry = carryContents;
  private background = '';

  constructor(private readonly page: QZ_Page) {
    this.clip = new FrameClip(page);
  }

  /** The colours of a frame are chosen against that of the page. */
  followBackground(color: string): void {
    if (color === this.background) return;
    this.background = color;
    for (const frame of this.page.childComponents.data.filter(isFrame)) frame.render();
  }

  /** What lies directly in each frame, bottom first. */
  childrenByFrame(): Children {
    const all = this.page.childComponents.data;
    const order = new StackingOrder(all);
    const ownerOf = ownerFinder(order);
    const children: Children = new Map(order.frames.map((frame) => [frame, []]));
    for (const component of all) {
      const frame = ownerOf(component);
      if (frame) children.get(frame)?.push(component);
    }
    return children;
  }

  ownerOf(component: QZ_Component): Frame | undefined {
    return ownerFinder(new StackingOrder(this.page.childComponents.data))(component);
  }

  /** The one that the pointer meets at a place of the page. */
  at(place: Readonly<Point>): Frame | undefined {
    const point = { ...place, width: 0, height: 0 };
    return this.page.childComponents.data.filter(isFrame).findLast((frame) => frame.isShown && areOverlapping(point, frame));
  }

  /** Moves a box that is put down on the edge of a frame, which would cut it off, to where all of it shows, if the frame has the room. */
  bringIn({ width, height }: Size, { x, y }: Readonly<Point>): Point {
    const holds = (frame: Frame) => frame.isShown && liesMostlyIn({ x, y, width, height }, frame.getClipRect());
    const frame = this.page.childComponents.data.filter(isFrame).findLast(holds);
    const clip = frame?.getClipRect();
    if (!clip || width > clip.width || height > clip.height) return { x, y };
    return { x: clamp(x, clip.x, clip.x + clip.width - width), y: clamp(y, clip.y, clip.y + clip.height - height) };
  }

  /** The items, and what lies in the frames among them, to any depth. */
  withContents(items: readonly Owner[], children?: Children): Owner[] {
    const all = new Set(items);
    const given = new Set(this.page.groupManager.componentsOf(items));
    let known = children;
    for (const item of all) {
      for (const frame of (isGroup(item) ? item.components : [item]).filter(isFrame)) {
        known ??= this.childrenByFrame();
        for (const child of known.get(frame) ?? []) if (!given.has(child)) all.add(itemIn(frame, child));
      }
    }
    return [...all];
  }

  /** The items but for what lies in the frames among them, and goes along with those. */
  withoutContents(items: readonly Owner[]): Owner[] {
    const frames = items.filter((item) => !isGroup(item) && isFrame(item)) as Frame[];
    if (frames.length === 0) return [...items];
    const children = this.childrenByFrame();
    const inside = frames.flatMap((frame) => children.get(frame) ?? []);
    const held = new Set([...inside, ...this.page.connections.between(inside)]);
    return items.filter((item) => (isGroup(item) ? !item.components.every((component) => held.has(component)) : !held.has(item)));
  }

  /** Makes a frame larger if it lacks the room for what comes into it. */
  grow(frame: Frame, ...added: readonly QZ_Component[]): void {
    growAround(this.page, frame, [...frame.contents, ...added]);
  }

  /** A new frame goes beneath what it could hold, also what is moved into it later. */
  levelFor(frame: QZ_Component): number {
    return this.page.childComponents.data.findLastIndex((other) => other !== frame && isGroundOf(frame, asGround(other))) + 1;
  }

  /**
   * Puts copied frames beneath what they could hold. They take nothing out of other frames, and stay above what they were copied with and
   * lay on.
   */
  lower(copied: readonly QZ_Component[]): void {
    const { page } = this;
    const grounds = new Map<QZ_Component, Ground>();
    // Each of thousands of things is asked once for its place: only their order changes here.
    const groundOf = (component: QZ_Component) => {
      const known = grounds.get(component) ?? asGround(component);
      grounds.set(component, known);
      return known;
    };
    for (const frame of copied.filter(isFrame)) {
      let isFree: ((component: QZ_Component) => boolean) | undefined;
      const own = groundOf(frame);
      const isCovered = (other: QZ_Component) => {
        if (other.CONNECTOR || !areOverlapping(groundOf(other).upright, own)) return false;
        isFree ??= this.freeFor(frame);
        return !isFree(other);
      };
      const beneath = page.childComponents.data.slice(0, page.childComponents.getItemIndex(frame));
      page.place(frame, beneath.findLastIndex((other) => isGroundOf(own, groundOf(other)) || isCovered(other)) + 1);
    }
  }

  /**
   * What was moved into a frame from beneath comes to lie in it, and so does what a frame was moved or enlarged over, unless another frame
   * holds that. `ways` says how far each component has come, `growths` how much it has grown.
   */
  takeIn(ways: ReadonlyMap<QZ_Component, Readonly<Point>>, growths: ReadonlyMap<QZ_Component, Readonly<Size>>): void {
    const { page } = this;
    const { data: all } = page.childComponents;
    const hasChanged = (frame: Frame) => ways.has(frame) || growths.has(frame);
    const frames = all.filter(isFrame).filter(({ isShown }) => isShown);
    // Only what has moved comes into frames that stay.
    const coming = this.reaching(frames, frames.some(hasChanged) ? all : [...ways.keys()]);
    for (const [frame, near] of coming) {
      const [way, growth] = [ways.get(frame) ?? { x: 0, y: 0 }, growths.get(frame) ?? { width: 0, height: 0 }];
      const frameBefore = {
        x: frame.x - way.x,
        y: frame.y - way.y,
        width: frame.width - growth.width,
        height: frame.height - growth.height,
      };
      let isFree: ((component: QZ_Component) => boolean) | undefined;
      const hasEntered = (component: QZ_Component) => {
        const { x, y } = ways.get(component) ?? { x: 0, y: 0 };
        const movesAlong = x === way.x && y === way.y && !growth.width && !growth.height;
        if (movesAlong || component.CONNECTOR || !areOverlapping(uprightBox(component), frame)) return false;
        const box = outerBox(itemIn(frame, component));
        const before = { ...box, x: box.x - x, y: box.y - y };
        if (areaOf(box) >= areaOf(frame) || !liesMostlyIn(box, frame) || liesMostlyIn(before, frameBefore)) return false;
        if (ways.has(component) || !hasChanged(frame)) return ways.has(component);
        isFree ??= this.freeFor(frame);
        return isFree(component);
      };
      const inside = new Set([...near].filter(hasEntered));
      if (inside.size === 0) continue;
      const beneath = all.slice(0, all.indexOf(frame));
      const entered = new Set(page.groupManager.componentsOf(this.withContents(beneath.filter((each) => inside.has(each)))));
      for (const component of beneath.filter((each) => entered.has(each)).reverse()) page.place(component, all.indexOf(frame));
    }
  }

  /** Those of the components that may lie in each frame, by themselves or with their group. */
  private reaching(frames: readonly Frame[], components: readonly QZ_Component[]): Map<Frame, Set<QZ_Component>> {
    const places = new PlaceIndex(frames, (frame) => frame);
    const found = new Map(frames.map((frame) => [frame, new Set<QZ_Component>()]));
    for (const item of new Set(components.flatMap((each) => [each, rootGroupOf(each) ?? each]))) {
      const members = isGroup(item) ? item.components : [item];
      for (const frame of places.near(middleOf(outerBox(item)))) for (const member of members) found.get(frame)?.add(member);
    }
    return found;
  }

  /** Whether a component lies in no frame, or in one that holds this frame too. */
  private freeFor(frame: Frame): (component: QZ_Component) => boolean {
    const ownerOf = ownerFinder(new StackingOrder(this.page.childComponents.data));
    const around = new Set<Frame | undefined>([undefined]);
    for (let owner = ownerOf(frame); owner && !around.has(owner); owner = ownerOf(owner)) around.add(owner);
    return (component) => around.has(ownerOf(component));
  }

  /** Stacks the frames anew that reach into one of these boxes. */
  restackAt(boxes: readonly Readonly<Box>[]): void {
    const stacking = this.page.childComponents.data.filter(isFrame).filter(({ stackType }) => stackType !== 'none');
    const touched = stacking.filter((frame) => boxes.some((box) => areOverlapping(box, frame)));
    const children = touched.length > 0 && this.childrenByFrame();
    if (children) for (const frame of touched) this.reStackSection(frame, children);
  }

  /** Lines up the children in the order in which they lie, and those of nested frames. The frame grows to hold them. */
  reStackSection(frame: Frame, children = this.childrenByFrame()): void {
    const own = children.get(frame) ?? [];
    // Inner frames may grow with their content, so they are stacked before the frame that holds them.
    for (const child of own.filter(isFrame)) this.reStackSection(child, children);
    const { stackType, stackDistance, bufferSpace, headingHeight } = frame;
    if (stackType !== 'vertical' && stackType !== 'horizontal') return;
    const [axis, size] = stackType === 'vertical' ? (['y', 'height'] as const) : (['x', 'width'] as const);
    const middle = (box: Box) => box[axis] + box[size] / 2;
    // Comments are no steps: they go with what they are about.
    const items = [...new Set(own.filter(({ isShown, tip }) => isShown && !tip).map((child) => itemIn(frame, child)))];
    const next = { x: frame.x + bufferSpace, y: frame.y + headingHeight + bufferSpace };
    const pieces = [...carriedWithEach(this.page, items)].map(([item, components]) => ({ box: outerBox(item), components }));
    for (const { box, components } of pieces.sort((one, other) => middle(one.box) - middle(other.box))) {
      for (const component of components) component.moveBy(next.x - box.x, next.y - box.y);
      frame.width = Math.max(frame.width, next.x + box.width + bufferSpace - frame.x);
      frame.height = Math.max(frame.height, next.y + box.height + bufferSpace - frame.y);
      next[axis] += box[size] + stackDistance;
    }
  }
}

/** A group lies in a frame as a whole, unless the frame is one of its members. */
function itemIn(frame: Frame, child: QZ_Component): Owner {
  const group = rootGroupOf(child);
  return group && group !== rootGroupOf(frame) ? group : child;
}

/** What a frame may lie on. */
interface Ground extends Box {
  readonly upright: Box;
  readonly isFrame: boolean;
  readonly isConnector: boolean;
}

function asGround(component: QZ_Component): Ground {
  const { x, y, width, height, CONNECTOR: isConnector } = component;
  return { x, y, width, height, upright: uprightBox(component), isFrame: isFrame(component), isConnector: isConnector === true };
}

const isGroundOf = (frame: Readonly<Box>, ground: Ground): boolean =>
  !ground.isConnector && areaOf(ground) >= areaOf(frame) && (ground.isFrame || areOverlapping(ground, frame));
