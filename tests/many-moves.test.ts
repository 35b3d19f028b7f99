/*
 * Two people work in one project while one of them moves, duplicates, deletes and restores
 * hundreds or thousands of components at once. Each test reduces the state of a window to one
 * text, of places or of whole XML, and compares these between the windows. Changes follow each
 * other without waiting for the service, so that they overlap on the way.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { closeWindow } from './harness/close-window.ts';
import { expectSame } from './harness/expect-same.ts';
import { rectangles } from './harness/open-project.ts';
import { openTogether } from './harness/open-together.ts';

const count = 5000;
/** The places of all components in one text: those that were moved by hand besides stand out. */
const places = (page: Page) =>
  page.evaluate(() => qz_main.editorController?.page?.childComponents.data.map(({ x, y }) => `${x} ${y}`).join());

test('thousands that are moved at once, and moved back or by others before the service has them all, lie the same for everybody', async () => {
  const { ada, grace } = await openTogether('Editor', rectangles(count));
  // A point 8 px inside the first component: the drag has to start on one, not on the empty page.
  const first = await ada.evaluate(() => {
    const { x, y } = qz_main.editorController?.page?.childComponents.data[0]?.element.getBoundingClientRect() ?? { x: 0, y: 0 };
    return { x: x + 8, y: y + 8 };
  });
  const dragAll = async () => {
    await ada.keyboard.press('Control+a');
    await ada.mouse.move(first.x, first.y);
    await ada.mouse.down();
    await ada.mouse.move(first.x + 60, first.y + 45, { steps: 4 });
    await ada.mouse.up();
  };
  const before = await places(ada);

  await dragAll();
  expect(await places(ada)).not.toBe(before);
  await ada.keyboard.press('Control+z');
  expect(await places(ada)).toBe(before);
  await ada.keyboard.press('Control+Shift+z');
  await grace.evaluate(() => {
    const [, second] = qz_main.editorController?.page?.childComponents.data ?? [];
    if (second) qz_main.editorController?.selectItems([second]);
  });
  // Grace moves one component while the 5000 places of Ada's redo may still be on their way.
  await grace.keyboard.press('ArrowDown');
  await expectSame(ada, grace, places);
  // Two windows could also agree because the redo was lost, so the places must differ from the
  // start.
  expect(await places(ada)).not.toBe(before);

  const shared = await places(ada);
  await ada.keyboard.press('Control+a');
  await ada.keyboard.press('ArrowRight');
  const moved = await places(ada);
  expect(moved).not.toBe(shared);
  // The window is closed right after the key, with the moves hardly sent. Grace must get them all,
  // and her reload shows that the service has kept them.
  await closeWindow(ada);
  await expect.poll(() => places(grace)).toBe(moved);
  await grace.reload();
  await expect.poll(() => places(grace)).toBe(moved);
});

test('hundreds that are duplicated, deleted and brought back at once are the same for everybody', async () => {
  const { ada, grace } = await openTogether('Editor', rectangles(600));
  const texts = (page: Page) =>
    page.evaluate(() => qz_main.editorController?.page?.childComponents.data.map(({ e2xml }) => e2xml.formXML()).join());
  const size = (page: Page) => page.evaluate(() => qz_main.editorController?.page?.childComponents.size());
  await ada.keyboard.press('Control+a');
  await ada.keyboard.press('Control+d');
  // The 600 and their 600 copies.
  await expect.poll(() => size(grace)).toBe(1200);
  await ada.keyboard.press('ArrowRight');
  await expectSame(ada, grace, texts);
  await ada.keyboard.press('Control+a');
  await ada.keyboard.press('Delete');
  await expect.poll(() => size(grace)).toBe(0);
  await ada.keyboard.press('Control+z');
  // Before they are on their way, the line is cut.
  await ada.evaluate(() => void qz_main.rtc?.socket?.io.engine.close());
  // This change is made on top of the undo while the connection is down. After it is back, 1200
  // means that nothing was lost and nothing was added twice.
  await ada.keyboard.press('ArrowDown');
  await expect.poll(() => size(grace)).toBe(1200);
  await expectSame(ada, grace, texts);
});
