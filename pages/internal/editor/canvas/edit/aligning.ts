import type { Box } from '../../../common/utils/geometry.ts';
import { boxAround, outerBox } from '../../model/box-around.ts';
import { isLocked, type Owner } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { EditManager } from './EditManager.ts';

/** The lines of a box: along which axis each lies, and at which share of the box. */
const lines = {
  left: { axis: 'x', share: 0 },
  center: { axis: 'x', share: 0.5 },
  right: { axis: 'x', share: 1 },
  top: { axis: 'y', share: 0 },
  middle: { axis: 'y', share: 0.5 },
  bottom: { axis: 'y', share: 1 },
} as const;

const sizes = { x: 'width', y: 'height' } as const;

/** Puts several selected items in line. A group moves as a whole. */
export const aligningOperations = {
  /** Brings one line of each item to that of the box around all. */
  align(line: keyof typeof lines): void {
    const { axis, share } = lines[line];
    const size = sizes[axis];
    this.arrange(axis, (boxes, whole) => boxes.map((box) => whole[axis] + (whole[size] - box[size]) * share));
  },

  /** Leaves the same gap between neighbours; the outer two stay. */
  distribute(axis: 'x' | 'y'): void {
    const size = sizes[axis];
    this.arrange(axis, (boxes, whole) => {
      const gap = (whole[size] - boxes.reduce((sum, box) => sum + box[size], 0)) / (boxes.length - 1);
      let next = whole[axis];
      return boxes.map((box) => {
        const place = next;
        next += box[size] + gap;
        return place;
      });
    });
  },

  /** `place` answers the new places of the items, which it gets in the order in which they lie. */
  arrange(axis: 'x' | 'y', place: (boxes: readonly Box[], whole: Box) => number[]): void {
    const middle = (box: Box) => box[axis] + box[sizes[axis]] / 2;
    const items = this.selected
      .filter((item) => !isLocked(item) && !('CONNECTOR' in item))
      .map((item) => ({ moved: this.editor.withContents([item]), box: outerBox(item) }))
      .filter(({ moved: [item] }, _, all) => !this.page?.frames || !all.some(({ moved }) => moved.indexOf(item as Owner) > 0))
      .sort((one, other) => middle(one.box) - middle(other.box));
    if (items.length < 2) return;
    const boxes = items.map(({ box }) => box);
    const places = place(boxes, boxAround(boxes));
    const move = ({ moved, box }: { moved: Owner[]; box: Box }, index: number) => {
      const distance = (places[index] as number) - box[axis];
      for (const component of this.page?.groupManager.componentsOf(moved) ?? []) component[axis] += distance;
    };
    QZ_ChangeManager.edit([...items.entries()], ([index, entry]) => move(entry, index), { reselect: true });
  },
} satisfies ThisType<EditManager>;
