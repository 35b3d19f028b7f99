import { findCard, type Lists } from '../../../contract/powerups/lists.ts';
import { type Drop, insertAt } from './dragging.ts';

/** Answers what it has taken out of the list; nothing when that is gone already. */
export function takeOut<Item extends { id: string }>(list: Item[], id: string): Item | undefined {
  const index = list.findIndex((item) => item.id === id);
  return index < 0 ? undefined : list.splice(index, 1)[0];
}

export const takeCardOut = (lists: Lists, id: string): { id: string } | undefined => takeOut(findCard(lists, id)?.column.cards ?? [], id);

export function moveWithin(list: { id: string }[], drop: Omit<Drop, 'listId'>): void {
  const item = takeOut(list, drop.id);
  if (item) insertAt(list, item, drop);
}

export function moveCard(lists: Lists, drop: Drop): void {
  const target = lists.columns.find(({ id }) => id === drop.listId);
  const card = target && takeCardOut(lists, drop.id);
  if (card) insertAt(target.cards, card, drop);
}

/** The question before a list goes with all that it holds. */
export const deletionQuestion = (title = '', count: number, noun: string): string =>
  `Delete "${title}"${count > 0 ? ` and its ${count} ${noun}(s)` : ''}?`;
