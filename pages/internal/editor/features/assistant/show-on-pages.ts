/*
 * Draws the answers of show steps one after the other and gathers the first component of each, its
 * title and the problems. Whether things may get pages of their own is settled once, before the
 * loop. Screens that began on an empty page are linked together at the end, when all of them
 * stand.
 */
import type { WorkStep } from '#contract/ai/board-work.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Shown } from '../../generating/carry-out.ts';
import { loadAITools } from '../../generating/load-ai-tools.ts';
import { placeBeside } from '../../generating/place-beside.ts';
import { fitToScreen, linkScreens } from '../../generating/screens/screen-pages.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';

type Thing = Extract<WorkStep, { do: 'show' }>;

/**
 * Each on a page of its own where there are several, or a screen comes to another one, and the user may add pages; the first on this one if
 * that is blank. Or else all on this one.
 */
export async function showOnPages(editor: EditorController, things: readonly Thing[], page: QZ_Page, signal: AbortSignal): Promise<Shown> {
  const tools = await loadAITools(editor);
  let isBlank = page.childComponents.size() === 0;
  const isAnotherScreen = !isBlank && things.some(({ kind, place }) => kind === 'screen' && !place);
  const hasOwn = (things.length > 1 || isAnotherScreen) && editor.rights.mayChangeSiteMap;
  const pages = hasOwn ? await editor.use('pageController') : null;
  const made: QZ_Component[] = [];
  const titles: string[] = [];
  const problems: string[] = [];
  const screens: { name: string; page: QZ_Page }[] = [];
  const added: QZ_Page[] = [];
  const { pageName } = page;
  // Uses up isBlank, so the open page is handed out and renamed at most once. Three things on a
  // blank page give one renaming and two added pages. Without a page controller, or when no page
  // comes back, the open page serves.
  const pageFor = async (title: string) => {
    if (pages && isBlank) {
      isBlank = false;
      await pages.renamePage(page, title);
      return page;
    }
    const another = await pages?.addNamedPage(title);
    if (another) added.push(another);
    return another ?? page;
  };
  // Skips pages that the pool no longer has, removes the last added first, and tells whether there
  // was anything to take back.
  const takeBackElsewhere = async () => {
    const standing = added.filter(({ eid }) => QZ_PagePool.getPage(eid));
    for (const another of standing.toReversed()) await pages?.removePage(another);
    const isRenamed = page.pageName !== pageName;
    if (isRenamed) await pages?.renamePage(page, pageName);
    return isRenamed || standing.length > 0;
  };
  // One after the other, so that the pages stand in the order of the answer.
  for (const { title, kind, answer, place } of things) {
    // Outside the try, so that an abort ends the whole run instead of becoming one more problem in
    // the list.
    signal.throwIfAborted();
    try {
      const target = place ? page : await pageFor(title);
      // Must be read before showResults, which fills the page.
      const isForItself = kind === 'screen' && target.childComponents.size() === 0;
      const shown = await tools.showResults(answer, target);
      const [first] = shown;
      if (!first) throw new Error('There was nothing to draw in the answer.');
      if (isForItself) {
        fitToScreen(editor, target);
        screens.push({ name: title, page: target });
      }
      made.push(first);
      titles.push(title);
      if (place) placeBeside(target, shown, place);
    } catch (error) {
      problems.push(`${title}: ${(error as Error).message}`);
    }
  }
  linkScreens(screens);
  return { made, titles, problems, ...(pages && { takeBackElsewhere }) };
}
