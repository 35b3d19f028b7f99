import { giveWay, takeTurns } from '#common/utils/next-frame.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { renderGuarded } from '../../model/render-queue.ts';

/** How many components lie on a sheet. */
const atOnce = 300;
/** How long they are drawn at a stretch, in milliseconds. While the browser clears its memory, each takes several times as long. */
const stretch = 8;
/** How many sheets go at once. */
const sheetsAtOnce = 20;

/**
 * Draws a page that is only looked at. Its components come in sheets, between which the user is answered: the browser lays out and paints each
 * of them once, however many follow. It ends when the page is removed.
 */
export function drawSheets(page: QZ_Page): HTMLElement {
  const layer = document.createElement('div');
  page.renderNow();
  page.frames?.clip.renderNow();
  void addSheets(layer, page);
  return layer;
}

async function addSheets(layer: HTMLElement, page: QZ_Page): Promise<void> {
  const components = page.childComponents.toArray();
  for (let at = 0; at < components.length && page.loaded; at += atOnce) {
    if (at > 0) await takeTurns();
    const sheet = Object.assign(document.createElement('div'), { className: 'revision-sheet' });
    let end = performance.now() + stretch;
    for (const component of components.slice(at, at + atOnce)) {
      renderGuarded(component);
      sheet.append(component.element);
      if (performance.now() < end) continue;
      await giveWay();
      end = performance.now() + stretch;
    }
    layer.append(sheet);
    // Laid out here, it leaves the frame no more than to paint it.
    sheet.getBoundingClientRect();
  }
}

/** Takes away what was drawn of a page, also in turns: with its dialog all would go at once. Hidden, it costs no frame anything until then. */
export async function takeSheetsAway(layer: HTMLElement): Promise<void> {
  layer.style.contentVisibility = 'hidden';
  for (const [index, sheet] of [...layer.children].reverse().entries()) {
    if (index % sheetsAtOnce === 0) await takeTurns();
    sheet.remove();
  }
}
