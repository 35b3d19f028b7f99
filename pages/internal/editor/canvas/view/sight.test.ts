/*
 * Checks, on a page with two components far apart, that one out of sight is hidden until the
 * canvas scrolls to it or its own position moves into the drawn area.
 */
import '../../window/editor.css';
import { expect, test } from 'vitest';
import { openTestEditor } from '../../testing/openTestEditor.ts';

const box = (eid: string, x: number, y: number) =>
  `<component type="QZ_Rectangle2" eid="${eid}" cid="${eid}" x="${x}" y="${y}" w="50" h="50"><settings><property name="text" type="String">${eid}</property></settings></component>`;
const stored = `<component type="Page" w="0" h="0"><settings></settings><children>${box('near', 10, 10)}${box('far', 10, 9000)}</children></component>`;

test('what is far from the view is drawn when the view or a change comes near it', async () => {
  const { editor } = await openTestEditor({ page: stored });
  editor.start();
  // A hidden component gives false in place of its text.
  const shown = () => editor.page?.childComponents.data.map(({ element }) => element.checkVisibility() && element.textContent?.trim());
  expect(shown()).toEqual(['near', false]);

  editor.canvas.holder.scrollBy({ top: 8800, behavior: 'instant' });
  // The scroll event that moves the drawn area comes later, hence the polling.
  await expect.poll(shown).toEqual([false, 'far']);

  const near = editor.page?.getComponentByCID('near');
  // Nothing scrolls here: the new position alone must bring it back.
  if (near) near.y = 8900;
  await expect.poll(shown).toEqual(['near', 'far']);
});
