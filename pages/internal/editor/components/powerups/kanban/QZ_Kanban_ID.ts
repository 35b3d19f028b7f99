/*
 * Defines the kanban board of the editor, its settings panel and its quick toolbar. The board is
 * stored as encoded text in `kanbanData` and drawn by a page in a frame. That page calls the
 * handlers in `commands`, and the editor's side sends its own changes there with `post` instead of
 * writing into the document. `selectedColumnId` joins the two directions: the page sets it, and
 * the panels then offer the colours of that list in place of the board's.
 */
import { encodeDocument, type Handlers } from '../../../../../../contract/powerups/frame.ts';
import {
  type Board,
  boardWidth,
  type Card,
  type CardPlace,
  type Column,
  cardOrder,
  defaultAccent,
  findCard,
  type KanbanProtocol,
  type KanbanTheme,
  kanbanNames,
  readBoard,
  themeColors,
} from '../../../../../../contract/powerups/kanban.ts';
import type { CoverType } from '../../../../../../contract/powerups/planning.ts';
import { colorOr } from '../../../../common/powerups/item-parts.ts';
import { alert } from '../../../../common/widgets/questions.ts';
import { movable } from '../../../model/sharing/moving-items.ts';
import { choice, toggleButton, withProperties } from '../../base/kind.ts';
import { powerUpFont } from '../base/PowerUp.ts';
import { colorRows, colorTools, downloadText, PowerUpPanel, PowerUpToolbar, pageColor } from '../base/PowerUpToolbar.ts';
import type { ItemDialog, ItemSource } from '../planning/ItemDialog.ts';
import { itemLists, Planning } from '../planning/Planning.ts';
import { type ExportFormat, exportFormats } from './exports.ts';

const firstLists = Object.entries({ 'To Do': '#607d8b', 'In Progress': '#2196f3', Done: '#4caf50' });
/**
 * The ids are counted from 1, `list-1` to `list-3`, and are the same on each new board. They tell
 * lists apart within one board only.
 */
const firstBoard: Board = {
  columns: firstLists.map(([title, color], index) => ({ id: `list-${index + 1}`, title, color, fontColor: '#5e6c84', cards: [] })),
  settings: {},
};

/**
 * The values of a new board. Its width is worked out from the number of first lists, so a list
 * added to them widens it as well.
 */
const kanban = {
  kanbanData: encodeDocument(firstBoard),
  kanbanTheme: 'light' as KanbanTheme,
  autoSize: true,
  esize: { width: boardWidth(firstLists.length), height: 200 },
};

/** Lists of cards. */
export class QZ_Kanban_ID extends withProperties(Planning<KanbanProtocol, Board, Card>, kanban, powerUpFont()) {
  override readonly kindTitle = 'Kanban board';
  readonly kindIcon = 'layout-kanban';
  readonly frameNames = kanbanNames;
  readonly mergedTexts = ['kanbanData'] as const;
  override readonly mergedSets = [movable('cards'), ...itemLists];
  readonly generating = { noun: 'Kanban Board', subject: 'kanban', aitype: 'genkanban', mainList: 'columns' };
  /**
   * Empty while no list is selected, in which case the panels turn to the whole board.
   */
  selectedColumnId = '';
  private cardDialog: ItemDialog<Card> | undefined;

  protected readonly commands: Handlers<KanbanProtocol['up']> = {
    // The dialog's code is loaded when a card is first opened; the import at the top brings in
    // only its type. One dialog is then kept and used for each further card.
    opencardmodal: async ({ cardId }) => {
      const { ItemDialog } = await import('../planning/ItemDialog.ts');
      this.cardDialog ??= new ItemDialog(this.cards);
      await this.cardDialog.show(cardId);
    },
    columnselected: ({ columnId }) => this.showColumnSettings(columnId),
    columndeselected: () => this.showColumnSettings(''),
  };

  protected read(value: unknown): Board {
    return readBoard(value);
  }

  protected initFields() {
    return { kanbanTheme: this.kanbanTheme };
  }

  /**
   * The theme is a property of the power-up and not part of the board's document, so the page has
   * to be told of it by a command of its own.
   */
  protected override ownState() {
    return { settheme: this.initFields() };
  }

  /**
   * Each card goes with the title of its list, which serves as its place.
   */
  protected itemsOf(board: Board) {
    return cardOrder(board).map(({ card, column }) => ({ item: card, place: column.title }));
  }

  /**
   * Looked up by id each time, because the document can change under the selection. Once the list
   * is deleted this is undefined, even if the id is still set.
   */
  get selectedColumn(): Column | undefined {
    return this.document?.columns.find(({ id }) => id === this.selectedColumnId);
  }

  override stopInteract(): void {
    super.stopInteract();
    this.showColumnSettings('');
  }

  /**
   * The place is worked out after the pick, so a card that was moved meanwhile is sent with its
   * present list. If nothing is picked, no cover is set. The dialog comes back only if it was made
   * before and the card still exists.
   */
  async openCoverMediaLibrary(coverType: CoverType, cardId: string): Promise<void> {
    const coverFileID = await this.pickCover(coverType);
    if (coverFileID) this.post('setcardcover', { ...this.placeOf(cardId), coverType, coverFileID });
    if (this.cards.find(cardId)) await this.cardDialog?.show(cardId);
  }

  /**
   * Maps the label of each format to the action that exports it, so a new entry in `exportFormats`
   * appears here by itself.
   */
  get exports(): Record<string, () => void> {
    const formats = Object.keys(exportFormats) as ExportFormat[];
    return Object.fromEntries(formats.map((format) => [exportFormats[format].label, () => this.exportKanban(format)]));
  }

  exportKanban(format: ExportFormat): void {
    const board = this.document;
    // An unreadable board is logged here and then also gets the message below, while a board
    // without lists gets the message alone.
    if (!board) console.warn('Error parsing kanban data for export');
    if (!board?.columns.length) void alert('No data to export');
    else if (Object.hasOwn(exportFormats, format))
      downloadText(exportFormats[format].write(board), `kanban_export${exportFormats[format].ending}`);
  }

  private showColumnSettings(columnId: string): void {
    this.selectedColumnId = columnId;
    this.updatePanels();
  }

  /**
   * A card that is not found, or a document that cannot be read, gives an empty `columnId`.
   */
  private placeOf(cardId: string): CardPlace {
    return { cardId, columnId: (this.document && findCard(this.document, cardId)?.column.id) ?? '' };
  }

  /**
   * What the card dialog may do with this board. Each change is posted with the card's current
   * list, looked up at that moment. `commands` can name this field although it is set later,
   * because its handlers run only when called.
   */
  private readonly cards: ItemSource<Card> = {
    powerUp: this,
    noun: 'card',
    find: (id) => this.findItem(id),
    update: (id, card) => this.post('updatecard', { ...this.placeOf(id), card }),
    remove: (id) => this.post('deletecard', this.placeOf(id)),
    step: (id, dir) => this.post('adjacentcard', { ...this.placeOf(id), dir }),
    pickCover: (id, type) => this.openCoverMediaLibrary(type, id),
    removeCover: (id) => this.post('removecardcover', this.placeOf(id)),
  };
}

/**
 * Each row holds a label, an icon, the key that the setting and the theme share, and the command
 * that changes it.
 */
const boardColors = [
  ['Board background', 'background', 'bgColor', 'setcomponentbgcolor'],
  ['Board text', 'letter-t', 'fontColor', 'setcomponentfontcolor'],
  ['List background', 'layout-columns', 'listColor', 'setlistcolor'],
  ['List text', 'text-caption', 'listFontColor', 'setlistfontcolor'],
] as const;

/** The colours of the selected list, or else of the board. They lie in the document, so the page applies them. */
function colorsOf(kanban: QZ_Kanban_ID | undefined) {
  const board = kanban?.document;
  if (!kanban || !board) return [];
  // Without a selected list, or with one that has been deleted, the id is undefined and the
  // board's colours follow.
  const { id: columnId, color, fontColor } = kanban.selectedColumn ?? {};
  if (columnId) {
    return [
      ['List colour', 'paint', pageColor(colorOr(color, defaultAccent), (color) => kanban.post('setcolumncolor', { columnId, color }))],
      [
        'List name',
        'letter-t',
        pageColor(colorOr(fontColor, '#172b4d'), (color) => kanban.post('setcolumnfontcolor', { columnId, color })),
      ],
    ] as const;
  }
  // Any theme other than `dark` counts as light.
  const theme = themeColors[kanban.kanbanTheme === 'dark' ? 'dark' : 'light'];
  // A colour that the board does not set is shown as the theme has it: without `bgColor`, a dark
  // board offers the dark theme's background.
  return boardColors.map(
    ([label, icon, name, cmd]) =>
      [label, icon, pageColor(colorOr(board.settings[name], theme[name]), (color) => kanban.post(cmd, { color }))] as const,
  );
}

export class QZ_Kanban_IDSettings extends PowerUpPanel<QZ_Kanban_ID> {
  override controls() {
    return [
      choice('Theme', this.property('kanbanTheme'), { light: 'Light', dark: 'Dark' }, { width: 'wide' }),
      colorRows(colorsOf(this.components[0])),
    ];
  }
}

export class QZ_Kanban_IDQuickSettings extends PowerUpToolbar<QZ_Kanban_ID> {
  private get colors(): unknown[] {
    return colorTools(colorsOf(this.components[0]));
  }

  /**
   * While a list is selected its colours take the place of the usual tools. `colors` needs no case
   * of its own, since `colorsOf` already looks at the selection.
   */
  protected override get takeover(): unknown {
    return this.components[0]?.selectedColumn ? this.colors : super.takeover;
  }

  override controls() {
    // The theme is stored as a word, so the switch translates it to on or off and back.
    const { value, write } = this.property('kanbanTheme');
    return [
      this.colors,
      toggleButton('Dark theme', { value: value === 'dark', write: (isDark) => write(isDark ? 'dark' : 'light') }, 'moon'),
    ];
  }
}
