import type { Box } from '#common/utils/geometry.ts';
import { afterPaint, giveWay, takeTurns } from '#common/utils/next-frame.ts';
import { type PageOutline, pageOutlineOf } from '#contract/page-outline.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { pageLookOf } from '../../model/saved/copy-page.ts';
import { loadPage } from '../../model/saved/load-page.ts';
import { isSame } from '../../model/values.ts';
import type { EditorController } from '../EditorController.ts';
import { placeView } from '../view/fitting.ts';
import { lightenAllInk } from '../view/ink.ts';
import type { WritableEditor } from '../WritableEditor.ts';

/** How long it is drawn at a stretch, in milliseconds. */
const portion = 15;
/** How many parts of an earlier one go at once. */
const partsAtOnce = 10;
/** What the last picture of a page shows of it, also while that is drawn. */
const pictured = new WeakMap<PageOutline, Readonly<Box>>();

/**
 * What lies in view of a large page shows long before all of it is read. It is a picture: nobody can touch it, and no one else knows of it.
 * The view takes its place on the page, unless it `isPlaced` there already. A user who goes on from there sees what lies where they stop.
 * `least` is the number of components from which a text is one of a large page.
 */
export async function showGlimpse(editor: EditorController, page: QZ_Page, text: string, isPlaced: boolean, least?: number): Promise<void> {
  const outline = page === editor.page && !editor.RENDER && !editor.isOnPhone && pageOutlineOf(text, least);
  if (!outline) return;
  const empty = new QZ_Page();
  await loadPage(empty, outline.empty);
  if (editor.page !== page) return;
  Object.assign(page, pageLookOf(empty), { outline });
  const { holder, hasPage } = editor.canvas;
  const isFirst = !hasPage;
  editor.view?.renderNow();
  if (!isPlaced) placeView(editor);
  if (!isPlaced && isFirst) editor.showFirstPage();
  await drawGlimpse(editor, page, outline);
  editor.redraw();
  holder.dispatchEvent(new Event('glimpse'));
  // To read the page takes the browser's whole time.
  await afterPaint();
}

/**
 * Whoever scrolls before the page has come sees what lies there. The view also scrolls as it takes its place, of which the first picture is drawn
 * already. The texts of pages are long: only the page itself keeps its own, until then.
 */
export function followGlimpse(editor: EditorController): void {
  const follow = () => {
    const { page } = editor;
    if (page?.outline && !isSame(pictured.get(page.outline), editor.areaAround(0))) void drawGlimpse(editor, page, page.outline);
  };
  editor.canvas.holder.addEventListener('scrollend', follow, { signal: editor.lifetime });
}

/** What shows of a page that is about to be read anew is its first picture, unless the user is writing there. */
export function leavePicture(editor: WritableEditor, page: QZ_Page): void {
  if (!page.layer || page.layer.contains(document.activeElement)) return;
  endGlimpse(editor);
  editor.glimpse = Object.assign(new QZ_Page(), { eid: page.eid, layer: page.layer });
  page.layer = null;
}

export function endGlimpse(editor: WritableEditor): void {
  editor.glimpse?.remove();
  editor.glimpse = null;
}

async function drawGlimpse(editor: WritableEditor, page: QZ_Page, outline: PageOutline): Promise<void> {
  const drawnArea = editor.areaAround(0);
  pictured.set(outline, drawnArea);
  const glimpse = Object.assign(new QZ_Page(), { eid: page.eid, drawnArea });
  await loadPage(glimpse, outline.textWithin(drawnArea));
  await giveWay();
  // The page itself may have come, or another.
  const isAwaited = () => editor.page === page && page.outline === outline;
  if (!isAwaited()) return;
  glimpse.stack();
  const components = [...glimpse.childComponents];
  const beneath = new Map<QZ_Component, QZ_Component | undefined>();
  for (const component of components) {
    if ('embedLoaded' in component) {
      // What has a frame would begin twice. Of tables and the like the places show.
      component.isDrawn = false;
      component.showPlace?.();
      beneath.set(component, glimpse.childComponents.data[glimpse.childComponents.getItemIndex(component) - 1]);
      glimpse.removeComponent(component.eid);
    }
    // What a connector joins may lie out of view: it shows as it was stored, like one that joins nothing.
    if (component.CONNECTOR) for (const end of ['startComp', 'endComp']) Reflect.set(component, end, Reflect.get(component.defaults, end));
  }
  editor.addFonts(glimpse);
  const { pages } = editor.canvas;
  const layer = glimpse.beginLayer();
  layer.inert = true;
  // What showed before stays until all of it is there.
  layer.style.contentVisibility = 'hidden';
  pages.append(layer);
  while (!glimpse.drawFor(portion)) await giveWay();
  for (const [component, below] of beneath) if (component.isAwaited) (below?.layerPart?.element ?? layer).append(component.element);
  if (document.body.classList.contains('has-dark-board')) lightenAllInk(components);
  await giveWay();
  if (!isAwaited()) {
    layer.remove();
    return;
  }
  layer.style.contentVisibility = '';
  // Shown where it is, it would have the browser go through all else that shows, too.
  pages.append(layer);
  layer.lastElementChild?.getBoundingClientRect();
  const { glimpse: former } = editor;
  editor.glimpse = glimpse;
  for (const child of [...pages.children]) if (child !== layer && child !== former?.layer) child.remove();
  if (former) await takeAway(former);
}

/** A picture with thousands of elements goes in turns: at once, that would hold up the window. Hidden, it costs no frame anything until then. */
async function takeAway(picture: QZ_Page): Promise<void> {
  if (picture.layer) picture.layer.style.contentVisibility = 'hidden';
  for (const [index, part] of [...(picture.layer?.getElementsByClassName('layer-part') ?? [])].entries()) {
    if (index % partsAtOnce === 0) await takeTurns();
    part.remove();
  }
  picture.remove();
}
