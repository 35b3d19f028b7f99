import type { BoardItem } from '#contract/powerups/artifact/board-calls.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { isSame } from '#editor/model/values.ts';
import { MAX_ITEMS, type QZ_ArtifactBoard } from './ArtifactBoard.ts';
import { boardItemType } from './kinds.ts';

/** How often the board is looked at while an application follows something, in milliseconds. */
const pause = 300;

/** Tells an application what becomes of the items that it has seen, and with `selWatch` what is selected. */
export class BoardEvents {
  /** What was last told of each component, by its `cid`. */
  private readonly watching = new Map<string, readonly unknown[]>();
  private selWatch = false;
  private lastSel = '';
  private ticker = 0;

  constructor(private readonly board: QZ_ArtifactBoard) {}

  /** The application knows this item as it is now. What was cut in its record follows in full. */
  watch(component: QZ_Component, { textTruncated }: Pick<BoardItem, 'textTruncated'>): void {
    this.watching.set(component.cid, textTruncated ? [] : signature(component));
    this.syncTicker();
  }

  /** The application hears of the item with the next pass, as if it had changed. */
  watchAnew({ cid }: QZ_Component): void {
    this.watching.set(cid, []);
    this.syncTicker();
  }

  followSelection(isOn: boolean): void {
    this.selWatch = isOn;
    if (isOn) this.lastSel = '';
    this.syncTicker();
  }

  reset(): void {
    this.watching.clear();
    this.followSelection(false);
  }

  tick(): void {
    const { board, watching } = this;
    const { view } = board.comp;
    if (!board.comp.embedLoaded || !view.isOpen) return;
    const linked = new Map(watching.size > 0 ? board.linkedItems.map(([{ cid }, component]) => [cid, component]) : []);
    for (const [cid, known] of watching) {
      const component = linked.get(cid);
      const now = component && signature(component);
      if (!component) watching.delete(cid);
      else watching.set(cid, now as readonly unknown[]);
      if (!component) view.tellOfBoard({ type: 'removed', cid });
      else if (!isSame(now, known)) view.tellOfBoard({ type: 'change', cid, item: board.record(component, true) });
    }
    // The user may have taken that back.
    if (this.selWatch && board.permissions.given.includes('selection')) this.tellSelection();
    this.syncTicker();
  }

  private tellSelection(): void {
    const { board } = this;
    const selected = board.selectedComps().slice(0, MAX_ITEMS);
    const key = selected.map(({ cid }) => cid).join();
    if (key === this.lastSel) return;
    this.lastSel = key;
    const items = selected.map((component) => ({ cid: component.cid, type: boardItemType(component), label: board.labelOf(component) }));
    board.comp.view.tellOfBoard({ type: 'selection', items });
  }

  private syncTicker(): void {
    const isWanted = this.selWatch || this.watching.size > 0;
    if (isWanted === this.ticker > 0) return;
    clearInterval(this.ticker);
    this.ticker = isWanted ? window.setInterval(() => this.tick(), pause) : 0;
  }
}

/** All that an application sees of an item. */
function signature(component: QZ_Component): readonly unknown[] {
  const { x, y, width, height, text, imageID, compname } = component as QZ_Component & { text?: unknown; imageID?: unknown };
  return [x, y, width, height, text, imageID, compname];
}
