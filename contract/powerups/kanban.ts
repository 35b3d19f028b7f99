/*
 * Describes a board of lists with cards and the changes that can be made to it. `readKanban` turns
 * a parsed value into a board, and the functions in `kanbanChanges` then alter that board in
 * place. They name lists and cards by id and look them up at the moment of the change. Plain field
 * writes end in `set`, `setColumn` or `setCard`, while moving and deleting go through the helpers
 * of lists.ts.
 */
import type { DocumentChanges } from './document.ts';
import { findCard, type ListDrop, moveCard, moveWithin, readLists, takeCardOut, takeOut } from './lists.ts';
import type { Covered, PlannedItem } from './planning.ts';

export { cardOrder, findCard } from './lists.ts';

export interface KanbanCard extends PlannedItem {
  createdAt?: string;
}

export interface KanbanColumn {
  id: string;
  title?: string;
  /** The accent. */
  color?: string;
  fontColor?: string;
  cards: KanbanCard[];
}

export interface KanbanSettings {
  boardTitle?: string;
  bgColor?: string;
  fontColor?: string;
  listColor?: string;
  listFontColor?: string;
}

export interface KanbanBoard {
  columns: KanbanColumn[];
  settings: KanbanSettings;
}

/**
 * Throws a TypeError when the value is no record. Missing settings become an empty object, which
 * `set` needs as its target.
 */
export const readKanban = readLists<KanbanBoard>;

export type KanbanTheme = 'light' | 'dark';

export const defaultKanbanAccent = '#e91e63';

/** The text colour of a list's header, until the user gives the list one of its own. */
export const firstFontColor = '#5e6c84';

/** What shows until the user chooses other colours. */
export const themeColors: Readonly<Record<KanbanTheme, Required<Omit<KanbanSettings, 'boardTitle'>>>> = {
  light: { bgColor: '#ffffff', fontColor: '#172b4d', listColor: '#f4f5f7', listFontColor: '#172b4d' },
  dark: { bgColor: '#1f2221', fontColor: '#e6ebe9', listColor: '#2b2f2e', listFontColor: '#e6ebe9' },
};

const accents = [
  ...['#e91e63', '#9c27b0', '#673ab7', '#3f51b5', '#2196f3', '#03a9f4', '#00bcd4', '#009688', '#4caf50', '#8bc34a'],
  ...['#cddc39', '#ffeb3b', '#ffc107', '#ff9800', '#ff5722', '#795548', '#607d8b', '#f44336', '#e040fb', '#7c4dff'],
];

/**
 * Three lists need 840 for themselves, 24 for the two gaps and 60 around them, so 924. One list
 * would come to 340 and gets the minimum of 350. The inner maximum keeps a board without lists
 * from counting a negative gap.
 */
export const kanbanWidth = (lists: number): number => Math.max(350, lists * 280 + Math.max(0, lists - 1) * 12 + 60);

type Color = { color: string };
type OfColumn = { columnId: string };
type OfCard = { cardId: string };

/** What can be done to a board. A list or card that is gone by then is left alone. */
export const kanbanChanges = {
  setboardtitle: (board: KanbanBoard, { boardTitle }: { boardTitle: string }): void => set(board, { boardTitle }),
  setcomponentbgcolor: (board: KanbanBoard, { color }: Color): void => set(board, { bgColor: color }),
  setcomponentfontcolor: (board: KanbanBoard, { color }: Color): void => set(board, { fontColor: color }),
  setlistcolor: (board: KanbanBoard, { color }: Color): void => set(board, { listColor: color }),
  setlistfontcolor: (board: KanbanBoard, { color }: Color): void => set(board, { listFontColor: color }),

  /** Answers the id of the new list. */
  addcolumn({ columns }: KanbanBoard, { title = 'New List' }: { title?: string } = {}): string {
    const id = crypto.randomUUID();
    // `Math.random()` stays below 1, so the index runs from 0 to 19 and fits the twenty accents.
    const color = accents[Math.floor(Math.random() * accents.length)];
    columns.push({ id, title, color, fontColor: firstFontColor, cards: [] });
    return id;
  },
  setcolumntitle: (board: KanbanBoard, { columnId, title }: OfColumn & { title: string }): void => setColumn(board, columnId, { title }),
  setcolumncolor: (board: KanbanBoard, { columnId, color }: OfColumn & Color): void => setColumn(board, columnId, { color }),
  setcolumnfontcolor: (board: KanbanBoard, { columnId, color }: OfColumn & Color): void => setColumn(board, columnId, { fontColor: color }),
  // The list is taken out before its new place is looked up. With a, b, c, moving a with `before`
  // ['c'] gives b, a, c; if c is gone too, a goes to the end.
  movecolumn: ({ columns }: KanbanBoard, drop: Omit<ListDrop, 'listId'>): void => moveWithin(columns, drop),
  /** Deletes a column with all its cards. */
  deletecolumn({ columns }: KanbanBoard, { columnId }: OfColumn): void {
    takeOut(columns, columnId);
  },

  /** Answers the id of the new card, which may have what another one has. */
  addcard({ columns }: KanbanBoard, { columnId, title, card: fields }: OfColumn & { title: string; card?: Partial<KanbanCard> }): string {
    const empty = { description: '', dueDate: null, labels: [], assignees: [], comments: [] };
    // The order of the spreads matters: given fields replace the empty ones, but id, title and
    // creation time come last, so a copied card cannot bring its old ones along.
    const card = { ...empty, ...fields, id: crypto.randomUUID(), title, createdAt: new Date().toISOString() };
    columns.find(({ id }) => id === columnId)?.cards.push(card);
    return card.id;
  },
  /** Changes only the given fields. */
  updatecard: (board: KanbanBoard, { cardId, card }: OfCard & { card: Partial<KanbanCard> }): void => setCard(board, cardId, card),
  setcardcover: (board: KanbanBoard, { cardId, coverType, coverFileID }: OfCard & Covered): void =>
    setCard(board, cardId, { coverType, coverFileID }),
  removecardcover: (board: KanbanBoard, { cardId }: OfCard): void =>
    setCard(board, cardId, { coverType: undefined, coverFileID: undefined }),
  // `moveCard` looks for the target list before it takes the card out, so a card stays where it
  // was when that list is gone.
  movecard: (board: KanbanBoard, drop: ListDrop): void => moveCard(board, drop),
  deletecard(board: KanbanBoard, { cardId }: OfCard): void {
    takeCardOut(board, cardId);
  },
} satisfies DocumentChanges<KanbanBoard>;

function set({ settings }: KanbanBoard, fields: KanbanSettings): void {
  Object.assign(settings, fields);
}

function setColumn({ columns }: KanbanBoard, columnId: string, fields: Partial<KanbanColumn>): void {
  // Without such a column the fields land on a throwaway object and the board stays as it was.
  Object.assign(columns.find(({ id }) => id === columnId) ?? {}, fields);
}

function setCard(board: KanbanBoard, cardId: string, fields: Partial<KanbanCard>): void {
  // The id is written last, so that fields taken from another card cannot change which card this
  // is.
  Object.assign(findCard(board, cardId)?.card ?? {}, fields, { id: cardId });
}
