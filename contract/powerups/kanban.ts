import type { Changes } from './document.ts';
import { type Drop, findCard, moveCard, moveWithin, readLists, takeCardOut, takeOut } from './lists.ts';
import type { Covered, PlannedItem } from './planning.ts';

export { cardOrder, findCard } from './lists.ts';

export interface Card extends PlannedItem {
  createdAt?: string;
}

export interface Column {
  id: string;
  title?: string;
  /** The accent. */
  color?: string;
  fontColor?: string;
  cards: Card[];
}

export interface BoardSettings {
  boardTitle?: string;
  bgColor?: string;
  fontColor?: string;
  listColor?: string;
  listFontColor?: string;
}

export interface Board {
  columns: Column[];
  settings: BoardSettings;
}

export const readBoard = readLists<Board>;

export type KanbanTheme = 'light' | 'dark';

export const defaultAccent = '#e91e63';

/** The text colour of a list's header, until the user gives the list one of its own. */
export const firstFontColor = '#5e6c84';

/** What shows until the user chooses other colours. */
export const themeColors: Readonly<Record<KanbanTheme, Required<Omit<BoardSettings, 'boardTitle'>>>> = {
  light: { bgColor: '#ffffff', fontColor: '#172b4d', listColor: '#f4f5f7', listFontColor: '#172b4d' },
  dark: { bgColor: '#1f2221', fontColor: '#e6ebe9', listColor: '#2b2f2e', listFontColor: '#e6ebe9' },
};

const accents = [
  ...['#e91e63', '#9c27b0', '#673ab7', '#3f51b5', '#2196f3', '#03a9f4', '#00bcd4', '#009688', '#4caf50', '#8bc34a'],
  ...['#cddc39', '#ffeb3b', '#ffc107', '#ff9800', '#ff5722', '#795548', '#607d8b', '#f44336', '#e040fb', '#7c4dff'],
];

export const boardWidth = (lists: number): number => Math.max(350, lists * 280 + Math.max(0, lists - 1) * 12 + 60);

type Color = { color: string };
type OfColumn = { columnId: string };
type OfCard = { cardId: string };

/** What can be done to a board. A list or card that is gone by then is left alone. */
export const changes = {
  setboardtitle: (board: Board, { boardTitle }: { boardTitle: string }): void => set(board, { boardTitle }),
  setcomponentbgcolor: (board: Board, { color }: Color): void => set(board, { bgColor: color }),
  setcomponentfontcolor: (board: Board, { color }: Color): void => set(board, { fontColor: color }),
  setlistcolor: (board: Board, { color }: Color): void => set(board, { listColor: color }),
  setlistfontcolor: (board: Board, { color }: Color): void => set(board, { listFontColor: color }),

  /** Answers the id of the new list. */
  addcolumn({ columns }: Board, { title = 'New List' }: { title?: string } = {}): string {
    const id = crypto.randomUUID();
    const color = accents[Math.floor(Math.random() * accents.length)];
    columns.push({ id, title, color, fontColor: firstFontColor, cards: [] });
    return id;
  },
  setcolumntitle: (board: Board, { columnId, title }: OfColumn & { title: string }): void => setColumn(board, columnId, { title }),
  setcolumncolor: (board: Board, { columnId, color }: OfColumn & Color): void => setColumn(board, columnId, { color }),
  setcolumnfontcolor: (board: Board, { columnId, color }: OfColumn & Color): void => setColumn(board, columnId, { fontColor: color }),
  movecolumn: ({ columns }: Board, drop: Omit<Drop, 'listId'>): void => moveWithin(columns, drop),
  /** With all its cards. */
  deletecolumn({ columns }: Board, { columnId }: OfColumn): void {
    takeOut(columns, columnId);
  },

  /** Answers the id of the new card. */
  addcard({ columns }: Board, { columnId, title }: OfColumn & { title: string }): string {
    const empty = { description: '', dueDate: null, labels: [], assignees: [], comments: [] };
    const card = { id: crypto.randomUUID(), title, ...empty, createdAt: new Date().toISOString() };
    columns.find(({ id }) => id === columnId)?.cards.push(card);
    return card.id;
  },
  /** With only the fields that are to change. */
  updatecard: (board: Board, { cardId, card }: OfCard & { card: Partial<Card> }): void => setCard(board, cardId, card),
  setcardcover: (board: Board, { cardId, coverType, coverFileID }: OfCard & Covered): void =>
    setCard(board, cardId, { coverType, coverFileID }),
  removecardcover: (board: Board, { cardId }: OfCard): void => setCard(board, cardId, { coverType: undefined, coverFileID: undefined }),
  movecard: (board: Board, drop: Drop): void => moveCard(board, drop),
  deletecard(board: Board, { cardId }: OfCard): void {
    takeCardOut(board, cardId);
  },
} satisfies Changes<Board>;

function set({ settings }: Board, fields: BoardSettings): void {
  Object.assign(settings, fields);
}

function setColumn({ columns }: Board, columnId: string, fields: Partial<Column>): void {
  Object.assign(columns.find(({ id }) => id === columnId) ?? {}, fields);
}

function setCard(board: Board, cardId: string, fields: Partial<Card>): void {
  Object.assign(findCard(board, cardId)?.card ?? {}, fields, { id: cardId });
}
