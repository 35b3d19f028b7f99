/*
 * Checks in a real browser what a user sees and can do between opening a large page and having it
 * read. The fixtures are page texts built once: a grid of rectangles with a connector and a table,
 * and a page with a single rectangle. Each test opens its own editor, waits for the picture or its
 * `glimpse` event, acts while the page is still unread, and then compares the finished page with
 * what was done meanwhile.
 */
import '#styles/index.css';
import '../../window/editor.css';
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { StoredPage } from '../../store/ProjectStore.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';

/**
 * Twenty to a row, 60 apart: r20 begins the second row at 0, 60, and r1020 is at 0, 3060.
 */
const component = (index: number, more = '') =>
  `<component type="QZ_Rectangle2" eid="r${index}" cid="r${index}" x="${(index % 20) * 60}" y="${Math.floor(index / 20) * 60}" w="24" h="20"${more}></component>`;
/**
 * 800 rows, the last at y 47940. Only r1 belongs to the hidden group, so it must be missing from a
 * picture though it lies in view.
 */
const components = Array.from({ length: 16_000 }, (_, index) => component(index, index === 1 ? ' groupid="hidden"' : ''));
/** From the first one in view to the last one, with the way that it had when it was stored. */
const way = [24, 40, 40].map((x, index) => ({ x, y: [10, 10, 47_950][index] }));
const joined = (name: string, cid: string, side: string) =>
  `<property name="${name}" type="Object"><obj><prop name="compid" type="String">${cid}</prop><prop name="side" type="String">${side}</prop></obj></property>`;
/**
 * The stored way ends at x 40, while r15999 begins at x 1140. A way worked out anew from the
 * joined components would therefore differ from the stored one.
 */
const line = `<component type="QZ_ConnectorPath" eid="line" cid="line" x="24" y="10" w="16" h="47940"><settings>${joined('startComp', 'r0', 'right')}${joined('endComp', 'r15999', 'left')}<property name="wayPoints" type="String">${JSON.stringify(way).replaceAll('"', '&quot;')}</property></settings></component>`;
const group = '<qzgroup id="hidden" hide="true" parent=""></qzgroup>';
const table =
  '<component type="QZ_Spreadsheet_ID" eid="table" cid="table" x="300" y="300" w="200" h="100"><settings></settings></component>';
const large = `<component type="Page"><settings></settings><children>${components.join('')}${line}${table}</children>${group}</component>`;
const small = `<component type="Page"><settings></settings><children>${component(0)}</children></component>`;

test('what lies in view of a large page shows before the page is read, and what is pressed and scrolled meanwhile is for the page', async () => {
  const { editor, pageOf } = await openTestEditor({ small, large });
  editor.start();
  let readOn = () => {};
  const reading = new Promise<void>((resolve) => {
    readOn = resolve;
  });
  // Whatever awaits a task of the scheduler now waits until `readOn` is called, which keeps the
  // page unread for the checks in between. Later calls get the same promise, by then resolved.
  vi.spyOn(scheduler, 'postTask').mockReturnValue(reading);
  onTestFinished(() => void vi.restoreAllMocks());
  // A set, because `drawGlimpse` appends the same layer twice: hidden while it is drawn, and again
  // to show it.
  const pictures = new Set<Node>();
  const watch = new MutationObserver((changes) => {
    for (const { addedNodes } of changes) for (const layer of addedNodes) pictures.add(layer);
  });
  watch.observe(editor.canvas.pages, { childList: true });

  const page = pageOf('large');
  const coming = editor.viewPage(page);
  await expect.poll(() => editor.glimpse?.layer?.isConnected).toBe(true);
  // `checkVisibility` also leaves out what is in a layer with hidden `contentVisibility`, so a
  // picture still being drawn does not count.
  const seen = () => [...editor.canvas.pages.querySelectorAll('.qzWFCompCls')].filter((each) => each.checkVisibility()).map(({ id }) => id);
  expect([editor.pageloaded, page.loaded, page.childComponents.size()]).toEqual([false, false, 0]);
  expect(seen()).toEqual(expect.arrayContaining(['r0', 'r2', 'r20']));
  expect(seen()).not.toContain('r1');
  // Far fewer than the 16,000 of the page: only the surroundings of the view are drawn.
  expect(seen().length).toBeLessThan(500);
  // The sheet of a table shows, which is drawn with the page.
  expect(editor.canvas.pages.querySelector<HTMLElement>('.is-awaited')?.style).toMatchObject({ left: '300px', width: '200px' });
  expect(editor.glimpse?.getComponentByID('line')).toMatchObject({ points: way });

  const { holder } = editor.canvas;
  holder.scrollBy({ top: 3000, behavior: 'instant' });
  await expect.poll(seen).toContain('r1020');
  // One for each place, though the view has scrolled to the first one, too.
  expect(pictures.size).toBe(2);
  const { scrollTop } = holder;
  // Pressed while the page has no components yet; the last check of this test expects it to take
  // effect afterwards.
  await userEvent.keyboard('r');
  // Ten seconds pass, for which nobody would wait for a page that does not show.
  const now = performance.now.bind(performance);
  // `now` was bound before the spy took its place; calling `performance.now` in here would call
  // the spy itself without end.
  vi.spyOn(performance, 'now').mockImplementation(() => now() + 10_000);
  for (let frame = 0; frame < 2; frame++) await new Promise((resolve) => requestAnimationFrame(resolve));
  readOn();
  await coming;
  // The two more are the connector and the table.
  expect([page.childComponents.size(), holder.scrollTop]).toEqual([components.length + 2, scrollTop]);
  // An id seen twice would mean that the picture still shows beneath the page.
  expect(new Set(seen()).size).toBe(seen().length);
  await expect.poll(() => editor.compMode).toBe('QZ_Rectangle2');
});

test('whoever goes elsewhere while a large page is read sees that', async () => {
  const { editor, pageOf } = await openTestEditor({ small, large });
  const coming = editor.viewPage(pageOf('large'));
  await expect.poll(() => editor.glimpse?.layer?.isConnected).toBe(true);
  // Both have to settle, the abandoned one too. The one element left is the rectangle of the small
  // page.
  await Promise.all([coming, editor.viewPage(pageOf('small'))]);
  expect([editor.glimpse, editor.canvas.pages.querySelectorAll('.qzWFCompCls').length]).toEqual([null, 1]);
});

test('whoever zooms and scrolls while a large page is read anew stays there', async () => {
  // 1,200 rectangles stay, down to y 3540. The connector goes as well, since r15999, which it
  // joins, is cut away.
  const data = large.replace(components.slice(1200).join(''), '').replace(line, '');
  const { editor, pageOf } = await openTestEditor({ a: data });
  editor.start();
  const { holder } = editor.canvas;
  holder.scrollBy({ top: 900, behavior: 'instant' });
  const place = () => [editor.SCALE, holder.scrollLeft, holder.scrollTop];
  const before = place();
  await editor.renewPage(pageOf('a'), { eid: 'a', data } as StoredPage);
  // Without any move by the user, a renewal keeps the scale and both scroll positions.
  expect(place()).toEqual(before);
  let after: number[] = [];
  const move = () => {
    const { left, top } = holder.getBoundingClientRect();
    const at = { clientX: left + 100, clientY: top + 100 };
    // With `ctrlKey` a wheel turned upwards zooms in, so the scale has to grow.
    holder.dispatchEvent(new WheelEvent('wheel', { ...at, deltaY: -300, ctrlKey: true, bubbles: true, cancelable: true }));
    holder.scrollBy({ top: 100, behavior: 'instant' });
    after = place();
  };
  // `showGlimpse` sends this event once the picture shows and before the page is read. Listening
  // starts only after the first renewal, which has to pass undisturbed.
  holder.addEventListener('glimpse', move, { once: true });
  await editor.renewPage(pageOf('a'), { eid: 'a', data } as StoredPage);
  expect(after[0]).toBeGreaterThan(before[0] ?? 0);
  // The place from during the reading counts, not the one from before the renewal.
  expect(place()).toEqual(after);
});
