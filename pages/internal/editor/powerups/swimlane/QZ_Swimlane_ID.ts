import './swimlane.css';
import { keyName } from '#common/utils/key-name.ts';
import { keyTable } from '#common/widgets/command.ts';
import type { Told } from '#common/widgets/tell-selected.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import {
  heightsIn,
  type Lane,
  type Lanes,
  laneSettings,
  lowestSwimlane,
  newLane,
  readLanes,
  setHeights,
  swimlaneChanges,
  totalHeight,
} from '#contract/powerups/swimlane.ts';
import { withProperties } from '../../components/base/kind.ts';
import { followGrowth } from '../../components/sections/make-room.ts';
import { uprightBox } from '../../model/box-around.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { FieldWriting } from '../base/FieldWriting.ts';
import { powerUpFont } from '../base/PowerUp.ts';
import { Planning } from '../planning/Planning.ts';
import { drawLanes } from './draw-lanes.ts';
import { deleteLane } from './panels.ts';
import { followLanes, stepsByLane } from './steps.ts';

export { QZ_Swimlane_IDQuickSettings, QZ_Swimlane_IDSettings } from './panels.ts';

const firstLanes: Lanes = { rows: [1, 2, 3].map((number) => ({ id: `row_${number}`, ...newLane, flex: 1 })), settings: laneSettings };

const swimlane = { swimlaneData: encodeDocument(firstLanes), esize: { width: 880, height: totalHeight(firstLanes.rows) } };

/** Lanes to lay a process out on. */
export class QZ_Swimlane_ID extends withProperties(Planning<Lanes, typeof swimlaneChanges>, swimlane, powerUpFont()) {
  override readonly takesLetters = true;
  override readonly kindTitle = 'Swimlane';
  override readonly kindIcon = 'layout-rows';
  readonly mergedTexts = ['swimlaneData'] as const;
  override readonly isUnderlay = true;
  readonly changes = swimlaneChanges;
  readonly generating = { noun: 'Swimlane', subject: 'swimlane', aitype: 'genswimlane', mainList: 'rows', onlyCreates: true };
  readonly writing = new FieldWriting(this);
  selectedRowId = '';

  protected read(value: unknown): Lanes {
    return readLanes(value);
  }

  protected content(lanes: Lanes): unknown {
    return drawLanes(this, lanes);
  }

  protected itemsOf() {
    return [];
  }

  /** The heights are what the user sees, whatever size the component has been given since. */
  protected override bringUpToDate(name: keyof typeof swimlaneChanges, { rows }: Lanes): void {
    if (/^(add|delete|resize)row$/.test(name)) setHeights(rows, heightsIn(rows, this.height));
  }

  /** The other lanes keep their height, and whatever lies on one goes where it goes. */
  protected override followChange(name: keyof typeof swimlaneChanges, { rows }: Lanes, before: Lanes): void {
    if (!/^(add|delete|move)row$/.test(name)) return;
    const steps = stepsByLane(this, before.rows);
    const [first, other] = rows;
    const isFirst = name === 'addrow' && !other;
    if (name !== 'moverow') this.takeHeight(isFirst ? this.height + (first?.height ?? 0) : totalHeight(rows));
    followLanes(this, rows, steps);
  }

  /** What lies beside the lanes makes room for them. */
  private takeHeight(height: number): void {
    const { onPage, angle } = this;
    const before = { ...uprightBox(this) };
    this.takeSize({ height: Math.max(lowestSwimlane, height) });
    if (onPage && !angle) followGrowth(onPage, this, before);
  }

  /** The lanes that stay keep their height and take along what lies on them, as when people move them. */
  protected override takeGenerated(content: Readonly<Record<string, unknown>>): boolean {
    const { rows: before = [] } = this.document ?? {};
    const heights = new Map(heightsIn(before, this.height).map((height, index) => [before[index]?.id, height]));
    let isTaken = false;
    const take = () => {
      const steps = stepsByLane(this, before);
      isTaken = super.takeGenerated(content);
      const lanes = this.readText(this.data);
      if (!lanes?.rows.some(({ id }) => heights.has(id))) return;
      const { rows } = lanes;
      setHeights(
        rows,
        rows.map(({ id, height }) => heights.get(id) ?? height ?? newLane.height),
      );
      this.storeDocument(lanes);
      this.takeHeight(totalHeight(rows));
      followLanes(this, rows, steps);
    };
    QZ_ChangeManager.edit([this], take);
    return isTaken;
  }

  override stopInteract(): void {
    this.selectRow('');
  }

  override escape(): boolean {
    const wasSelected = this.selectedRowId !== '';
    this.selectRow('');
    return wasSelected;
  }

  get selectedRow(): Lane | undefined {
    return this.document?.rows.find(({ id }) => id === this.selectedRowId);
  }

  override get told(): Told | undefined {
    const { selectedRow: row, document: lanes } = this;
    if (!row || !lanes) return undefined;
    const { rows } = lanes;
    return { id: row.id, words: `${row.title || newLane.title}, ${rows.indexOf(row) + 1} of ${rows.length}`, kind: 'lane' };
  }

  /** The title of the lane at this height of the page. */
  laneAt(y: number): string | undefined {
    const { rows = [] } = this.document ?? {};
    let foot = this.y;
    const heights = heightsIn(rows, this.height);
    const lane =
      y < foot
        ? undefined
        : rows.find((_, index) => {
            foot += heights[index] ?? 0;
            return y < foot;
          });
    return lane && (lane.title ?? '');
  }

  override getSaidContent(): string {
    return (this.document?.rows ?? []).map(({ title }) => title).join('\n');
  }

  /** The panels then have its colour. An empty id selects none. */
  selectRow(rowId: string): void {
    if (rowId === this.selectedRowId || (rowId && this.isReadonly)) return;
    this.selectedRowId = rowId;
    this.redraw();
    this.updatePanels();
  }

  addRow(below?: string): void {
    const id = this.change('addrow', { below });
    if (id) this.writing.start(id);
  }

  removeRow(rowId: string): void {
    this.change('deleterow', { rowId });
    if (!this.selectedRow) this.selectRow('');
  }

  /** Names the lane that was pressed, or else the lanes one after the other. On those that have their names one draws. */
  override beginWriting(): boolean {
    const free = this.document?.rows.filter(({ title }) => !title || title === newLane.title) ?? [];
    const pressedId = this.pressed('.lane')?.dataset.id;
    const unnamed = free.find(({ id }) => id === pressedId) ?? free[0];
    if (!unnamed || this.isReadonly) return false;
    this.presence.enter();
    this.writing.start(unnamed.id);
    this.redrawNow();
    return true;
  }

  /** Up and down go from lane to lane; with Alt they move the selected one, with Shift its lower edge. */
  override pressKey(event: KeyboardEvent): void {
    if (this.isReadonly) return;
    const { selectedRowId: id } = this;
    const ids = this.document?.rows.map((row) => row.id) ?? [];
    const index = ids.indexOf(id);
    const keys: Record<string, (swimlane: this) => unknown> = {
      ArrowUp: () => this.selectRow(ids[Math.max(0, index - 1)] ?? id),
      ArrowDown: () => this.selectRow(ids[index + 1] ?? id),
      'Alt+ArrowUp': () => index > 0 && this.change('moverow', { id, before: ids.slice(index - 1) }),
      'Alt+ArrowDown': () => this.change('moverow', { id, before: ids.slice(index + 2) }),
      'Shift+ArrowUp': () => this.change('resizerow', { rowId: id, by: -10 }),
      'Shift+ArrowDown': () => this.change('resizerow', { rowId: id, by: 10 }),
      F2: () => this.writing.start(id),
      ...keyTable([deleteLane]),
    };
    const name = keyName(event);
    // After the name of one lane comes that of the next, as it is typed.
    if (/^\S$/u.test(event.key) && /^(Shift\+)?.$/u.test(name)) return void this.beginWriting();
    const act = keys[name];
    if (!act) return;
    event.preventDefault();
    act(this);
  }
}
