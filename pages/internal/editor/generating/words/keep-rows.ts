import { type Box, holds } from '#common/utils/geometry.ts';
import { outerBox } from '../../model/box-around.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { isHeldFast } from '../../model/riding.ts';

type Boxes = ReadonlyMap<QZ_Component, Readonly<Box>>;

/** Texts that lie no further apart belong to one row; nearer than the second they read as one. */
const [farthest, nearest] = [50, 8];

/**
 * Texts in one row, as in the menu of a screen, make way for those with longer words, which had their `former` boxes. Where the row would leave
 * what it lies on, or reach another one, it moves together. Answers the first text of each that has no room even so.
 */
export function keepRows(former: Boxes): QZ_Component[] {
  const kept = new Set<QZ_Component>();
  const texts = [...former.keys()].filter(({ onPage, growsWithText, angle }) => onPage && growsWithText && !angle);
  return texts
    .sort((one, other) => one.x - other.x)
    .flatMap((text) => {
      if (kept.has(text)) return [];
      const behind = textsBehind(text, former);
      const all = [text, ...behind];
      const boxes = all.map((each) => former.get(each) ?? each);
      const isApart = (each: QZ_Component, index: number) =>
        index > 0 && (isHeldFast(each) || (boxes[index]?.x ?? 0) - endOf(boxes[index - 1] ?? text) > farthest);
      const next = all.find(isApart);
      const row = next ? all.slice(0, all.indexOf(next)) : all;
      for (const each of row) kept.add(each);
      if (all.length === 1) return [];
      return keepRow(row, former, next ? next.x - nearest : endOfGround(text, boxes[0] ?? text)) ? [] : text;
    });
}

const endOf = ({ x, width }: Readonly<Box>) => x + width;

/** From left to right. */
function textsBehind(text: QZ_Component, former: Boxes): QZ_Component[] {
  const box = former.get(text) ?? text;
  const isBehind = (each: QZ_Component) => {
    const { x, y } = former.get(each) ?? each;
    return each.NAME === text.NAME && each !== text && x >= endOf(box) - 1 && Math.abs(y - box.y) < 2;
  };
  return (text.onPage?.childComponents.data.filter(isBehind) ?? []).sort((one, other) => one.x - other.x);
}

function endOfGround({ onPage, NAME }: QZ_Component, box: Readonly<Box>): number {
  const ground = onPage?.childComponents.data.findLast((each) => each.NAME !== NAME && holds(outerBox(each), box));
  return ground ? endOf(ground) : Number.POSITIVE_INFINITY;
}

function keepRow(row: readonly QZ_Component[], former: Boxes, edge: number): boolean {
  const boxes = row.map((each) => former.get(each) ?? each);
  for (const most of [farthest, nearest]) {
    const places: number[] = [];
    for (const [index, each] of row.entries()) {
      const [before, last] = [boxes[index - 1], row[index - 1]];
      const distance = before ? Math.min((boxes[index]?.x ?? 0) - endOf(before), most) : 0;
      places.push(last ? Math.max(each.x, (places[index - 1] ?? 0) + last.width + distance) : each.x);
    }
    const isWider = row.some((each, index) => each.width > (boxes[index]?.width ?? 0));
    if (isWider && (places.at(-1) ?? 0) + (row.at(-1)?.width ?? 0) > edge) continue;
    for (const [index, each] of row.entries()) each.moveBy((places[index] ?? each.x) - each.x, 0);
    return true;
  }
  return false;
}
