import type { Box } from '#common/utils/geometry.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import { withoutMarks } from '../../model/riding.ts';
import { type Offset, writeCopyInTurns } from '../../model/saved/copy-document.ts';
import type { EditManager } from './EditManager.ts';

/** Space between the copies of a grid. */
const gap = 20;

/** Repeats components: many copies at regular distances. */
export const repeatingOperations = {
  /** Goes on, `times` times, with the step that leads from one selected item to the next. Repeats go right and down. */
  async repeatComponent(times = 1): Promise<void> {
    const [first, second] = this.selected.map(boxOf);
    if (!first || !second) return;
    // The two selected components are already one step apart, so the next pair begins two steps further.
    const [dx, dy] = [2 * Math.abs(second.x - first.x), 2 * Math.abs(second.y - first.y)];
    const offsets = Array.from({ length: times }, (_, index) => ({ dx: dx * (index + 1), dy: dy * (index + 1) }));
    await this.repeat(this.selected, offsets);
  },

  /** Fills a grid, right and below of the first selected item, with copies of the selection. */
  async repeatComponentInGrid(rows: number, columns: number): Promise<void> {
    const [first] = this.selected;
    if (!first) return;
    const { width, height } = boxOf(first);
    const offsets = Array.from({ length: rows * columns }, (_, index) => ({
      dx: ((index % columns) + 1) * (width + gap),
      dy: (Math.floor(index / columns) + 1) * (height + gap),
    }));
    await this.repeat(this.selected, offsets);
  },

  /** Copies the items once for each offset, and leaves the clipboard as it is. Answers whether the copies are selected now. */
  async repeat(items: readonly Owner[], offsets: readonly Offset[]): Promise<boolean> {
    const { page } = this;
    if (!page) return false;
    const writing = writeCopyInTurns(withoutMarks(page, this.editor.withContents(items)), page);
    return this.addInTurn(async () => {
      const hasGoneOn = this.watchUser();
      const copy = await this.readCopy(await writing);
      if (!copy || !this.isStillOpen(page, 'duplicated')) return false;
      const isAside = hasGoneOn();
      this.addCopies(copy, offsets, { isAside });
      return !isAside;
    });
  },
} satisfies ThisType<EditManager>;

const boxOf = (item: Owner): Box => (isGroup(item) ? item.box : item);
