import { giveWay, takeTurns } from '#common/utils/next-frame.ts';
import type { CopiedItem } from '#contract/rooms/changes.ts';
import type { QZ_Component } from '../QZ_Component.ts';
import { createComponent, loadKinds, removeOffsets } from '../saved/load-page.ts';
import { parseMarkup } from '../saved/markup.ts';

let last: { readonly text: string; readonly items: readonly CopiedItem[] } | undefined;

/** The components and groups that a change brings. Several ask for them while it is shown: a text of megabytes is read once. */
export function itemsIn(text: string): readonly CopiedItem[] {
  if (last?.text === text) return last.items;
  const read = { text, items: JSON.parse(text) as CopiedItem[] };
  last = read;
  setTimeout(() => {
    if (last === read) last = undefined;
  });
  return read.items;
}

/** The components among them, as they are stored. */
export const storedIn = (items: readonly CopiedItem[]): string[] =>
  items.flatMap((item) => ('GROUP' in item ? [] : item.componentQueue.map(({ componentXML }) => componentXML)));

/** So much takes a task of its own to be read. */
const longText = 300_000;

/** Of so many components each portion is made in a task of its own. */
const portion = 100;

/** Those that are made already, by their stored form. */
const made = new Map<string, QZ_Component>();

/** Makes thousands of components that somebody has brought while the window answers: when their turn comes, they are only placed. */
export async function makeAhead(text: string): Promise<void> {
  made.clear();
  const stored = storedIn(itemsIn(text));
  for (let start = 0; stored.length > portion && start < stored.length; start += portion) {
    await takeTurns();
    const texts = stored.slice(start, start + portion);
    const root = parseMarkup(texts.join(''));
    await loadKinds(root);
    removeOffsets(root);
    if (root.childElementCount !== texts.length) return;
    for (const [index, element] of [...root.children].entries()) made.set(texts[index] as string, createComponent(element));
  }
}

/** These components, if all of them are made. Each can be placed once. */
export function takeMade(stored: readonly string[]): readonly QZ_Component[] | undefined {
  const ready = stored.flatMap((text) => made.get(text) ?? []);
  made.clear();
  return ready.length === stored.length && new Set(ready).size === ready.length ? ready : undefined;
}

/** Loads the code of new kinds before anything is compared: the user may go on editing meanwhile. */
export async function loadKindsIn(text: string): Promise<void> {
  const stored = storedIn(itemsIn(text));
  if (stored.every((each) => made.has(each))) return;
  await loadKinds(parseMarkup(stored.join('')));
  // To make a long table of its text takes as long again.
  if (text.length > longText) await giveWay();
}
