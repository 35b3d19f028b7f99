import type { FrameNames, Member, NoFields } from './frame.ts';
import { readLists } from './lists.ts';
import type { CoverType, PlannedItem } from './planning.ts';

export { cardOrder, findCard } from './lists.ts';

export const kanbanNames: FrameNames = { suffix: 'kanban', id: 'qz_kanban', initCommand: 'initkanban' };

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

export type KanbanTheme = 'light' | 'dark';

export const defaultAccent = '#e91e63';

/** What shows until the user chooses other colours. */
export const themeColors: Readonly<Record<KanbanTheme, Required<Omit<BoardSettings, 'boardTitle'>>>> = {
  light: { bgColor: '#ffffff', fontColor: '#172b4d', listColor: '#f4f5f7', listFontColor: '#172b4d' },
  dark: { bgColor: '#1f2221', fontColor: '#e6ebe9', listColor: '#2b2f2e', listFontColor: '#e6ebe9' },
};

export interface CardPlace {
  cardId: string;
  columnId: string;
}

type Color = { color: string };

export interface KanbanProtocol {
  init: { kanbanTheme: KanbanTheme };
  down: {
    settheme: { kanbanTheme: KanbanTheme };
    setcomponentbgcolor: Color;
    setcomponentfontcolor: Color;
    setlistcolor: Color;
    setlistfontcolor: Color;
    setcolumncolor: Color & { columnId: string };
    setcolumnfontcolor: Color & { columnId: string };
    setcardcover: CardPlace & { coverType: CoverType; coverFileID: string };
    removecardcover: CardPlace;
    /** Only the fields that the user has changed. */
    updatecard: CardPlace & { card: Partial<Card> };
    deletecard: CardPlace;
    adjacentcard: CardPlace & { dir: number };
  };
  up: {
    opencardmodal: CardPlace & {
      columnName: string;
      card: Card;
      hasPrev: boolean;
      hasNext: boolean;
      collaborators: readonly Member[];
      fullname: string;
      readonly: boolean;
    };
    columnselected: { columnId: string; columnColor: string; columnFontColor: string };
    columndeselected: NoFields;
  };
}

export const readBoard = readLists<Board>;

export const boardWidth = (lists: number): number => Math.max(350, lists * 280 + Math.max(0, lists - 1) * 12 + 60);
