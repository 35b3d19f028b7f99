import { areOverlapping, type Box } from '#common/utils/geometry.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { pageLookOf } from '../../model/saved/copy-page.ts';
import { loadPage } from '../../model/saved/load-page.ts';
import { type PageOutline, pageOutlineOf } from '../../model/saved/portions.ts';
import type { EditorController } from '../EditorController.ts';
import { placeView } from '../view/fitting.ts';
import { lightenAllInk } from '../view/ink.ts';

/** A page with fewer components is there before anybody would miss it. */
const many = 15_000;
/** The most components that show at first. More are in view only from so far off that the smaller ones are dots. */
const most = 2000;

/**
 * What lies in view of a large page shows long before all of it is read. It is a picture: nobody can touch it, and no one else knows of it.
 * The view takes its place on the page, unless it `isPlaced` there already. A user who goes on from there sees what lies where they stop.
 */
export async function showGlimpse(editor: EditorController, page: QZ_Page, text: string, isPlaced: boolean): Promise<void> {
  const outline = page === editor.page && !editor.RENDER && !editor.isOnPhone && pageOutlineOf(text, many);
  if (!outline) return;
  const empty = new QZ_Page();
  await loadPage(empty, outline.textWith(new Set()));
  if (editor.page !== page) return;
  Object.assign(page, pageLookOf(empty), { outline: outline.boxes });
  const { holder, pages } = editor.canvas;
  const isFirst = !pages.hasChildNodes();
  editor.view?.renderNow();
  if (!isPlaced) placeView(editor);
  if (!isPlaced && isFirst) editor.showFirstPage();
  await drawGlimpse(editor, page, outline);
  const follow = () => {
    if (page.outline === outline.boxes) void drawGlimpse(editor, page, outline);
    else holder.removeEventListener('scrollend', follow);
  };
  holder.addEventListener('scrollend', follow, { signal: editor.lifetime });
  editor.redraw();
  holder.dispatchEvent(new Event('glimpse'));
}

export function endGlimpse(editor: EditorController): void {
  editor.glimpse?.remove();
  editor.glimpse = null;
}

async function drawGlimpse(editor: EditorController, page: QZ_Page, { boxes, textWith }: PageOutline): Promise<void> {
  const sight = editor.areaAround(0);
  const glimpse = Object.assign(new QZ_Page(), { eid: page.eid, sight });
  await loadPage(glimpse, textWith(new Set(thinned(boxes.filter((box) => areOverlapping(box, sight))))));
  // The page itself may have come, or another.
  if (editor.page !== page || page.outline !== boxes) return;
  // What has a frame would begin twice.
  for (const component of [...glimpse.childComponents]) if ('embedLoaded' in component) glimpse.removeComponent(component.eid);
  editor.addFonts(glimpse);
  editor.glimpse?.remove();
  editor.canvas.pages.replaceChildren(glimpse.beginLayer());
  glimpse.element.inert = true;
  editor.glimpse = glimpse;
  if (document.body.classList.contains('has-dark-board')) lightenAllInk(glimpse.childComponents);
}

/** The largest of too many, and some of the others from everywhere. */
function thinned(boxes: readonly Box[]): readonly Box[] {
  if (boxes.length <= most) return boxes;
  const bySize = boxes.toSorted((one, other) => areaOf(other) - areaOf(one));
  const step = Math.ceil((2 * boxes.length) / most);
  return bySize.filter((_box, index) => index < most / 2 || index % step === 0);
}

const areaOf = ({ width, height }: Box) => width * height;
