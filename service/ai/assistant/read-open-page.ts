import { isRecord } from '#contract/plain-data.ts';
import { Refusal } from '../../Refusal.ts';
import type { OpenPage, PageSize, PageThing } from './page-in-words.ts';
import type { Window } from './Window.ts';

/** All that stands on the open page of a window now, or on another one of this name. Each thing gets its number in this order. */
export async function readOpenPage(window: Pick<Window, 'ask'>, numberOf: (cid: string) => number, pageName?: string): Promise<OpenPage> {
  const wanted = { isWhole: true, limit: 5000, ...(pageName !== undefined && { pageName }) };
  const { ok, components, page, pages, size, people } = await window.ask('boardsearch', wanted);
  if (!ok || !Array.isArray(components)) throw new Refusal('Your window did not tell what is on this page. Ask again.');
  const things = components as PageThing[];
  for (const { cid } of things) numberOf(cid);
  return {
    things,
    ...(Array.isArray(people) && { people }),
    ...(typeof page === 'string' && Array.isArray(pages) && { name: page, pages }),
    ...(isRecord(size) && { size: size as unknown as PageSize }),
  };
}
