import type { Box } from '#common/utils/geometry.ts';
import { type AlignmentLine, alignedPlace, alignmentLines, sizes, spread } from '#stage/aligning.ts';
import { boxAround, outerBox } from '../../model/box-around.ts';
import { isLocked } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { carriedWithEach } from '../../model/riding.ts';
import type { EditManager } from './EditManager.ts';

/** Puts several selected items in line. A group moves as a whole. */
export const aligningOperations = {
  /** Brings one line of each item to that of the box around all. */
  align(line: AlignmentLine): void {
    this.arrange(alignmentLines[line].axis, (boxes, whole) => boxes.map((box) => alignedPlace(line, box, whole)));
  },

  /** Leaves the same gap between neighbours; those that begin first and last stay. */
  distribute(axis: 'x' | 'y'): void {
    this.arrange(axis, (boxes, whole) => {
      const last = boxes.at(-1) ?? whole;
      return spread(boxes, axis, whole[axis], last[axis] + last[sizes[axis]]);
    });
  },

  /** `place` answers the new places of the items, which it gets in the order in which they lie. */
  arrange(axis: 'x' | 'y', place: (boxes: readonly Box[], whole: Box) => number[]): void {
    if (!this.page) return;
    const free = this.selected.filter((item) => !isLocked(item) && !('CONNECTOR' in item));
    const carried = [...carriedWithEach(this.page, free)];
    const carriers = new Map<QZ_Component, number>();
    for (const component of carried.flatMap(([, moved]) => moved)) carriers.set(component, (carriers.get(component) ?? 0) + 1);
    const items = carried
      .filter(([, [own]]) => own && carriers.get(own) === 1)
      .map(([item, moved]) => ({ moved, box: outerBox(item) }))
      .sort((one, other) => one.box[axis] - other.box[axis]);
    if (items.length < 2) return;
    const boxes = items.map(({ box }) => box);
    const places = place(boxes, boxAround(boxes));
    const move = ({ moved, box }: { moved: readonly QZ_Component[]; box: Box }, index: number) => {
      // Lines between two pixels are blurred, and the panel would show the fractions.
      const distance = Math.round(places[index] as number) - box[axis];
      for (const component of moved) component[axis] += distance;
    };
    QZ_ChangeManager.edit([...items.entries()], ([index, entry]) => move(entry, index), { reselect: true });
  },
} satisfies ThisType<EditManager>;
