import { isRecord } from '../plain-data.ts';
import { giveIds, recordsOf, tidyItem, tidyTexts } from './planning.ts';

interface List {
  id: string;
  cards: { id: string }[];
}

/** Lists of cards; a Gantt chart keeps its groups of tasks under the same names. */
export interface Lists<Column extends List = List> {
  columns: Column[];
}

export interface Placed<Column extends List> {
  card: Column['cards'][number];
  column: Column;
}

/** Throws when the value holds no such lists. What this version does not know stays in it. */
export function readLists<Document extends Lists>(value: unknown): Document {
  if (!isRecord(value)) throw new TypeError('These are no lists');
  const columns = recordsOf(value.columns);
  const cards = columns.flatMap((column) => {
    tidyTexts(column, 'title');
    column.cards ??= [];
    return recordsOf(column.cards);
  });
  giveIds(columns, 'list');
  giveIds(cards, 'card');
  for (const card of cards) tidyItem(card);
  return { ...value, columns, settings: isRecord(value.settings) ? value.settings : {} } as unknown as Document;
}

/** Every card with its list, in the order in which they show. */
export const cardOrder = <Column extends List>({ columns }: Lists<Column>): Placed<Column>[] =>
  columns.flatMap((column) => column.cards.map((card) => ({ card, column })));

/** Wherever it is by now: a co-editor may have moved it. */
export const findCard = <Column extends List>(lists: Lists<Column>, cardId: string): Placed<Column> | undefined =>
  cardOrder(lists).find(({ card }) => card.id === cardId);
