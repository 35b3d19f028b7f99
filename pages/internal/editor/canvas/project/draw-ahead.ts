import { afterPaint, giveWay } from '#common/utils/next-frame.ts';
import { measureAhead } from '../../components/base/cut-where-full.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import type { EditorController } from '../EditorController.ts';
import { clipAround } from '../view/drawn-area.ts';
import { placeView } from '../view/fitting.ts';
import { lightenInTurns } from '../view/ink.ts';
import type { WritableEditor } from '../WritableEditor.ts';

/** How long tables, long texts and the like hold up what else is on the page, in milliseconds. Later ones come into view over the next frames. */
const largeTime = 200;
/** How long components are drawn at a stretch, in milliseconds. */
const portion = 8;
/** How many elements are laid out at once. A smaller rest is laid out as it shows. */
const laidOutAtOnce = 700;
/** So many elements are not shown in one step, where a picture of the page shows meanwhile; and how many components come with a frame then. */
const [manyShown, shownAtOnce] = [5000, 1500];
/** What is cut off is laid out, but not painted. Without any clip at the end, the browser would paint all anew. */
const [allCutOff, nothingCutOff] = ['inset(100%)', 'inset(-10000000px)'];

/**
 * Draws a large page while nobody sees it, in portions between which the user is answered; then it shows as a whole. The page before
 * stays until then. Where there is none, the view takes its place first, so that only what lies near it is drawn.
 */
export async function drawAhead(editor: EditorController, pages: readonly QZ_Page[], isFirst: boolean): Promise<void> {
  const { canvas } = editor;
  const isAwaited = () => editor.loadedPages === pages;
  // What is renewed has left its place empty, and comes back at once.
  if (!isFirst && !canvas.hasPage) return;
  await giveWay();
  editor.view?.renderNow();
  const seen = editor.areaAround(0);
  await giveWay();
  if (!isAwaited()) return;
  if (isFirst) {
    canvas.pages.style.opacity = '0';
    takePlace(editor);
    await giveWay();
    if (!isAwaited()) return;
  }
  const coming = pages.filter(({ isInPlace }) => !isInPlace);
  await Promise.all(coming.map((page) => editor.whenFontsCome(page)));
  if (!isAwaited()) return;
  for (const page of coming) page.drawnArea = editor.glimpse ? seen : (page.drawnArea ?? { ...seen, x: 0, y: 0 });
  const layers = coming.map((page) => page.beginAgain());
  // The browser would lay out and paint all that is there with each portion.
  for (const layer of layers) layer.style.contentVisibility = 'hidden';
  canvas.pages.append(...layers.reverse());
  let [laidOut, areMany] = [0, false];
  let largeEnd = performance.now() + largeTime;
  while (isAwaited() && !coming.every((page) => page.drawFor(portion, laidOutAtOnce))) {
    // What is asked for its place is laid out, though it does not show yet: all at once that would take half a second.
    const drawn = countElements(layers);
    if (drawn - laidOut >= laidOutAtOnce) {
      await giveWay();
      await layOut(layers);
      for (const layer of layers) await measureAhead(layer);
      laidOut = drawn;
      // So many are too many to find the place of each in the window in one step: from here on, that is done as they come.
      areMany ||= editor.glimpse !== null && laidOut >= manyShown;
      if (areMany) cutOff(layers, allCutOff);
    }
    if (performance.now() > largeEnd) {
      for (const page of coming) page.postponeLarge();
      largeEnd = Number.POSITIVE_INFINITY;
    }
    await giveWay();
  }
  if (areMany) {
    // The last of them would come in one frame with the first whose ink has changed.
    await layOut(layers);
    await unveil(editor, coming, layers, isAwaited);
    return;
  }
  await lighten(coming, isAwaited);
  if (!laidOut) await layOut(layers);
  if (laidOut) for (const layer of layers) await measureAhead(layer);
  await giveWay();
  if (!laidOut || !isAwaited()) return;
  // Thousands find their place in the window in one frame, and are painted in the next.
  cutOff(layers, allCutOff);
  await afterPaint();
  for (const { style } of layers) Object.assign(style, { clipPath: '', contentVisibility: isAwaited() ? '' : 'hidden' });
}

/**
 * Has the browser paint tens of thousands of elements over several frames, from the top down, in front of the picture of the page. Whoever has
 * gone elsewhere finds them whole when they come back.
 */
async function unveil(
  editor: EditorController,
  coming: readonly QZ_Page[],
  layers: readonly HTMLElement[],
  isAwaited: () => boolean,
): Promise<void> {
  await lighten(coming, isAwaited, afterPaint);
  const drawn = coming.flatMap(({ childComponents }) => childComponents.data.filter(({ isDrawn }) => isDrawn));
  const edges = drawn.map(({ outerBox: { y, height } }) => y + height).sort((one, other) => one - other);
  const { x, y, width } = editor.areaAround(0);
  for (let count = shownAtOnce; count < edges.length && isAwaited(); count += shownAtOnce) {
    cutOff(layers, clipAround({ x, y, width, height: (edges[count] ?? y) - y }));
    await afterPaint();
  }
  cutOff(layers, nothingCutOff);
  await afterPaint();
  if (isAwaited()) editor.glimpse?.remove();
  await afterPaint();
}

/** Dark ink on a dark board. */
async function lighten(pages: readonly QZ_Page[], isAwaited: () => boolean, pause?: () => Promise<void>): Promise<void> {
  if (document.body.classList.contains('has-dark-board')) for (const page of pages) await lightenInTurns(page, isAwaited, pause);
}

function cutOff(layers: readonly HTMLElement[], clipPath: string): void {
  for (const { style } of layers) Object.assign(style, { clipPath, contentVisibility: '' });
}

const countElements = (layers: readonly HTMLElement[]) => layers.reduce((sum, layer) => sum + layer.getElementsByTagName('*').length, 0);

/**
 * This may bring the browser to clear its memory, which it does at the next call of a function: together they would hold the window up. So the
 * next turn is asked for before, and that call is in there.
 */
async function layOut(layers: readonly HTMLElement[]): Promise<void> {
  const turn = giveWay();
  layers.forEach(({ lastElementChild }) => void lastElementChild?.getBoundingClientRect());
  await turn;
}

/** The canvas takes the size and look of the loaded page, and the view its place on it. */
export function takePlace(editor: WritableEditor): void {
  editor.pageloaded = true;
  placeView(editor);
}
