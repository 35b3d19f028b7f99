import { html, nothing } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import type { CommonDown, Handlers } from '../../../../contract/powerups/frame.ts';
import {
  type Board,
  type BoardSettings,
  boardWidth,
  type KanbanProtocol,
  kanbanNames,
  readBoard,
  themeColors,
} from '../../../../contract/powerups/kanban.ts';
import { icon } from '../../../internal/common/icons.ts';
import { colorOr } from '../../../internal/common/powerups/item-parts.ts';
import { keyName } from '../../../internal/common/utils/key-name.ts';
import { searchField } from '../../../internal/common/widgets/text-fields.ts';
import { dragging } from '../../powerup/dragging.ts';
import { PowerUpPage } from '../../powerup/PowerUpPage.ts';
import { type Writing, writeInPlace } from '../../powerup/write-in-place.ts';
import { KanbanCard } from './KanbanCard.ts';
import { KanbanColumn } from './KanbanColumn.ts';

/** The page of a Kanban board: a title and a search over its lists. */
export class KanbanBoard extends PowerUpPage<KanbanProtocol, Board> {
  readonly columnManager = new KanbanColumn(this);
  readonly cardManager = new KanbanCard(this);
  /** What is searched for. */
  query = '';
  /** The text that the user writes now, by a name that its place knows. */
  private writing = '';

  constructor() {
    super(kanbanNames);
  }

  protected readonly commands: Handlers<KanbanProtocol['down']> & Partial<Handlers<CommonDown>> = {
    settheme: ({ kanbanTheme }) => Object.assign(this.host, { kanbanTheme }),
    setcomponentbgcolor: ({ color }) => this.set({ bgColor: color }),
    setcomponentfontcolor: ({ color }) => this.set({ fontColor: color }),
    setlistcolor: ({ color }) => this.set({ listColor: color }),
    setlistfontcolor: ({ color }) => this.set({ listFontColor: color }),
    setcolumncolor: ({ columnId, color }) => this.columnManager.updateColumn(columnId, { color }),
    setcolumnfontcolor: ({ columnId, color }) => this.columnManager.updateColumn(columnId, { fontColor: color }),
    setcardcover: ({ cardId, coverType, coverFileID }) => this.cardManager.updateCard(cardId, { coverType, coverFileID }),
    removecardcover: ({ cardId }) => this.cardManager.updateCard(cardId, { coverType: undefined, coverFileID: undefined }),
    updatecard: ({ cardId, card }) => this.cardManager.updateCard(cardId, card),
    deletecard: ({ cardId }) => this.cardManager.deleteCard(cardId),
    adjacentcard: ({ cardId, dir }) => this.cardManager.openAdjacentCard(cardId, dir),
    clearedit: () => {
      this.query = '';
      this.columnManager.deselectColumn();
    },
  };

  override connect(signal: AbortSignal = new AbortController().signal): void {
    super.connect(signal);
    const find = (event: KeyboardEvent) => {
      if (keyName(event) !== 'Ctrl+f') return;
      event.preventDefault();
      this.showSearch();
    };
    addEventListener('keydown', find, { signal });
  }

  protected read(value: unknown): Board {
    return readBoard(value);
  }

  override escape(): boolean {
    const wasBusy = Boolean(this.query || this.columnManager.selectedColumnId || document.activeElement?.matches('[type=search]'));
    this.filterCards('');
    this.columnManager.deselectColumn();
    document.querySelector<HTMLElement>('[type=search]')?.blur();
    return wasBusy;
  }

  showSearch(): void {
    document.querySelector<HTMLElement>('[type=search]')?.focus();
  }

  filterCards(query: string): void {
    this.query = query;
    this.redraw();
  }

  startWriting(name: string): void {
    this.writing = name;
    this.redraw();
  }

  /** The field, while the text of this name is written. */
  field(name: string, writing: Omit<Writing, 'end'>): unknown {
    if (this.writing !== name || this.readonly) return undefined;
    return writeInPlace({ ...writing, end: () => this.writing === name && this.startWriting('') });
  }

  /** A text that a press turns into a field. */
  title(name: string, writing: Omit<Writing, 'end'>, shown: string): unknown {
    const start = (event: Event) => {
      if (this.readonly || (event instanceof KeyboardEvent && event.key !== 'Enter')) return;
      event.preventDefault();
      this.startWriting(name);
    };
    const text = html`<h2 class="kanban-title qz-clip" tabindex=${this.readonly ? nothing : 0} @click=${start} @keydown=${start}>${shown}</h2>`;
    return this.field(name, writing) ?? text;
  }

  protected draw(): unknown {
    const { columns, settings } = this.document;
    const { columnManager } = this;
    this.paint();
    const name = { label: 'Board title', text: settings.boardTitle ?? '', write: (boardTitle: string) => this.set({ boardTitle }) };
    const search = searchField('Search cards', { value: this.query, write: (query) => this.filterCards(query) });
    const add = html`<button class="qz-tool" aria-label="Add list" title="Add list" @click=${() => columnManager.addColumn()}>${icon('plus')}</button>`;
    const lists = dragging({ page: this, group: 'lists', draggable: '.kanban-list', handle: 'header', drop: columnManager.moveColumn });
    const deselect = ({ target }: Event) => (target as Element).closest('.kanban-list, button') ?? columnManager.deselectColumn();
    return html`<main class="kanban ${this.host.autoSize && !this.focusMode ? 'is-fitted' : ''}" @click=${deselect}>
      <header>${this.title('board', name, settings.boardTitle || 'Kanban board')}${this.host.renderMode ? nothing : search}</header>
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
    return { width: boardWidth(this.document.columns.length), height: this.calculateHeight() };
  }

  private calculateHeight(): number {
    const heights = (selector: string) => Array.from(document.querySelectorAll<HTMLElement>(selector), (each) => each.offsetHeight);
    return Math.max(200, Math.max(0, ...heights('.kanban > header')) + Math.max(0, ...heights('.kanban .kanban-list')) + 40);
  }

  private set(settings: BoardSettings): void {
    this.change((board) => Object.assign(board.settings, settings));
  }

  /** On the body, where a dragged card has them too. */
  private paint(): void {
    const theme = this.host.kanbanTheme === 'dark' ? 'dark' : 'light';
    if (document.documentElement.dataset.theme !== theme) document.documentElement.dataset.theme = theme;
    for (const [name, color] of Object.entries(themeColors[theme]))
      document.body.style.setProperty(`--${name}`, colorOr(Reflect.get(this.document.settings, name), color));
  }
}
