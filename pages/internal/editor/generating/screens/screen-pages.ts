/*
 * Finishes pages that were filled with generated screens: one function moves the content into the
 * corner and settles the page size, the other turns presses into links between the pages. Both
 * change components through editByAI and name the page they belong to. The linking works with
 * positions in arrays, which must stay the same from the search for links to their use.
 */
import { guidGenerator } from '#common/utils/ids.ts';
import { plainWords } from '#common/utils/plain-words.ts';
import { linksBetween, type ScreenPart } from '#contract/screen-links.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { boxAround, outerBox } from '../../model/box-around.ts';
import { hasInteractions, setActions } from '../../model/interactions.ts';
import { sizeRecordOf, sizeSettingsOf } from '../../model/page-size.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { editByAI, markByAI } from '../own-edits.ts';

/** Fits a page that holds nothing but one screen to that, which goes into its corner. A page whose size was chosen keeps that, if the screen fits. */
export function fitToScreen(editor: EditorController, page: QZ_Page): void {
  const components = page.childComponents.data;
  const { x, y, width, height } = boxAround(components.map(outerBox));
  if (components.length === 0 || !editor.projectObj) return;
  const move = (component: QZ_Component) => component.moveBy(-x, -y);
  editByAI([...components], move, { page });
  const chosen = sizeSettingsOf(page, editor.projectObj);
  // A screen wider than the chosen width is taken as one for another size: 1280 on 390 drops the
  // choice. A sizeless page has nothing to keep.
  const isFitting = chosen.sizeType !== 'sizeless' && width <= chosen.origWidth;
  if (isFitting && (height <= chosen.origHeight || chosen.autoResize)) return;
  // If the width fits, only the height was too much, so the chosen width stays and the page is set
  // to resize.
  const size = isFitting
    ? { ...chosen, autoResize: true }
    : { sizeType: 'custom', origWidth: Math.ceil(width), origHeight: Math.ceil(height), autoResize: true };
  // The open page takes its size through the edit manager. Another page gets its own size
  // directly, and that has to be passed on to the sync by hand.
  if (page === editor.page) {
    markByAI(page, () => editor.editManager.setPageSize(size));
    return;
  }
  Object.assign(page, { overrideSize: true, ...size });
  qz_main.rtc?.pagesizeSync(sizeRecordOf(page, editor.projectObj), { project: false, page: true });
}

/** Links screens that were made together, where it is clear which press leads to which. */
export function linkScreens(screens: readonly { readonly name: string; readonly page: QZ_Page }[]): void {
  // Copied once, so that the part numbers in a link still point at the same components when the
  // links are set.
  const parts = screens.map(({ page }) => [...page.childComponents.data]);
  const links = linksBetween(screens.map(({ name }, index) => ({ name, parts: parts[index]?.map(partOf) ?? [] })));
  for (const { screen, part, to } of links) {
    const [page, owner, pageid] = [screens[screen]?.page, parts[screen]?.[part], screens[to]?.page.eid];
    // A component that already has interactions keeps them; a link never replaces what is there.
    if (!page || !owner || !pageid || hasInteractions(owner)) continue;
    const link = () => setActions({ owner }, 'qz_event_mouseclick', [{ id: guidGenerator(), type: 'pagelink', pageid }]);
    editByAI([owner], link, { page });
  }
}

function partOf(component: QZ_Component): ScreenPart {
  const { NAME: kind } = component;
  const { text = '', fontClass = '' } = component as { text?: unknown; fontClass?: unknown };
  return { ...outerBox(component), kind, text: plainWords(String(text)), icon: String(fontClass) };
}
