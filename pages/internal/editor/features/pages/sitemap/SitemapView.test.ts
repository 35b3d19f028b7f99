/*
 * Drives the sitemap in a real document with 110 pages and a holder of fixed size, since drawing,
 * scrolling and zooming depend on measured widths. `show` builds that stage for each test. The
 * tests then send wheel, click, drag and key events or call the controller, and check positions on
 * the screen, the selected node or the resulting tree.
 */
import '#styles/index.css';
import { expect, test, vi } from 'vitest';
import { fakeService } from '#editor/testing/fake-service.ts';
import { openTestEditor } from '#editor/testing/openTestEditor.ts';
import { PageController } from '../PageController.ts';
import type { QZ_Node } from './QZ_Node.ts';
import { SitemapController } from './SitemapController.ts';

/** Ten pages with ten beneath each. */
async function show() {
  const entries = Array.from({ length: 110 }, (_, index) => {
    // p0 to p9 lie under the project, and each later page under the one named by its last digit:
    // 53 % 10 = 3 puts p53 under p3.
    const parent = index < 10 ? '' : `p${index % 10}`;
    return `<page eid="p${index}" pageName="p${index}" parentPage="${parent}"></page>`;
  });
  const { editor, pageOf } = await openTestEditor({ p0: '' }, `<qzproject>${entries.join('')}</qzproject>`);
  const sitemap = new SitemapController(new PageController(editor));
  const { view } = sitemap;
  // The size and the place in the document must come before `setSiteMapView`, because a holder
  // without width draws nothing.
  view.holder.style.cssText = 'width: 400px; height: 600px';
  document.body.replaceChildren(view.holder);
  sitemap.setSiteMapView();
  // Measured from the holder's left edge. Undefined for a node that is not drawn, which the tests
  // use to tell that it is absent.
  const middleOf = (id: string) => {
    const box = document.getElementById(`${id}W`)?.getBoundingClientRect();
    return box && Math.round(box.left + box.width / 2 - view.holder.getBoundingClientRect().left);
  };
  return { sitemap, view, middleOf, pageOf };
}

test('the root starts in the middle and stays there at every zoom, which ends at a tenth', async () => {
  const { view, middleOf } = await show();
  const wheel = (init: WheelEventInit) => view.holder.dispatchEvent(new WheelEvent('wheel', init));
  // Neither event may zoom: the first lacks Ctrl, the second has no direction.
  wheel({ deltaY: 5 });
  wheel({ deltaY: 0, ctrlKey: true });
  expect(view.zoom).toBe(1);
  // Nine steps lead from 1 to 0.1; the remaining three check that it goes no lower.
  for (let step = 0; step < 12; step++) {
    // A root that is not drawn gives NaN here, which fails the comparison too.
    expect(Math.abs(Number(middleOf('project')) - view.holder.clientWidth / 2)).toBeLessThan(4);
    wheel({ deltaY: 5, ctrlKey: true });
  }
  expect(view.zoom).toBe(0.1);
});

test('nodes appear as they come near; a folded one keeps its place, also when a page changes', async () => {
  const { sitemap, view, middleOf, pageOf } = await show();
  expect(middleOf('p3')).toBeUndefined();
  view.holder.scrollLeft = (sitemap.findNodebyID('p3')?.XPos ?? 0) - 100;
  const before = await vi.waitUntil(() => middleOf('p3'), 30_000);
  document.querySelector<HTMLElement>('[aria-label="Collapse p3"]')?.click();
  // p53 lies beneath p3, so folding must remove it while p3 stays where it was.
  await expect.poll(() => [middleOf('p3'), middleOf('p53')]).toEqual([before, undefined]);
  pageOf('p3').pageName = 'Cart';
  sitemap.followPages();
  // The new name shows that the tree was built again from the pages, and the count of ten that p3
  // is still folded.
  expect(document.querySelector('[aria-label="Expand Cart"]')?.textContent).toBe('10');
});

test('of two nodes that are pressed one after the other the later keeps its details', async () => {
  const { sitemap } = await show();
  // Holds back each answer, so that the test decides in which order they arrive.
  const answers: ((records: object[]) => void)[] = [];
  fakeService({ listNode_data: () => new Promise((resolve) => answers.push(resolve)) });
  const press = async (id: string) => {
    const count = answers.length + 1;
    const opening = sitemap.openEditorSidebar(sitemap.findNodebyID(id) as QZ_Node);
    await vi.waitFor(() => expect(answers).toHaveLength(count), 30_000);
    // Wrapped in an array because an async function would otherwise wait for the returned promise
    // itself, and that one settles only after the answer is given.
    return [opening];
  };
  const [[first], [second]] = [await press('p0'), await press('p1')];
  // The later request is answered first. The answer to p0 then comes when p1 is wanted, and must
  // not replace its panel.
  answers[1]?.([]);
  await second;
  answers[0]?.([]);
  await first;
  expect(sitemap.selectedNode?.id).toBe('p1');
});

test.each([
  { readonly: true, tree: 'A() B() C()', buttons: 0 },
  { readonly: false, tree: '&lt;D&gt;(C) A()', buttons: 7 },
])('read-only $readonly: dragging beside and onto nodes and renaming leave $tree', async ({ readonly, tree, buttons }) => {
  const { sitemap, view } = await show();
  sitemap.parseXML(`<node id='r'><children><node id='a' name='A'/><node id='b' name='B'/><node id='c' name='C'/></children></node>`);
  sitemap.readonly = readonly;
  view.holder.style.width = '900px';
  sitemap.redrawTree();
  const wrapper = (id: string) => document.getElementById(`${id}W`) as HTMLElement;
  const drag = (id: string, target: Element, at: MouseEventInit = {}) => {
    wrapper(id).dispatchEvent(new DragEvent('dragstart', { bubbles: true }));
    for (const type of ['dragover', 'drop']) target.dispatchEvent(new DragEvent(type, { bubbles: true, ...at }));
  };
  const { right, top } = wrapper('b').getBoundingClientRect();
  // Dropped just right of B, A moves behind it: B A C. The next drag puts C beneath B, and the
  // rename turns B into D, which gives the second row of the table.
  drag('a', view.holder, { clientX: right + 12, clientY: top });
  drag('c', wrapper('b'));
  wrapper('b').dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
  // Draws at once, so that the name box can be found in the next line. A read-only tree has none,
  // hence the checks for a missing box.
  view.renderNow();
  const box = view.holder.querySelector('input');
  if (box) box.value = '<D>';
  box?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  const outline = sitemap.rootnode.allChildren.map(({ name, allChildren }) => `${name}(${allChildren.map((child) => child.name)})`);
  expect([outline.join(' '), view.holder.querySelectorAll('.AddB, .DelB').length]).toEqual([tree, buttons]);
});
