/*
 * Compares loading a saved page into the model with the browser's own parsing of the same text.
 * The text is written once by the model itself, outside the measured time.
 */
import '#editor/components/base/kinds.ts';
import { QZ_Rectangle2 } from '#editor/components/shapes/QZ_Rectangle2.ts';
import { QZ_Page } from '#editor/model/QZ_Page.ts';
import { loadPage } from '#editor/model/saved/load-page.ts';
import { amount, type Benchmark, elapsed } from './benchmark.ts';

const text = savedPage(amount(5000, 200));

/** The saved form of 5,000 components into the model, against the browser parsing the same text. */
export default {
  limit: 2,
  // A fresh page for each run, so that components of earlier runs do not pile up.
  ours: () => elapsed(() => loadPage(new QZ_Page(), text)),
  bare: () => elapsed(() => new DOMParser().parseFromString(text, 'text/html')),
} satisfies Benchmark;

function savedPage(size: number): string {
  const page = new QZ_Page();
  for (let index = 0; index < size; index++) {
    const id = String(index);
    // The markup within the text makes the saved form carry more than plain words.
    page.addComponent(Object.assign(new QZ_Rectangle2(), { eid: id, cid: id, x: index, text: `Text <b>${id}</b>` }));
  }
  return page.formXML();
}
