/*
 * Keys and drags go to an editor in a real browser, and what then stands on the page is compared,
 * by its words or its boxes.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import '#styles/index.css';
import { canvasAtHand } from '../../testing/canvas-at-hand.ts';

test('letters are tools, also after something was placed; Enter writes in that', async () => {
  const { editor, page, drag } = await canvasAtHand();
  await editor.drawThisComp('QZ_Button2');
  await drag({ x: 100, y: 120 });
  await userEvent.keyboard('r');
  await expect.poll(() => editor.compMode).toBe('QZ_Rectangle2');
  await drag({ x: 100, y: 220 });
  await userEvent.keyboard('{Enter}menu{Escape}');
  expect(page.childComponents.data.map((component) => Reflect.get(component, 'text'))).toEqual(['Button', 'menu']);
});

test('who draws before the code of a tool is there has drawn with it', async () => {
  const { editor, page, drag } = await canvasAtHand();
  let finishLoading = () => {};
  const isLoaded = new Promise<void>((resolve) => {
    finishLoading = resolve;
  });
  const load = editor.newComponent.bind(editor);
  // The component is held back until `finishLoading`, so the whole drag falls into the time in
  // which `drawThisComp` still waits.
  editor.newComponent = async (type) => {
    await isLoaded;
    return load(type);
  };
  const drawn = editor.drawThisComp('QZ_Rectangle2');
  await drag({ x: 100, y: 120 }, { x: 180, y: 140 }, { x: 300, y: 170 });
  finishLoading();
  await drawn;
  // From the press at 100, 120 to the last point at 300, 170 it is 200 by 50. The point between
  // leaves no trace.
  expect(page.childComponents.data.map(({ x, y, width, height }) => [x, y, width, height])).toEqual([[100, 120, 200, 50]]);
});
