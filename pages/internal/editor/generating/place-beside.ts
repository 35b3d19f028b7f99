import { areOverlapping, type Box, type Point } from '#common/utils/geometry.ts';
import type { WantedPlace } from '#contract/ai/board-work.ts';
import type { Frame } from '../components/sections/Frame.ts';
import { isFrame } from '../components/sections/holding.ts';
import { growAround, makeRoom } from '../components/sections/make-room.ts';
import { boxAround, outerBox } from '../model/box-around.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { rootGroupOf } from '../model/riding.ts';
import { arrowsBetween, membersOf } from './board/arrange.ts';
import { shrunk } from './board/nearest.ts';
import { nameIn } from './board/scan.ts';
import { editByAI } from './own-edits.ts';

/** The distance between what belongs together, in pixels. */
const gap = 20;

/**
 * Puts what has just been made to the place that was wished. A section that has no room for it grows, and what stands where it comes makes
 * way. Throws where there is no such place any more: it then stays where it had room.
 */
export function placeBeside(page: QZ_Page, made: readonly QZ_Component[], { side, cid }: WantedPlace): void {
  const anchor = page.getComponentByCID(cid);
  if (!anchor) throw new Error('What it was to stand at has been deleted, so it stands where there was room.');
  const items = [
    ...new Set(made.filter(({ onPage, CONNECTOR }) => onPage === page && !CONNECTOR).map((each) => rootGroupOf(each) ?? each)),
  ];
  const members = [...new Set(items.flatMap((item) => membersOf(page, item)))];
  if (members.length === 0 || members.includes(anchor)) return;
  const size = boxAround(items.map(outerBox));
  const place = () => {
    const { x, y } = side === 'in' && isFrame(anchor) ? placeIn(anchor, size, members) : placeAt(page, anchor, side, size, members);
    const frame = side === 'in' && isFrame(anchor) ? anchor : page.frames?.ownerOf(anchor);
    // It comes only then: a neighbour that makes way would take it along.
    const inside = frame?.contents.filter((each) => !members.includes(each)) ?? [];
    if (frame) growAround(page, frame, inside, [{ ...size, x, y }]);
    const now = boxAround(items.map(outerBox));
    const joined = made.flatMap(({ joinedIds = [] }) => joinedIds).flatMap((cid) => page.getComponentByCID(cid) ?? []);
    const turnArrows = arrowsBetween(page, [...new Set([...members, ...joined])]);
    for (const member of members) member.moveBy(Math.round(x - now.x), Math.round(y - now.y));
    turnArrows();
  };
  editByAI([null], place, { page });
  if (side === 'in' && !isFrame(anchor)) throw new Error(`“${nameIn(anchor)}” is no section, so it stands below that.`);
}

type Size = Pick<Box, 'width' | 'height'>;

/** The next place in a section, in line with what lies there; in a full one below all of it. */
export function placeIn(section: Frame, { width, height }: Size, own: readonly QZ_Component[]): Point {
  const inner = shrunk(section.getClipRect(), gap);
  const lying = section.children.filter((each) => !own.includes(each) && !each.CONNECTOR);
  const boxes = [...new Set(lying.map((each) => rootGroupOf(each) ?? each))].map(outerBox);
  const inOrder = (one: Point, other: Point) => one.y - other.y || one.x - other.x;
  const last = boxes.toSorted(inOrder).at(-1);
  if (!last) return inner;
  // One that lines up its things goes by their middles.
  if (section.stackType !== 'none') return { x: last.x + (last.width - width) / 2 + 1, y: last.y + (last.height - height) / 2 + 1 };
  const spots = [...boxes.map(({ x }) => ({ x, y: last.y })), { x: last.x + last.width + gap, y: last.y }];
  const isFree = ({ x, y }: Point) =>
    x + width <= inner.x + inner.width &&
    y + height <= inner.y + inner.height &&
    !boxes.some((box) => areOverlapping(box, { x, y, width, height }));
  const spot = spots
    .filter(({ x }) => x > last.x)
    .toSorted(inOrder)
    .find(isFree);
  const all = boxAround(boxes);
  return spot ?? { x: all.x, y: all.y + all.height + gap };
}

/** The place below something or to its right. What stands there makes way, as if that thing had grown. */
function placeAt(page: QZ_Page, anchor: QZ_Component, side: WantedPlace['side'], made: Size, own: readonly QZ_Component[]): Point {
  const { x, y, width, height } = outerBox(anchor);
  const isRight = side === 'right of';
  const size = isRight
    ? { width: width + gap + made.width + gap, height: Math.max(height, made.height) }
    : { width: Math.max(width, made.width), height: height + gap + made.height + gap };
  const contents = isFrame(anchor) ? anchor.contents : [];
  const among = page.frames?.ownerOf(anchor)?.contents;
  makeRoom(page, anchor, size, { own: [...own, ...contents], ...(among && { among }) });
  return isRight ? { x: x + width + gap, y } : { x, y: y + height + gap };
}
