/*
 * Draws the page of a Kanban board and carries out the commands sent to it. A command either
 * writes a setting of the whole board or goes by id to the manager of columns or of cards; drawing
 * then reads the columns and settings from the document. Colours are set as properties of the body
 * on each drawing. The height is measured on the drawn elements, so it describes the last drawing
 * and not changes made since.
 */
import { html, nothing } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import type { CommonDown, Handlers } from '../../../../contract/powerups/frame.ts';
import { type Board, boardWidth, type KanbanProtocol, kanbanNames, readBoard, themeColors } from '../../../../contract/powerups/kanban.ts';
import { icon } from '../../../internal/common/icons.ts';
import { colorOr } from '../../../internal/common/powerups/item-parts.ts';
import { dragging } from '../../powerup/dragging.ts';
import { PlanningPage } from '../../powerup/PlanningPage.ts';
import { KanbanCard } from './KanbanCard.ts';
import { KanbanColumn } from './KanbanColumn.ts';

/** The page of a Kanban board: a title and a search over its lists. */
export class KanbanBoard extends PlanningPage<KanbanProtocol, Board> {
  readonly columnManager = new KanbanColumn(this);
  readonly cardManager = new KanbanCard(this);
  protected override readonly loadFailure = 'Error loading kanban data:';

  constructor() {
    super(kanbanNames);
  }

  protected readonly commands: Handlers<KanbanProtocol['down']> & Partial<Handlers<CommonDown>> = {
    // The theme goes onto the host and not into the settings, unlike the board's colours in the
    // commands that follow.
    settheme: ({ kanbanTheme }) => Object.assign(this.host, { kanbanTheme }),
    setcomponentbgcolor: ({ color }) => this.set({ bgColor: color }),
    setcomponentfontcolor: ({ color }) => this.set({ fontColor: color }),
    setlistcolor: ({ color }) => this.set({ listColor: color }),
    setlistfontcolor: ({ color }) => this.set({ listFontColor: color }),
    // Without a column named in the command, the colours above apply to the board; these two
    // change a single column by its id.
    setcolumncolor: ({ columnId, color }) => this.columnManager.updateColumn(columnId, { color }),
    setcolumnfontcolor: ({ columnId, color }) => this.columnManager.updateColumn(columnId, { fontColor: color }),
    setcardcover: ({ cardId, coverType, coverFileID }) => this.cardManager.updateCard(cardId, { coverType, coverFileID }),
    // Both fields are named with undefined, since an empty set of fields would not say what to
    // remove.
    removecardcover: ({ cardId }) => this.cardManager.updateCard(cardId, { coverType: undefined, coverFileID: undefined }),
    updatecard: ({ cardId, card }) => this.cardManager.updateCard(cardId, card),
    deletecard: ({ cardId }) => this.cardManager.deleteCard(cardId),
    adjacentcard: ({ cardId, dir }) => this.cardManager.openAdjacentCard(cardId, dir),
    // The search is emptied too, so that cards it has hidden show again.
    clearedit: () => {
      this.query = '';
      this.columnManager.deselectColumn();
    },
  };

  protected read(value: unknown): Board {
    return readBoard(value);
  }

  override escape(): boolean {
    // Asked before the selection is cleared, or it would come out false each time. The base class
    // is called in any case, because it stands first in the return.
    const wasSelected = this.columnManager.selectedColumnId !== '';
    this.columnManager.deselectColumn();
    return super.escape() || wasSelected;
  }

  protected draw(): unknown {
    const { columns, settings } = this.document;
    const { columnManager } = this;
    // Done on each drawing, so a new theme or colour needs no step of its own.
    this.paint();
    const name = { label: 'Board title', text: settings.boardTitle ?? '', write: (boardTitle: string) => this.set({ boardTitle }) };
    const add = html`<button class="qz-tool" aria-label="Add list" title="Add list" @click=${() => columnManager.addColumn()}>${icon('plus')}</button>`;
    const lists = dragging({ page: this, group: 'lists', draggable: '.kanban-list', handle: 'header', drop: columnManager.moveColumn });
    // Outside a list or button closest() gives null, and only then is the column deselected.
    const deselect = ({ target }: Event) => (target as Element).closest('.kanban-list, button') ?? columnManager.deselectColumn();
    return html`<main class="kanban ${this.host.autoSize && !this.focusMode ? 'is-fitted' : ''}" @click=${deselect}>
      <header class="powerup-head">${this.title('board', name, settings.boardTitle || 'Kanban board')}${this.search('Search cards')}</header>
      <div class="kanban-scroll qz-scroll">
        <div class="kanban-lists" ${lists}>
          ${repeat(
            columns,
            ({ id }) => id,
            (column) => columnManager.renderColumn(column),
          )}
        </div>
        ${this.readonly ? nothing : add}
      </div>
    </main>`;
  }

  protected override measure(): { width: number; height: number } {
    // The width follows from the number of columns alone; the height depends on how the cards have
    // been laid out.
    return { width: boardWidth(this.document.columns.length), height: this.calculateHeight() };
  }

  private calculateHeight(): number {
    // Reading offsetHeight makes the browser lay out the page first if something has changed.
    const heights = (selector: string) => Array.from(document.querySelectorAll<HTMLElement>(selector), (each) => each.offsetHeight);
    // The tallest list counts, not their sum: a header of 60 and lists of 300 and 420 give 520.
    // The zeros are needed because Math.max of nothing is -Infinity; without lists the result here
    // is 100, raised to 200.
    return Math.max(200, Math.max(0, ...heights('.kanban > header')) + Math.max(0, ...heights('.kanban .kanban-list')) + 40);
  }

  /** On the body, where a dragged card has them too. */
  private paint(): void {
    // Anything but 'dark' counts as light, also when no theme has been set.
    const theme = this.host.kanbanTheme === 'dark' ? 'dark' : 'light';
    this.setTheme(theme);
    // Each name is both a key of the settings and the name of a style property. A colour the
    // settings lack comes from the theme, and as each one is written again, none is left over from
    // the theme before.
    for (const [name, color] of Object.entries(themeColors[theme]))
      document.body.style.setProperty(`--${name}`, colorOr(Reflect.get(this.document.settings, name), color));
  }
}
