/*
 * Runs a kanban board on the canvas: it draws the lists and cards, keeps the selected list, and
 * offers adding, deleting, copying, pasting and exporting. Edits go through `change` with a name
 * from `kanbanChanges`, while selection, search and the playing video are state of this object
 * outside the document. Methods that need the new element at once call `redrawNow` after the
 * change; the others leave drawing to `redraw`. Cards are edited in a dialog that reaches the
 * board through the `cards` adapter at the end of the class.
 */
import './kanban.css';
import { counted } from '#common/utils/amounts.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import type { Told } from '#common/widgets/tell-selected.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import {
  cardOrder,
  firstFontColor,
  type KanbanBoard,
  type KanbanCard,
  type KanbanColumn,
  type KanbanTheme,
  kanbanChanges,
  kanbanWidth,
  readKanban,
} from '#contract/powerups/kanban.ts';
import { deletionQuestion } from '#contract/powerups/lists.ts';
import { adjacent, type CoverType } from '#contract/powerups/planning.ts';
import { movable } from '#editor/model/sharing/moving-items.ts';
import { withProperties } from '../../components/base/kind.ts';
import type { CopiedItem } from '../base/copied-items.ts';
import { FieldWriting } from '../base/FieldWriting.ts';
import { isTooLong, isTooWide, markFull } from '../base/mark-full.ts';
import { type ContentSize, powerUpFont } from '../base/PowerUp.ts';
import { downloadText } from '../base/PowerUpToolbar.ts';
import type { ItemDialog, ItemSource } from '../planning/ItemDialog.ts';
import { itemLists, Planning } from '../planning/Planning.ts';
import { PlanningSearch } from '../planning/PlanningSearch.ts';
import { copyOf, pasteInto } from './copied-lists.ts';
import { drawKanban } from './draw-kanban.ts';
import { type ExportFormat, kanbanExportFormats } from './exports.ts';

export { QZ_Kanban_IDQuickSettings, QZ_Kanban_IDSettings } from './panels.ts';

const firstLists = Object.entries({ 'To Do': '#607d8b', 'In Progress': '#2196f3', Done: '#4caf50' });
/**
 * The ids count from 1, so a new board has `list-1` to `list-3`.
 */
const firstBoard: KanbanBoard = {
  columns: firstLists.map(([title, color], index) => ({ id: `list-${index + 1}`, title, color, fontColor: firstFontColor, cards: [] })),
  settings: {},
};

/**
 * The starting width is computed from the number of first lists, with the same function as
 * `measure`, so the two agree when a list is added above.
 */
const kanban = {
  kanbanData: encodeDocument(firstBoard),
  kanbanTheme: 'light' as KanbanTheme,
  autoSize: true,
  esize: { width: kanbanWidth(firstLists.length), height: 200 },
};

/** Lists of cards. */
export class QZ_Kanban_ID extends withProperties(Planning<KanbanBoard, typeof kanbanChanges, KanbanCard>, kanban, powerUpFont()) {
  override readonly kindTitle = 'Kanban board';
  override readonly kindIcon = 'layout-kanban';
  readonly mergedTexts = ['kanbanData'] as const;
  override readonly mergedSets = [movable('cards'), ...itemLists];
  readonly changes = kanbanChanges;
  readonly generating = { noun: 'Kanban Board', subject: 'kanban', aitype: 'genkanban', mainList: 'columns' };
  override readonly cardDrag = { change: 'movecard', items: '.kanban-card', lists: '.kanban-cards' };
  protected override readonly opens = '.powerup-title, .kanban-card';
  readonly writing = new FieldWriting(this);
  readonly search = new PlanningSearch(this, 'Search cards');
  selectedColumnId = '';
  /** The card whose video cover plays. */
  playingId = '';
  private cardDialog: ItemDialog<KanbanCard> | undefined;

  protected read(value: unknown): KanbanBoard {
    return readKanban(value);
  }

  protected content(board: KanbanBoard): unknown {
    return drawKanban(this, board);
  }

  protected itemsOf(board: KanbanBoard) {
    return cardOrder(board).map(({ card, column }) => ({ item: card, place: column.title }));
  }

  /**
   * The board title is taken out because it is no colour; any other setting that is filled in
   * counts, and so does the dark theme.
   */
  override get hasOwnColors(): boolean {
    const { boardTitle, ...chosen } = this.document?.settings ?? {};
    return this.kanbanTheme === 'dark' || Object.values(chosen).some(Boolean);
  }

  /**
   * The 0 in `Math.max` covers a selector that matches nothing, which would otherwise give
   * -Infinity.
   */
  protected override measure(): ContentSize {
    const highest = (selector: string) =>
      Math.max(0, ...Array.from(this.ground.querySelectorAll<HTMLElement>(selector), (each) => each.offsetHeight));
    // The tallest list decides. A header of 50 and a list of 300 give 390, while an empty board
    // gives 40 and is raised to 200.
    const height = Math.max(200, highest('.kanban > header') + highest('.kanban-list') + 40);
    return { width: kanbanWidth(this.document?.columns.length ?? 0), height };
  }

  override laidOut(): void {
    markFull(this.ground.querySelectorAll('.powerup-title'), isTooWide);
    markFull(this.ground.querySelectorAll('.item-text'), isTooLong);
  }

  /** A board becomes as wide as its lists, whatever size the user has given it. */
  protected override followChange(name: keyof typeof kanbanChanges, { columns }: KanbanBoard): void {
    if (name === 'addcolumn' || name === 'deletecolumn') this.takeSize({ width: kanbanWidth(columns.length) });
  }

  override pressKey(event: KeyboardEvent): void {
    this.search.pressKey(event);
  }

  /** A new card, in the list that was pressed or else in the first one. */
  override beginWriting(): void {
    // On a board without lists there is no id: the board is still entered and redrawn, but no
    // field opens.
    const id = this.pressed('.kanban-list')?.dataset.id ?? this.document?.columns[0]?.id;
    this.presence.enter();
    if (id) this.writing.start(`card ${id}`);
    this.redrawNow();
  }

  override escape(): boolean {
    // Read before the selection is cleared, because afterwards it would be false in every case.
    // The search is ended first in the return, so one Escape ends both; the result is true if
    // either had something to end.
    const wasSelected = this.selectedColumnId !== '';
    this.selectColumn('');
    return this.search.end() || wasSelected;
  }

  override stopInteract(): void {
    this.search.clear();
    this.selectColumn('');
  }

  get selectedColumn(): KanbanColumn | undefined {
    return this.document?.columns.find(({ id }) => id === this.selectedColumnId);
  }

  override get told(): Told | undefined {
    const { id = '', title, cards = [] } = this.selectedColumn ?? {};
    return id ? { id, words: `${title || 'Untitled'}, ${counted(cards.length, 'card')}`, kind: 'list' } : undefined;
  }

  /** The panels then have its colours. An empty id selects none. */
  selectColumn(columnId: string): void {
    // An empty id passes even on a read-only board, so a selection can always be cleared.
    if (columnId === this.selectedColumnId || (columnId && this.isReadonly)) return;
    this.selectedColumnId = columnId;
    this.redraw();
    this.updatePanels();
  }

  /**
   * The text after `list` names the list whose title is written, whereas `card` in `beginWriting`
   * is followed by the list that gets the new card.
   */
  addColumn(): void {
    const id = this.change('addcolumn');
    if (!id) return;
    this.selectColumn(id);
    this.writing.start(`list ${id}`);
  }

  /**
   * An unknown id, such as the empty one that `deleteItems` passes when nothing is selected, ends
   * here without a question.
   */
  async deleteColumn(id: string): Promise<void> {
    const column = this.document?.columns.find((column) => column.id === id);
    if (!column) return;
    const question = deletionQuestion(column.title, column.cards.length, 'card');
    // Declining leaves the list selected. After consent the selection is cleared before the
    // deletion, so that `selectedColumnId` doesn't name a list that is gone.
    if (!(await confirm(question, { action: 'OK', danger: true }))) return this.selectColumn(id);
    this.selectColumn('');
    this.change('deletecolumn', { columnId: id });
  }

  addCard(columnId: string, title: string): void {
    const id = this.change('addcard', { columnId, title });
    // The card's element must exist before it can be looked up, so the board is drawn at once. Its
    // parent is the scrolling list, which then moves to its end to show the new card.
    this.redrawNow();
    const list = id && this.elementOf(id)?.parentElement;
    if (list) list.scrollTo({ top: list.scrollHeight });
  }

  override copyItems(): readonly CopiedItem[] {
    return this.selectedColumn ? [copyOf(this.selectedColumn)] : [];
  }

  override deleteItems(): void {
    void this.deleteColumn(this.selectedColumnId);
  }

  override pasteItems(items: readonly CopiedItem[]): void {
    pasteInto(this, items);
  }

  elementOf(cardId: string): HTMLElement | null {
    return this.ground.querySelector(`.kanban-card[data-id="${CSS.escape(cardId)}"]`);
  }

  playVideoCover(cardId: string): void {
    this.playingId = cardId;
    this.redraw();
  }

  async showCard(cardId: string): Promise<void> {
    // The dialog's code is loaded on first use. The `??=` comes after the wait, so two calls that
    // overlap still share one dialog.
    const { ItemDialog } = await import('../planning/ItemDialog.ts');
    this.cardDialog ??= new ItemDialog(this.cards);
    await this.cardDialog.show(cardId);
  }

  async openCoverMediaLibrary(coverType: CoverType, cardId: string): Promise<void> {
    const coverFileID = await this.pickCover(coverType);
    if (coverFileID) this.change('setcardcover', { cardId, coverType, coverFileID });
    // The dialog comes back whether or not a cover was picked, but only if the card still exists,
    // since it may have been deleted while the library was open.
    if (this.findItem(cardId)) await this.cardDialog?.show(cardId);
  }

  get exports(): Record<string, () => void> {
    const formats = Object.keys(kanbanExportFormats) as ExportFormat[];
    return Object.fromEntries(formats.map((format) => [kanbanExportFormats[format].label, () => this.exportKanban(format)]));
  }

  exportKanban(format: ExportFormat): void {
    const board = this.document;
    // A board that can't be read is only logged, and one without lists tells the user.
    // `Object.hasOwn` keeps inherited names such as `toString` from passing as formats.
    if (!board) console.warn('Error parsing kanban data for export');
    else if (!board.columns.length) void alert('No data to export');
    else if (Object.hasOwn(kanbanExportFormats, format))
      downloadText(kanbanExportFormats[format].write(board), `kanban_export${kanbanExportFormats[format].ending}`);
  }

  private showAdjacent(cardId: string, dir: number): void {
    // The order runs over the whole board, so a step can lead from one list into another.
    const ids = this.document ? cardOrder(this.document).map(({ card }) => card.id) : [];
    const next = adjacent(ids, cardId, dir);
    if (next) void this.showCard(next);
  }

  /**
   * What the dialog knows of the board: it finds, changes and removes cards by id through these
   * functions, and so works on the current document and not on a copy.
   */
  private readonly cards: ItemSource<KanbanCard> = {
    powerUp: this,
    noun: 'card',
    find: (id) => this.findItem(id),
    update: (cardId, card) => this.change('updatecard', { cardId, card }),
    remove: (cardId) => this.change('deletecard', { cardId }),
    step: (id, dir) => this.showAdjacent(id, dir),
    pickCover: (id, type) => this.openCoverMediaLibrary(type, id),
    removeCover: (cardId) => this.change('removecardcover', { cardId }),
  };
}
