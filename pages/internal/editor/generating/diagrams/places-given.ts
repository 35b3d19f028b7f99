/*
 * Turns the places that the nodes bring along into boxes, and picks the sides at which each link
 * leaves and arrives. The boxes come first, because the links look up both their ends in them by
 * key.
 */
import type { Box } from '#common/utils/geometry.ts';
import type { Diagram } from '#contract/diagram.ts';
import { getConnectorSides } from '../../model/compact-form.ts';
import type { ArrangedDiagram, Block } from './arrange.ts';

/** The room of a group's title, below which its members begin. */
const titleRoom = 30;
const groupSize = { width: 400, height: 300 };

/** The places of a diagram that comes with them. */
export function placesGiven({ nodeDataArray: nodes, linkDataArray: links }: Diagram, blocks: readonly Block[]): ArrangedDiagram {
  const boxOf = ({ key, width, height, group, isGroup }: Block): Box => {
    const { x = 0, y = 0, ...size } = nodes.find((node) => node.key === key)?.place ?? {};
    // A group's place is its corner, and a size given there wins over the usual one.
    if (isGroup) return { x, y, ...groupSize, ...size };
    // Any other place is the middle: x 100 with a width of 60 begins at 70.
    return { x: x - width / 2, y: y - height / 2 + (group === undefined ? 0 : titleRoom), width, height };
  };
  const boxes = new Map(blocks.map((block) => [block.key, boxOf(block)]));
  const ways = links.map(({ from, to }) => {
    const { fromSide, toSide } = getConnectorSides(boxes.get(from) ?? {}, boxes.get(to) ?? {});
    return { from: fromSide, to: toSide, percent: 50, box: { x: 0, y: 0, width: 0, height: 0 } };
  });
  return { boxes, ways };
}
