/*
 * Adds, changes, moves, deletes and draws the lists of a kanban board and keeps track of the
 * selected one. Changes go through the board, and selecting or deselecting is also posted, with
 * the colours of the list when one is selected. Adding and deleting a list pass through one method
 * that announces the new width afterwards. Each list draws its cards with the board's card
 * manager, which also receives new titles and drops.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { boardWidth, type Column, defaultAccent } from '../../../../contract/powerups/kanban.ts';
import { icon } from '../../../internal/common/icons.ts';
import { colorOr } from '../../../internal/common/powerups/item-parts.ts';
import { guidGenerator } from '../../../internal/common/utils/ids.ts';
import { openMenu } from '../../../internal/common/widgets/menu.ts';
import { type Drop, dragging, wasDragged } from '../../powerup/dragging.ts';
import { deletionQuestion, moveWithin, takeOut } from '../../powerup/list-changes.ts';
import type { KanbanBoard } from './KanbanBoard.ts';

const accents = [
  ...['#e91e63', '#9c27b0', '#673ab7', '#3f51b5', '#2196f3', '#03a9f4', '#00bcd4', '#009688', '#4caf50', '#8bc34a'],
  ...['#cddc39', '#ffeb3b', '#ffc107', '#ff9800', '#ff5722', '#795548', '#607d8b', '#f44336', '#e040fb', '#7c4dff'],
];
/** Until the user gives a list another one, its header has the text colour of all lists. */
const firstFontColor = '#5e6c84';

/** The lists of a board. */
export class KanbanColumn {
  /**
   * Empty when no list is selected.
   */
  selectedColumnId = '';

  constructor(private readonly board: KanbanBoard) {}

  addColumn(): void {
    const color = accents[Math.floor(Math.random() * accents.length)];
    const column = { id: guidGenerator(), title: 'New List', color, fontColor: firstFontColor, cards: [] };
    this.changeWidth((columns) => columns.push(column));
    // The list must be in the document by now, as selectColumn looks it up there and ignores an
    // unknown id.
    this.selectColumn(column.id);
    // The key has to match the one that renderColumn gives to the title of the list, or no title
    // field would open.
    this.board.startWriting(`list ${column.id}`);
  }

  async deleteColumn(id: string): Promise<void> {
    const column = this.find(id);
    if (!column) return;
    const question = deletionQuestion(column.title, column.cards.length, 'card');
    // A refusal leaves the list in place and selects it.
    if (!(await this.board.confirm(question, { danger: true }))) return this.selectColumn(id);
    // Deselected before the removal, so that the selection does not keep the id of a list that is
    // gone.
    this.deselectColumn();
    this.changeWidth((columns) => takeOut(columns, id));
  }

  updateColumn(id: string, fields: Partial<Column>): void {
    const column = this.find(id);
    if (column) this.board.change(() => Object.assign(column, fields));
  }

  readonly moveColumn = (drop: Omit<Drop, 'listId'>): void => this.board.change(({ columns }) => moveWithin(columns, drop));

  /**
   * Selecting the selected list again posts its colours again. A missing or empty colour is
   * replaced by a default in the message only, not in the document.
   */
  selectColumn(columnId: string): void {
    const column = this.find(columnId);
    if (!column || this.board.readonly) return;
    this.selectedColumnId = columnId;
    this.board.post('columnselected', {
      columnId,
      columnColor: column.color || defaultAccent,
      columnFontColor: column.fontColor || '#172b4d',
    });
    this.board.redraw();
  }

  deselectColumn(): void {
    // Without a selection nothing is posted or redrawn.
    if (!this.selectedColumnId) return;
    this.selectedColumnId = '';
    this.board.post('columndeselected', {});
    this.board.redraw();
  }

  renderColumn(column: Column): TemplateResult {
    const { board } = this;
    const { cardManager } = board;
    const { id, title, color, fontColor, cards } = column;
    // A list that still has the initial font colour is treated as having none, so its header
    // follows the --listFontColor variable and not the stored value.
    const headColor = colorOr(fontColor === firstFontColor ? '' : fontColor, 'var(--listFontColor)');
    const name = { label: 'List name', text: title ?? '', write: (title: string) => this.updateColumn(id, { title }) };
    const more = html`<button class="qz-tool is-small" aria-label="More for ${title}" aria-haspopup="menu"
      @click=${({ currentTarget }: Event) => this.showMenu(currentTarget as HTMLElement, id)}>${icon('dots')}</button>`;
    const newCard = { label: 'Card title', text: '', repeats: true, write: (title: string) => cardManager.addCard(id, title) };
    const add = html`<button class="kanban-add" @click=${() => board.startWriting(`card ${id}`)}>${icon('plus')}Add card</button>`;
    // The footer shows the field for a new card while one is being written and the button
    // otherwise; its key begins with "card", which keeps it apart from the title field of the same
    // list. Cards are keyed by id, so an element stays with its card when the order changes.
    return html`<section class="kanban-list" data-id=${id} aria-label=${title || 'Untitled'} ?data-selected=${id === this.selectedColumnId}
      style="--accent: ${colorOr(color, defaultAccent)}; --head: ${headColor}">
      <header @click=${() => wasDragged() || this.selectColumn(id)}>
        <i></i>${board.title(`list ${id}`, name, title || 'Untitled')}<span class="kanban-count">${cards.length}</span>
        ${board.readonly ? nothing : more}
      </header>
      <div class="kanban-cards qz-scroll" data-id=${id} ${dragging({ page: board, group: 'cards', draggable: '.kanban-card', drop: cardManager.moveCard })}>
        ${repeat(
          cards,
          (card) => card.id,
          (card) => cardManager.renderCard(card),
        )}
      </div>
      ${board.readonly ? nothing : html`<footer>${board.field(`card ${id}`, newCard) ?? add}</footer>`}
    </section>`;
  }

  private showMenu(anchor: HTMLElement, id: string): void {
    const ids = this.board.document.columns.map((column) => column.id);
    const at = ids.indexOf(id);
    // The ids from the given index on are those that shall follow the list. In a, b, c, moving a
    // to the right uses slice(2), which is c, and gives b, a, c; moving b to the right uses
    // slice(3), which is empty, and puts it at the end. At the first list, at - 1 would be -1 and
    // slice from the end, so that entry is disabled.
    const moveBefore = (index: number) => () => this.moveColumn({ id, before: ids.slice(index) });
    openMenu(anchor, [
      { label: 'Rename', run: () => this.board.startWriting(`list ${id}`) },
      { label: 'Move left', disabled: at === 0, run: moveBefore(at - 1) },
      { label: 'Move right', disabled: at === ids.length - 1, run: moveBefore(at + 2) },
      'line',
      { label: 'Delete list', danger: true, run: () => this.deleteColumn(id) },
    ]);
  }

  private find(id: string): Column | undefined {
    return this.board.document.columns.find((column) => column.id === id);
  }

  /** Also a board whose size the user has set becomes as wide as its lists. */
  private changeWidth(change: (columns: Column[]) => unknown): void {
    // The change comes first, because the width is worked out from the number of lists after it.
    this.board.change(({ columns }) => change(columns));
    this.board.post('sizechange', { width: boardWidth(this.board.document.columns.length), render: true });
  }
}
