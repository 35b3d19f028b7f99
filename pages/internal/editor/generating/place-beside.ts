import type { Box, Point } from '#common/utils/geometry.ts';
import type { WantedPlace } from '#contract/ai/board-work.ts';
import type { Frame } from '../components/sections/Frame.ts';
import { isFrame, rootGroupOf } from '../components/sections/holding.ts';
import { growAround, makeRoom } from '../components/sections/make-room.ts';
import { boxAround, outerBox } from '../model/box-around.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { membersOf } from './board/arrange.ts';
import { nearest, shrunk } from './board/nearest.ts';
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
  const box = boxAround(items.map(outerBox));
  const place = () => {
    const { x, y } = side === 'in' && isFrame(anchor) ? placeIn(anchor, box, members) : placeAt(page, anchor, side, box, members);
    for (const member of members) member.moveBy(Math.round(x - box.x), Math.round(y - box.y));
    const frame = side === 'in' && isFrame(anchor) ? anchor : page.frames?.ownerOf(anchor);
    if (frame) growAround(page, frame, [...new Set([...frame.contents, ...members])]);
  };
  editByAI([null], place, { page });
  if (side === 'in' && !isFrame(anchor)) throw new Error(`“${nameIn(anchor)}” is no section, so it stands below that.`);
}

/** A free place in a section, or else below all that lies in it. */
function placeIn(section: Frame, box: Box, own: readonly QZ_Component[]): Point {
  const inner = shrunk(section.getClipRect(), gap);
  const others = section.contents.filter((each) => !own.includes(each) && !each.CONNECTOR).map(outerBox);
  const free = nearest(inner, box, others, gap / 2, inner);
  return free ?? { x: inner.x, y: Math.max(inner.y, ...others.map(({ y, height }) => y + height + gap)) };
}

/** The place below something or to its right. What stands there makes way, as if that thing had grown. */
function placeAt(page: QZ_Page, anchor: QZ_Component, side: WantedPlace['side'], box: Box, own: readonly QZ_Component[]): Point {
  const { x, y, width, height } = outerBox(anchor);
  const isRight = side === 'right of';
  const size = isRight
    ? { width: width + gap + box.width + gap, height: Math.max(height, box.height) }
    : { width: Math.max(width, box.width), height: height + gap + box.height + gap };
  const contents = isFrame(anchor) ? anchor.contents : [];
  const among = page.frames?.ownerOf(anchor)?.contents;
  makeRoom(page, anchor, size, { own: [...own, ...contents], ...(among && { among }) });
  return isRight ? { x: x + width + gap, y } : { x, y: y + height + gap };
}
