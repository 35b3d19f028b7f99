import { areOverlapping, type Box, overlapOf } from '#common/utils/geometry.ts';
import { middleOf } from '#stage/boxes.ts';
import { boxAround, uprightBox } from '../../model/box-around.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Group } from '../../model/QZ_Group.ts';
import { liesMostlyIn, rootGroupOf } from '../../model/riding.ts';
import type { Frame } from './Frame.ts';
import { PlaceIndex } from './PlaceIndex.ts';

export const isFrame = (component: QZ_Component): component is Frame => component.SECTION === true;

export const areaOf = ({ width, height }: Readonly<Box>): number => width * height;

/** The stacking order of a page's components, and the frames among them. */
export class StackingOrder {
  readonly levels: ReadonlyMap<QZ_Component, number>;
  readonly frames: readonly Frame[];

  constructor(components: readonly QZ_Component[]) {
    this.levels = new Map(components.map((component, level) => [component, level]));
    this.frames = components.filter(isFrame);
  }
}

/** What lies in a frame as one. */
interface Piece {
  readonly box: Box;
  readonly level: number;
  readonly hasFrame: boolean;
}

/** Answers which frame holds a component, as long as nothing moves: of those beneath it, the one that shows the most of it. */
export function ownerFinder({ levels, frames }: StackingOrder): (component: QZ_Component) => Frame | undefined {
  const shown = frames.filter(({ isShown }) => isShown).map((frame) => ({ frame, clip: frame.getClipRect(), group: rootGroupOf(frame) }));
  const places = new PlaceIndex(shown, ({ frame }) => frame);
  const pieces = new Map<QZ_Group, Piece>();
  const pieceOf = (members: readonly QZ_Component[]): Piece => ({
    box: boxAround(members.map(uprightBox)),
    level: members.reduce((lowest, member) => Math.min(lowest, levels.get(member) ?? -1), levels.size),
    hasFrame: members.some(isFrame),
  });
  return (component) => {
    // A connector follows its ends, also from one frame to another.
    if (component.CONNECTOR) return undefined;
    const group = rootGroupOf(component);
    if (group && !pieces.has(group)) pieces.set(group, pieceOf(group.components));
    const alone = pieceOf([component]);
    const whole = (group && pieces.get(group)) ?? alone;
    let [owner, most, highest]: [Frame | undefined, number, number] = [undefined, -1, -1];
    // What lies in a frame for the most part has its middle there.
    for (const { frame, clip, group: ofFrame } of [...new Set([alone, whole])].flatMap(({ box }) => places.near(middleOf(box)))) {
      const piece = group === ofFrame ? alone : whole;
      const level = levels.get(frame) ?? 0;
      if (piece.level <= level || !liesIn(piece, frame, clip)) continue;
      const share = overlapOf(piece.box, clip);
      if (share > most || (share === most && level > highest)) [owner, most, highest] = [frame, share, level];
    }
    return owner;
  };
}

/** What only reaches into a frame lies beside it, and shows whole. One frame lies in another when it is smaller, and its middle does. */
function liesIn({ box, hasFrame }: Piece, frame: Frame, clip: Box): boolean {
  if (!hasFrame) return liesMostlyIn(box, clip.height > 0 ? clip : frame);
  return areaOf(box) < areaOf(frame) && areOverlapping({ x: box.x + box.width / 2, y: box.y + box.height / 2, width: 0, height: 0 }, clip);
}
