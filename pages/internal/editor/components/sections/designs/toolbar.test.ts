/*
 * Drives the quick toolbar of design frames in a real browser. The tests select frames, press
 * buttons by their exact names, and then read both the frames and the length of the page's undo
 * list.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { control, editor, openPanels, select, toolbar } from '#editor/testing/panels-at-hand.ts';
import type { QZ_DesignFrame_ID } from './QZ_DesignFrame_ID.ts';

const press = (name: string) => toolbar.getByRole('button', { name, exact: true }).click();

test('the first frame says for all whether they are transparent, in one step', async () => {
  await openPanels();
  if (!editor.showQuickSettings) editor.toggleQuickSettings();
  const frames = await select('DesignFrame_ID', { fillAlpha: 0 }, { fillAlpha: 1 });
  const alphas = () => frames.map((frame) => Reflect.get(frame, 'fillAlpha'));
  await press('Transparent');
  expect(alphas()).toEqual([1, 1]);
  await press('Transparent');
  // The first frame decides for both: its 0 turned all to 1 before, and its 1 now turns all to 0.
  // Two presses on two frames make 2 steps, not 4.
  expect([...alphas(), editor.page?.undo.length]).toEqual([0, 0, 2]);
});

test.each([
  ['49', '400', 'Width should be atleast 50px'],
  ['wide', '10', 'Width should be atleast 50px'],
  ['400', '49', 'Height should be atleast 50px'],
])('a size of %s by %s is refused, and can be mended', async (width, height, refusal) => {
  await openPanels();
  if (!editor.showQuickSettings) editor.toggleQuickSettings();
  const [frame] = (await select('DesignFrame_ID', { text: 'Party' })) as unknown as [QZ_DesignFrame_ID];
  await press('Size');
  await page.getByRole('menuitem', { name: 'Custom size…' }).click();
  await control('Width', toolbar).fill(width);
  await control('Height', toolbar).fill(height);
  await press('Apply');
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent(refusal);
  await page.getByRole('button', { name: 'OK' }).click();
  await control('Width', toolbar).fill('300');
  await control('Height', toolbar).fill('200');
  await press('Apply');
  // The refused try has left no step behind, so the mended size is the only one. The text goes
  // from 'Party' to 'Design' with it.
  expect([frame.designWidth, frame.designHeight, frame.text, editor.page?.undo.length]).toEqual([300, 200, 'Design', 1]);
});
