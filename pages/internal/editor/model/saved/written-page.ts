import { giveWay, takeTurns } from '#common/utils/next-frame.ts';
import { componentIds, componentStarts } from '#contract/page-outline.ts';
import { isGestureUnderWay } from '#stage/run-gesture.ts';
import type { QZ_Page } from '../QZ_Page.ts';
import { isPreviewing, withoutPreview } from '../undo/step.ts';
import { writePage } from './page-element.ts';

/** How many components are written at once: that takes less than a frame. */
const atOnce = 500;
/** How long they are written at a stretch, in milliseconds: the first ones take several times as long as the others. */
const stretch = 10;
/** How often a drag under way is asked whether it has ended, in milliseconds. */
const pause = 100;
/** How often writing in portions begins again because the page has changed. After that the page is written in one go. */
const mostAttempts = 3;

/** The texts of large pages, each as of so many changes. */
const written = new WeakMap<QZ_Page, { readonly changes: number; readonly text: string }>();

/** A save, a draft and a revision may ask for the same text at once. */
const underWay = new WeakMap<QZ_Page, Promise<void>>();

/** The saved form of a page. A large one is not written again while nobody changes it. */
export function formOf(page: QZ_Page): string {
  const known = written.get(page);
  return known?.changes === page.changes ? known.text : withoutPreview(() => page.formXML());
}

/**
 * The page has just been read from this text, which this version wrote: it need not be written again until somebody changes it. What the project
 * tells of the page, such as its master, may be other than where the text was written.
 */
export function keepForm(page: QZ_Page, text: string): void {
  if (page.childComponents.size() <= atOnce) return;
  const [head = '', tail = ''] = writePage(page, [between]).split(between);
  // To copy a long text holds the window up, and so does each first look through the copy.
  const isSame = text.startsWith(head) && text.endsWith(tail);
  const components = () => text.slice(text.indexOf(start) + start.length, text.lastIndexOf(end));
  written.set(page, { changes: page.changes, text: isSame ? text : head + components() + tail });
}
const start = '<children>';
const end = '</children>';
/** No stored text has this sign. */
const between = '\0';

/**
 * Whether a text from which a page was read, and which another version may have written, has its components as this one would write them: each
 * with an id of its own, and nothing else between them.
 */
export function isAsWritten(page: QZ_Page, text: string): boolean {
  const [first = -1] = componentStarts(text);
  const last = text.lastIndexOf(end);
  const isAlone = text.slice(first - start.length, first) === start && text.slice(last - endOfComponent.length, last) === endOfComponent;
  return isAlone && componentIds(text)?.size === page.childComponents.size();
}
const endOfComponent = '</component>';

/**
 * Writes a large page in portions, between which the user is answered: `formOf` has it then. It waits for the end of a drag, which would
 * halt. Not while another preview shows, which would have to go and come back for each portion.
 */
export function writeAhead(page: QZ_Page): Promise<void> {
  const writing = underWay.get(page) ?? writeInPortions(page).finally(() => underWay.delete(page));
  underWay.set(page, writing);
  return writing;
}

async function writeInPortions(page: QZ_Page): Promise<void> {
  const { data } = page.childComponents;
  for (let attempt = 0; attempt < mostAttempts; attempt++) {
    if (data.length > atOnce) await released();
    const { changes } = page;
    if (data.length <= atOnce || written.get(page)?.changes === changes) return;
    const texts: string[] = [];
    for (let at = 0; at < data.length && page.changes === changes; ) {
      if (isPreviewing()) return;
      const portion: string[] = [];
      const end = performance.now() + stretch;
      for (const { e2xml } of data.slice(at, at + atOnce)) {
        portion.push(e2xml.formXML());
        if (performance.now() > end) break;
      }
      texts.push(portion.join(''));
      at += portion.length;
      await takeTurns();
      await released();
    }
    if (page.changes !== changes || isPreviewing()) continue;
    written.set(page, { changes, text: writePage(page, texts) });
    // To put them together takes as long as some portions.
    await giveWay();
    return;
  }
}

async function released(): Promise<void> {
  while (isGestureUnderWay()) await new Promise((resolve) => setTimeout(resolve, pause));
}

/** Does what marks pages as changed though nobody has changed them, such as a save that has failed. */
export function withoutChange(pages: readonly QZ_Page[], mark: () => void): void {
  const before = pages.map(({ changes }) => changes);
  mark();
  for (const [index, page] of pages.entries()) page.changes = before[index] as number;
}
