import '#styles/index.css';
import { expect, test } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { itemsOf } from '../../components/base/items.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { canvasAtHand } from '../../testing/canvas-at-hand.ts';
import { preview } from '../preview/feature.ts';
import { choices } from './feature.ts';

test('who plays ticks check boxes and chooses options, and back in the editor all is as it was stored', async () => {
  await screen.viewport(1280, 800);
  const { add, page, sent } = await canvasAtHand(preview, choices);
  const boxes = [
    await add('QZ_CheckBox', { x: 20, y: 20 }),
    await add('QZ_CheckBox2', { x: 20, y: 60 }),
    await add('QZ_SketchCheckBox', { x: 20, y: 100 }),
  ];
  const lists = [await add('QZ_CheckboxGroup2', { x: 20, y: 160 }), await add('QZ_RadioGroup', { x: 20, y: 260 })];
  const chosen = () => lists.map((list) => itemsOf(list as never).flatMap(({ isSelected, index }) => (isSelected ? [index] : [])));
  const drawn = () => boxes.map(({ element }) => element.innerHTML);
  const [before, stored] = [drawn(), page.formXML()];

  await screen.getByRole('button', { name: 'Play' }).click();
  const press = ({ element }: QZ_Component, item = 0) => {
    const [around, inside] = [element, element.querySelector(`[data-item="${item}"]`) ?? element].map((each) =>
      each.getBoundingClientRect(),
    );
    if (!around || !inside) throw new Error('Nothing to press');
    return userEvent.click(element, { position: { x: 9, y: inside.top - around.top + inside.height / 2 } });
  };
  for (const box of boxes) await press(box);
  for (const list of lists) await press(list, 2);
  expect(chosen()).toEqual([[0, 2], [2]]);
  await expect.poll(() => drawn().map((each, index) => each !== before[index])).toEqual([true, true, true]);
  await press(boxes[0] as QZ_Component);
  await press(lists[0] as QZ_Component);
  expect(chosen()).toEqual([[2], [2]]);
  await expect.poll(() => drawn()[0]).toBe(before[0]);

  await userEvent.keyboard('{Escape}');
  await expect.poll(drawn).toEqual(before);
  expect([chosen(), page.formXML(), QZ_ChangeManager.getCHANGED(), sent]).toEqual([[[0], [0]], stored, false, []]);
});
