import { isRecord } from '../plain-data.ts';
import { giveIds, recordsOf, tidyItem, tidyTexts } from './planning.ts';

interface List {
  id: string;
  cards: { id: string }[];
}

/** Lists of cards; a Gantt chart keeps its groups of tasks under the same names. */
export interface CardLists<Column extends List = List> {
  columns: Column[];
}

export interface PlacedCard<Column extends List> {
  card: Column['cards'][number];
  column: Column;
}

/** Throws when the value holds no such lists. What this version does not know stays in it. */
export function readLists<Document extends CardLists>(value: unknown): Document {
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
export const cardOrder = <Column extends List>({ columns }: CardLists<Column>): PlacedCard<Column>[] =>
  columns.flatMap((column) => column.cards.map((card) => ({ card, column })));

/** Wherever it is by now: a co-editor may have moved it. */
export const findCard = <Column extends List>(lists: CardLists<Column>, cardId: string): PlacedCard<Column> | undefined =>
  cardOrder(lists).find(({ card }) => card.id === cardId);

/** The target of a drag, all by ids: positions would be wrong after what others did meanwhile. */
export interface ListDrop {
  readonly id: string;
  readonly listId: string;
  /** The items that follow it there, the nearest first. */
  readonly before: readonly string[];
}

/** Answers what it has taken out of the list; nothing when that is gone already. */
export function takeOut<Item extends { id: string }>(list: Item[], id: string): Item | undefined {
  const index = list.findIndex((item) => item.id === id);
  return index < 0 ? undefined : list.splice(index, 1)[0];
}

export function insertAt<Item extends { id: string }>(list: Item[], item: Item, { before }: Pick<ListDrop, 'before'>): void {
  const following = new Set(before);
  const index = list.findIndex(({ id }) => following.has(id));
  list.splice(index < 0 ? list.length : index, 0, item);
}

export function moveWithin(list: { id: string }[], drop: Omit<ListDrop, 'listId'>): void {
  const item = takeOut(list, drop.id);
  if (item) insertAt(list, item, drop);
}

export const takeCardOut = (lists: CardLists, id: string): { id: string } | undefined =>
  takeOut(findCard(lists, id)?.column.cards ?? [], id);

export function moveCard(lists: CardLists, drop: ListDrop): void {
  const target = lists.columns.find(({ id }) => id === drop.listId);
  const card = target && takeCardOut(lists, drop.id);
  if (card) insertAt(target.cards, card, drop);
}

/** The question before a list goes with all that it holds. */
export const deletionQuestion = (title = '', count: number, noun: string): string =>
  `Delete "${title}"${count > 0 ? ` and its ${count} ${noun}(s)` : ''}?`;
