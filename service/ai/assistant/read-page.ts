import { Refusal } from '../../Refusal.ts';
import type { BoardThing, OpenPage } from './board-in-words.ts';
import type { Window } from './Window.ts';

/** All that stands on the page of a window now. Each gets its number in this order. */
export async function readPage(window: Pick<Window, 'ask'>, numberOf: (cid: string) => number): Promise<OpenPage> {
  const { ok, components, page, pages, people } = await window.ask('boardsearch', { isWhole: true, limit: 5000 });
  if (!ok || !Array.isArray(components)) throw new Refusal('Your window did not tell what is on this page. Ask again.');
  const things = components as BoardThing[];
  for (const { cid } of things) numberOf(cid);
  return {
    things,
    ...(Array.isArray(people) && { people }),
    ...(typeof page === 'string' && Array.isArray(pages) && { name: page, pages }),
  };
}
