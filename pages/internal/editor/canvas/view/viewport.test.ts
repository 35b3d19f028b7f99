/*
 * Checks, in a real browser, which part of a page the editor shows when the page opens, is left
 * and is opened again. The helper open starts an editor with two pages of 390 by 844; the tests
 * then change the holder's width or margin as a panel would, and compare the visible area, or the
 * scale and the centre, with what they noted before. Layout settles after such a change, so
 * several checks poll.
 */
import '../../window/editor.css';
import '#styles/index.css';
import { beforeEach, expect, test } from 'vitest';
import { page as screen } from 'vitest/browser';
import { holds } from '#common/utils/geometry.ts';
import type { Role } from '#contract/records/ProjectRecord.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { centerOnPlace } from './page-layer.ts';

/**
 * Ends at 780 + 60 = 840, just inside the page height of 844.
 */
const foot = '<component type="QZ_Rectangle2" eid="a" cid="a" x="20" y="780" w="350" h="60"><settings></settings></component>';
const phone = (components = foot) =>
  `<component type="Page" w="390" h="844" overrideSize="true" sizeType="custom"><settings></settings><children>${components}</children></component>`;

beforeEach(async () => {
  localStorage.clear();
  await screen.viewport(900, 600);
});

async function open(role: Role = 'Owner') {
  const opened = await openTestEditor({ one: phone(), two: phone('') }, undefined, role);
  opened.editor.start();
  // True at any scale, as long as the visible area contains the full rectangle of the page.
  const isWhole = () => holds(opened.editor.areaAround(0), { x: 0, y: 0, width: 390, height: 844 });
  return { ...opened, isWhole };
}

test.each(['Owner', 'Editor', 'Reviewer'] as const)('who comes to a page with a size as its %s sees it whole', async (role) => {
  const { editor, pageOf, isWhole } = await open(role);
  expect(isWhole()).toBe(true);
  await editor.viewPage(pageOf('two'));
  expect(isWhole()).toBe(true);
});

test('a page with a size shows whole beside panels that open later, and comes back as one left it', async () => {
  const { editor, pageOf, isWhole } = await open();
  editor.canvas.holder.style.width = '300px';
  await expect.poll(isWhole).toBe(true);
  editor.canvas.holder.style.width = '';
  editor.zoomTo(2);
  editor.centerOn({ x: 200, y: 700 });
  const [scale, { x, y }] = [editor.SCALE, editor.viewCenter];
  await editor.viewPage(pageOf('two'));
  expect(isWhole()).toBe(true);
  editor.canvas.holder.style.width = '300px';
  await editor.viewPage(pageOf('one'));
  // A precision of -0.5 allows a difference below 10^0.5 / 2, about 1.58 page units, since
  // scrolling lands on whole pixels.
  const near = (value: number) => expect.closeTo(value, -0.5);
  const asLeft = [scale, { x: near(x), y: near(y) }];
  expect([editor.SCALE, editor.viewCenter]).toEqual(asLeft);
  // The sides still move while the window opens.
  for (const width of ['420px', '520px']) {
    // Each new width has to keep the scale and the centre, not the scroll offset.
    editor.canvas.holder.style.width = width;
    await expect.poll(() => [editor.SCALE, editor.viewCenter]).toEqual(asLeft);
  }
});

test('a page with a size to which a preview has led comes back as one left it, beside the panel that opens again', async () => {
  const { editor, pageOf } = await open();
  // The margin takes the room a side panel would, and the wait lets the sides settle before the
  // next step reads the view.
  const leaveRoom = async (width: number) => {
    editor.canvas.holder.style.marginLeft = `${width}px`;
    await editor.whenSidesRest();
  };
  editor.openNavBarContent('qzNavPagesBtn');
  await leaveRoom(256);
  await editor.viewPage(pageOf('two'));
  editor.zoomTo(0.8);
  const { x, y } = editor.viewCenter;
  await editor.viewPage(pageOf('one'));
  editor.showPreview();
  await leaveRoom(0);
  await editor.viewPage(pageOf('two'));
  editor.showEditor();
  await leaveRoom(256);
  const near = (value: number) => expect.closeTo(value, -0.5);
  await expect.poll(() => [editor.SCALE, editor.viewCenter]).toEqual([0.8, { x: near(x), y: near(y) }]);
});

test('the view goes to a place on a page that has only just grown so far', async () => {
  const board = `<component type="Page" w="0" h="0"><settings></settings><children>${foot}</children></component>`;
  const { editor } = await openTestEditor({ one: board });
  editor.start();
  const [component] = editor.page?.childComponents.data ?? [];
  const reach = [
    () => editor.centerOn({ x: 500, y: 6000 }),
    () => centerOnPlace(editor, 500, 9000),
    () => editor.showBox({ x: 400, y: 11_900, width: 200, height: 200 }),
  ].map((go, index) => {
    // The heights are 7000, 10000 and 13000, so each target lies beyond what the height before it
    // reached.
    if (component) component.esize = { width: 350, height: 7000 + 3000 * index };
    // Runs without an await after the growth, so the page must get its new size within the call;
    // centerOn does this through resizePageIfWaiting before it scrolls.
    go();
    return Math.round(editor.viewCenter.y / 100) * 100;
  });
  expect(reach).toEqual([6000, 9000, 12_000]);
});
