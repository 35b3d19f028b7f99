import '../../../../../styles/index.css';
import { expect, test, vi } from 'vitest';
import { openTestEditor } from '../../../testing/openTestEditor.ts';
import { PageController } from '../PageController.ts';
import { SitemapController } from './SitemapController.ts';

/** Ten pages with ten beneath each. */
async function show() {
  const entries = Array.from({ length: 110 }, (_, index) => {
    const parent = index < 10 ? '' : `p${index % 10}`;
    return `<page eid="p${index}" pageName="p${index}" parentPage="${parent}"></page>`;
  });
  const { editor, pageOf } = await openTestEditor({ p0: '' }, `<qzproject>${entries.join('')}</qzproject>`);
  const sitemap = new SitemapController(new PageController(editor));
  const { view } = sitemap;
  view.holder.style.cssText = 'width: 400px; height: 600px';
  document.body.replaceChildren(view.holder);
  sitemap.setSiteMapView();
  const middleOf = (id: string) => {
    const box = document.getElementById(`${id}W`)?.getBoundingClientRect();
    return box && Math.round(box.left + box.width / 2 - view.holder.getBoundingClientRect().left);
  };
  return { sitemap, view, middleOf, pageOf };
}

test('the root starts in the middle and stays there at every zoom, which ends at a tenth', async () => {
  const { view, middleOf } = await show();
  const wheel = (init: WheelEventInit) => view.holder.dispatchEvent(new WheelEvent('wheel', init));
  wheel({ deltaY: 5 });
  wheel({ deltaY: 0, ctrlKey: true });
  expect(view.zoom).toBe(1);
  for (let step = 0; step < 12; step++) {
    expect(Math.abs(Number(middleOf('project')) - view.holder.clientWidth / 2)).toBeLessThan(4);
    wheel({ deltaY: 5, ctrlKey: true });
  }
  expect(view.zoom).toBe(0.1);
});

test('nodes appear as they come near; a folded one keeps its place, also when a page changes', async () => {
  const { sitemap, view, middleOf, pageOf } = await show();
  expect(middleOf('p3')).toBeUndefined();
  view.holder.scrollLeft = (sitemap.findNodebyID('p3')?.XPos ?? 0) - 100;
  const before = await vi.waitUntil(() => middleOf('p3'));
  document.querySelector<HTMLElement>('[aria-label="Collapse p3"]')?.click();
  await vi.waitFor(() => expect([middleOf('p3'), middleOf('p53')]).toEqual([before, undefined]));
  pageOf('p3').pageName = 'Cart';
  sitemap.followPages();
  expect(document.querySelector('[aria-label="Expand Cart"]')?.textContent).toBe('10');
});
