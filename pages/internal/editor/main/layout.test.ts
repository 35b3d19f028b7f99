/*
 * Opens real editor windows in a browser and checks how canvas, panels, toolbar and keyboard focus
 * share the room. Each test gets its window from openWindow, which ends the window before it,
 * loads a project of three pages and hands back helpers to find and measure shapes. Presses, keys
 * and sizes of the viewport then go through the page as a user's would, and results that arrive
 * with a later frame are polled. Cookies and the viewport outlast a window, so they are reset
 * after every test.
 */
import { afterEach, expect, test } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import '#styles/index.css';
import '../window/editor.css';
import { deleteCookie } from '#common/utils/cookies.ts';
import type { Role } from '#contract/records/ProjectRecord.ts';
import { EditorController } from '../canvas/EditorController.ts';
import { launcher } from '../features/launcher/feature.ts';
import { pages } from '../features/pages/feature.ts';
import { palette } from '../features/palette/feature.ts';
import { OrderedList } from '../model/OrderedList.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';
import { nextFrame } from '../testing/canvas-at-hand.ts';
import { openTestEditor } from '../testing/openTestEditor.ts';
import { EditorWindow } from '../window/EditorWindow.ts';
import { QZ_Main } from './QZ_Main.ts';

/**
 * Lifetime of the window that is open now. Its signal goes to the controller, and openWindow
 * aborts it before it builds the next one, since some tests open several windows in a row.
 */
let life = new AbortController();

/**
 * The id serves as eid too, which is what find looks a shape up by.
 */
const box = (id: string, x: number, y: number) =>
  `<component type="QZ_Rectangle2" eid="${id}" cid="${id}" x="${x}" y="${y}" w="100" h="60"></component>`;

/** A window as the boot starts it, with these components on the first of its pages. */
async function openWindow(components = box('near', 100, 100) + box('edge', 780, 300), role: Role = 'Owner') {
  life.abort();
  life = new AbortController();
  const saved = { one: `<component type="Page"><children>${components}</children></component>`, hidden: '', two: '' };
  // The middle page is hidden from navigation, so turning pages has to go from "one" straight to
  // "two".
  const xml = '<qzproject><page eid="one"></page><page eid="hidden" navHide="true"></page><page eid="two"></page></qzproject>';
  const { store } = await openTestEditor(saved, xml, role);
  // The pool belongs to the class and not to a window: pages of the window before would still be
  // in it.
  QZ_PagePool.setPages(new OrderedList());
  // Parts of the address, such as the one for the sidebar, decide how a window opens, so none may
  // be left over.
  history.replaceState(null, '', '#');
  class Window extends EditorWindow {
    constructor(editor: EditorController) {
      super(editor, document.body.appendChild(Object.assign(document.createElement('div'), { style: 'height: 100vh' })));
    }
  }
  const main = new QZ_Main({ Controller: EditorController.bind(null, life.signal), Window, features: [pages, palette, launcher] });
  globalThis.qz_main = Object.assign(main, { FILEMODE: true });
  // The locators search the whole document. With the window before still in it, a button's name
  // would match twice.
  document.body.replaceChildren();
  await main.onLoadInterface(store);
  await nextFrame();
  const editor = main.editorController;
  const find = (eid: string) => editor.getComponentById(eid) as QZ_Component;
  // The shape must lie in the holder with all four edges. An element without width counts as out
  // of view, or a hidden one could pass.
  const isInView = (element: Element) => {
    const [inner, outer] = [element.getBoundingClientRect(), editor.canvas.holder.getBoundingClientRect()];
    return (
      inner.width > 0 && inner.left >= outer.left && inner.right <= outer.right && inner.top >= outer.top && inner.bottom <= outer.bottom
    );
  };
  return { main, editor, find, isInView };
}

/**
 * Locators look their element up at each use, so these constants serve every window. Hidden
 * elements are included because the panel can be in the document without being visible.
 */
const properties = screen.getByRole('complementary', { name: 'Properties', includeHidden: true });
const button = (name: string) => screen.getByRole('button', { name, exact: true });

// Mini mode, the pinned sidebar and the panel's width would otherwise carry over into the next
// test.
afterEach(async () => {
  for (const name of ['minimode', 'mindcovepinsidebar', 'panelwidth']) deleteCookie(name);
  await screen.viewport(1280, 800);
});

test('a double click near the right edge reaches its shape, which the panel then does not cover', async () => {
  const { editor, find, isInView } = await openWindow();
  const { element } = find('edge');
  const { left, top } = element.getBoundingClientRect();
  // The middle of the shape, which is 100 wide and 60 high.
  const press = { clientX: left + 50, clientY: top + 30, bubbles: true };
  for (const type of ['pointerdown', 'pointerup']) element.dispatchEvent(new PointerEvent(type, press));
  await nextFrame();
  // The first press opens the panel. The second press of a double click lands on the same point,
  // so the shape must still be there, and may move out of the panel's way only later.
  expect(element.contains(document.elementFromPoint(press.clientX, press.clientY))).toBe(true);
  await expect.element(properties).toBeVisible();
  await expect.poll(() => isInView(element)).toBe(true);
  expect(editor.selectedItems).toEqual([find('edge')]);
});

test('the keyboard goes onto the canvas without scrolling it, to a shape, to its panel and back', async () => {
  const { editor, find } = await openWindow();
  const { holder } = editor.canvas;
  const place = () => [holder.scrollLeft, holder.scrollTop];
  const before = place();
  await expect.element(button('Hide sidebar')).toBeVisible();
  await button('Hide sidebar').element().focus();
  // How many stops lie before the canvas is left open. The limit of 40 turns a focus that never
  // arrives into a failed expectation instead of an endless loop.
  for (let step = 0; step < 40 && document.activeElement?.id !== 'qzclipboard'; step++) await userEvent.tab();
  expect([document.activeElement?.id, ...place()]).toEqual(['qzclipboard', ...before]);
  await userEvent.keyboard('{Alt>}{ArrowRight}{/Alt}');
  await expect.element(properties).toBeVisible();
  await userEvent.tab();
  expect(properties.element().contains(document.activeElement)).toBe(true);
  // Escape gives the keys back to the canvas with the shape still selected, so the arrow moves it
  // by one, from 100 to 101.
  await userEvent.keyboard('{Escape}{ArrowRight}');
  expect(find('near').x).toBe(101);
});

test('after a click on a shape Tab goes to its panel; on the way back the canvas shows that it has the focus', async () => {
  const { editor, find } = await openWindow();
  await userEvent.click(find('near').element);
  await expect.element(properties).toBeVisible();
  await userEvent.tab();
  expect(document.activeElement?.closest('aside')?.ariaLabel).toBe('Properties');
  await userEvent.tab({ shift: true });
  expect(document.activeElement?.id).toBe('qzclipboard');
  expect(getComputedStyle(editor.canvas.holder.parentElement as Element, '::after').borderTopWidth).toBe('2px');
});

test('keys open the panels; what is placed from the search is moved by the arrows', async () => {
  const { editor } = await openWindow('');
  await userEvent.keyboard('{Control>}3{/Control}');
  await expect.element(screen.getByRole('tree', { name: 'Pages' })).toBeVisible();
  await userEvent.tab();
  await userEvent.tab();
  await expect.element(screen.getByRole('tree', { name: 'Pages' })).toHaveFocus();
  await userEvent.keyboard('{Control>}k{/Control}');
  await expect.element(screen.getByRole('searchbox', { name: 'Search elements' })).toHaveFocus();
  await userEvent.keyboard('rhomb{Enter}');
  // Waits for the keys as well as for the selection: an arrow pressed while the search box still
  // had the focus would not move the shape.
  await expect.poll(() => editor.hasKeys && editor.getSelectedComponents().length).toBe(1);
  const [placed] = editor.getSelectedComponents() as [QZ_Component];
  const { x } = placed;
  await userEvent.keyboard('{ArrowRight}');
  expect(placed.x).toBe(x + 1);
});

test('a viewer turns the pages that are not hidden', async () => {
  const { editor } = await openWindow('', 'Reviewer');
  await userEvent.keyboard('{ArrowRight}');
  await expect.poll(() => editor.pageloaded && editor.page?.eid).toBe('two');
  // From "two", the last page, the right arrow leads nowhere and the left one skips the hidden
  // page to "one". Wrapping round at the end would finish on "two" instead.
  await userEvent.keyboard('{ArrowRight}{ArrowLeft}');
  expect(editor.page?.eid).toBe('one');
});

// Dragging to the left widens the panel, which starts at 264: 264 + 100 is 364. The other two hit
// a limit, as 264 - 200 would be 64 and 264 + 900 would be 1164.
test.each([
  { by: -100, width: 364 },
  { by: 200, width: 240 },
  { by: -900, width: 680 },
])('the splitter dragged by $by makes the panel $width wide', async ({ by, width }) => {
  const { editor, find } = await openWindow();
  editor.selectItems([find('near')]);
  await nextFrame();
  const handle = screen.getByRole('separator', { name: 'Width of the panel' }).element();
  const send = (type: string, clientX: number) => handle.dispatchEvent(new PointerEvent(type, { clientX, bubbles: true }));
  send('pointerdown', 1000);
  send('pointermove', 1000 + by);
  send('pointerup', 1000 + by);
  await expect.poll(() => properties.element().clientWidth).toBe(width);
});

test('in mini mode a panel floats until it is pinned, the full panel comes when asked for, and the next window is the same', async () => {
  const { editor, find } = await openWindow();
  const elements = screen.getByRole('region', { name: 'Elements' });
  await button('Mini mode').click();
  await button('Elements').click();
  await expect.element(elements).toBeVisible();
  // The canvas still starts beside the narrow rail, so the open panel lies over it and takes no
  // room.
  expect(editor.canvas.holder.getBoundingClientRect().left).toBeLessThan(60);
  await userEvent.click(find('edge').element);
  await expect.element(elements).not.toBeInTheDocument();
  await expect.element(properties).not.toBeVisible();
  await button('All properties').click();
  await expect.element(properties).toBeVisible();
  await button('Draw Circle (C)').click();
  await expect.poll(() => editor.compMode).toBe('QZ_Circle2');

  await button('Elements').click();
  await button('Pin sidebar').click();
  // Mode and pin reach the second window through cookies alone. The pinned panel now takes its
  // room, which moves the canvas to 300.
  const next = await openWindow();
  expect(next.main.noSidebarMode).toBe(true);
  expect(next.editor.canvas.holder.getBoundingClientRect().left).toBe(300);
});

test('the quick toolbar stays where it was dragged, whatever is selected', async () => {
  const { editor, find } = await openWindow();
  editor.showQuickSettings = true;
  editor.selectItems([find('near')]);
  await nextFrame();
  const corner = () => editor.lastQuickSetting?.element.getBoundingClientRect() as DOMRect;
  const { x, y } = corner();
  const grip = document.querySelector('.editor-grip') as Element;
  for (const [type, at] of Object.entries({ pointerdown: 0, pointermove: 200, pointerup: 200 })) {
    grip.dispatchEvent(new PointerEvent(type, { clientX: at, clientY: at, bubbles: true }));
  }
  editor.selectAll();
  // A precision of -0.5 allows a difference of about 1.6 pixels, half of 10 to the power of 0.5.
  expect(corner()).toMatchObject({ x: expect.closeTo(x + 200, -0.5), y: expect.closeTo(y + 200, -0.5) });
});

test('a small window shows an empty page whole, finds a drawing that lies far off, and keeps one in view as it shrinks', async () => {
  const large = await openWindow(box('near', 10, 10));
  await screen.viewport(1024, 640);
  await expect.poll(() => large.isInView(large.find('near').element)).toBe(true);
  const empty = await openWindow('');
  expect(empty.isInView(empty.editor.canvas.area)).toBe(true);
  // At 2400, 1800 the shape lies well outside a viewport of 1024 by 640, so it is in view only if
  // the window moves to it.
  const far = await openWindow(box('far', 2400, 1800));
  await expect.poll(() => far.isInView(far.find('far').element)).toBe(true);
});

test('offline, what needs the service is gone', async () => {
  const { main, editor } = await openWindow();
  // A copy carries the flag, as the feature object itself is shared with the other tests.
  editor.features = [{ ...pages, notOffline: true }, palette];
  main.setOffline(true);
  await expect.element(button('Pages')).not.toBeInTheDocument();
  main.setOffline(false);
  await expect.element(button('Pages')).toBeVisible();
});

test('a file lacks what only the service keeps', async () => {
  const { main, editor } = await openWindow();
  editor.features = [{ ...pages, notInFiles: true }, palette];
  editor.redraw();
  await expect.element(button('Pages')).not.toBeInTheDocument();
  main.FILEMODE = false;
  editor.redraw();
  await expect.element(button('Pages')).toBeVisible();
});

test('in a narrow window an open panel lies over the canvas, which has the room beside the properties', async () => {
  const { editor } = await openWindow();
  const width = () => editor.canvas.holder.clientWidth;
  await expect.element(button('Hide sidebar')).toBeVisible();
  await screen.viewport(720, 560);
  // Of 720 pixels the canvas keeps more than 350 though panel and properties are both open.
  await expect.poll(width).toBeGreaterThan(350);
  await expect.element(button('Hide sidebar')).toBeVisible();
  editor.stepOut();
  await expect.element(button('Hide sidebar')).not.toBeInTheDocument();
  await screen.viewport(1280, 800);
  await expect.poll(width).toBeGreaterThan(800);
});
