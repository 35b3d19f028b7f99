/*
 * Builds a project of 500 pages as text, opens it in a test editor and times how long their
 * sitemap takes to be laid out. Both ways draw into the one `stage` through `shown`, which empties
 * it before the clock starts.
 */
import { PageController } from '#editor/features/pages/PageController.ts';
import { SitemapController } from '#editor/features/pages/sitemap/SitemapController.ts';
import { openTestEditor } from '#editor/testing/openTestEditor.ts';
import { type Benchmark, elapsed } from './benchmark.ts';

const count = 500;
const entries = Array.from({ length: count }, (_, index) => {
  // The first six pages have no parent. Pages 6 to 11 then go under p0, 12 to 17 under p1, so a
  // parent comes before its children.
  const parent = index < 6 ? '' : `p${Math.floor(index / 6) - 1}`;
  return `<page eid="p${index}" pageName="Page ${index}" parentPage="${parent}"></page>`;
});
const { editor } = await openTestEditor({ p0: '' }, `<qzproject>${entries.join('')}</qzproject>`);
const pages = new PageController(editor);
const stage = Object.assign(document.createElement('div'), { style: 'position: fixed; inset: 0; display: grid' });
document.body.replaceChildren(stage);

/** Answers the time until all is laid out. */
async function shown(show: () => void): Promise<number> {
  stage.replaceChildren();
  await new Promise(requestAnimationFrame);
  return elapsed(() => {
    show();
    // Reading the height forces the pending layout, so that falls inside the measured time.
    return stage.offsetHeight;
  });
}

/** Showing the sitemap of 500 pages, against placing as many bare boxes with a name in them. */
export default {
  limit: 0.6,
  ours: () =>
    shown(() => {
      const sitemap = new SitemapController(pages);
      stage.append(sitemap.view.holder);
      sitemap.setSiteMapView();
    }),
  bare: () =>
    shown(() => {
      for (let index = 0; index < count; index++) {
        // A hundred to a row: box 250 lies at left 10000, top 400.
        const style = `position: absolute; left: ${(index % 100) * 200}px; top: ${Math.floor(index / 100) * 200}px; width: 176px; height: 142px`;
        stage.append(Object.assign(document.createElement('div'), { style, textContent: `Page ${index}` }));
      }
    }),
} satisfies Benchmark;
