/*
 * Tries the page panel in a real browser, with the page setup and grid features on a canvas. The
 * tests work the controls as a user would and then compare the settings of project and page. They
 * cover a project with one page, one with several, and the way back and forth through undo and
 * redo.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { canvasAtHand } from '../../testing/canvas-at-hand.ts';
import { pressInDialog } from '../../testing/press.ts';
import { grid } from '../grid/feature.ts';
import { pageSetup } from './feature.ts';

/**
 * Locators look for their element only when they are used, so they can be made before there is a
 * canvas.
 */
const panel = screen.getByRole('complementary', { name: 'Properties' });
const device = panel.getByRole('combobox', { name: 'Device' });

async function openPagePanel() {
  await screen.viewport(1280, 800);
  const canvas = await canvasAtHand(pageSetup, grid);
  // Empty functions take the place of these three methods, so that changes of size and background
  // can call them without a connection.
  Object.assign(qz_main.rtc as object, { pagesizeSync: () => {}, bgSync: () => {}, sectionSync: () => {} });
  return canvas;
}

test('with nothing selected one chooses the device of the page; the only page is not asked about others', async () => {
  const { editor, add } = await openPagePanel();
  await device.selectOptions('Phone');
  // The only page passes its size on to the project, so the project is where the choice has to
  // show up.
  expect(editor.projectObj).toMatchObject({ sizeType: 'phone', origWidth: 390 });
  const { holder, area } = editor.canvas;
  expect(area.clientHeight).toBeLessThan(holder.clientHeight);

  // Measured before something is selected: the panel then changes from page to rectangle, and the
  // canvas must not change its width with it.
  const { width } = holder.getBoundingClientRect();
  editor.selectItems([await add('QZ_Rectangle2')]);
  await expect.element(panel.getByRole('heading', { name: 'Rectangle' })).toBeVisible();
  expect(holder.getBoundingClientRect().width).toBe(width);
});

test('of several pages the one on show changes, until it is to be so for all', async () => {
  const { editor, page } = await openPagePanel();
  // A second page is what makes the panel write to the page instead of the project; the redraw
  // lets the panel take note of it.
  Object.assign(QZ_PagePool.addNewPage(), { pageName: 'Next' });
  editor.redraw();
  await device.selectOptions('Tablet');
  expect([page.overrideSize, editor.pageSize.width, editor.projectObj?.sizeType]).toEqual([true, 834, undefined]);
  await panel.getByRole('button', { name: 'Use for all pages' }).click();
  await pressInDialog('Continue');
  // The change follows the dialog's answer asynchronously, so the values are polled. The width
  // stays 834, but now comes from the project.
  await expect.poll(() => [page.overrideSize, editor.pageSize.width, editor.projectObj?.sizeType]).toEqual([false, 834, 'tablet']);
});

test('each change of the page is one step, which undo takes back and redo makes again', async () => {
  const { editor, page } = await openPagePanel();
  const next = Object.assign(QZ_PagePool.addNewPage(), { pageName: 'Next' });
  editor.redraw();
  const colour = panel.getByLabelText('Page colour', { exact: true });
  // Gives false for the colour while the page has no background of its own, so a change from own
  // to shared is seen as well.
  const state = () => [editor.pageSize.width, page.overrideBackground && page.backgroundColor, editor.grid?.type];
  const changes = [
    () => device.selectOptions('Phone'),
    () => colour.fill('fff3e0').then(() => userEvent.keyboard('{Enter}')),
    () => panel.getByRole('button', { name: 'Mesh' }).click(),
    async () => {
      // Size and background both differ from the project by now, so there are two such buttons;
      // the first belongs to the device.
      await panel.getByRole('button', { name: 'Use for all pages' }).first().click();
      await pressInDialog('Continue');
      await expect.poll(() => page.overrideSize).toBe(false);
    },
  ];
  // Holds the state before the first change and after each of the four, five in all. Undo must
  // pass through them backwards from the fourth, redo forwards from the second.
  const states = [[...state(), page.overrideSize]];
  for (const change of changes) {
    await change();
    states.push([...state(), page.overrideSize]);
  }
  expect(states.at(-1)).toEqual([390, '#FFF3E0', 'mesh', false]);
  const replay = (keys: string) => userEvent.keyboard(keys).then(() => [...state(), page.overrideSize]);
  for (const before of states.slice(0, -1).toReversed()) expect(await replay('{Control>}z{/Control}')).toEqual(before);
  for (const after of states.slice(1)) expect(await replay('{Control>}y{/Control}')).toEqual(after);
  expect(next.overrideSize).toBe(false);
});
