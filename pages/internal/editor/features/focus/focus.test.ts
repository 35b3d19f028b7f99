/*
 * Checks in a real browser page that entering focus mode does not take the keyboard from someone
 * who is already writing in the component.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { isTextField } from '#common/utils/focus.ts';
import type { QZ_Kanban_ID } from '../../powerups/kanban/QZ_Kanban_ID.ts';
import { openPowerUp, storedPowerUp } from '../../testing/open-power-up.ts';
import { FocusController } from './FocusController.ts';

test('who has begun to write in a component while the code of focus mode was loading goes on there', async () => {
  const { editor, powerUp: kanban } = await openPowerUp<QZ_Kanban_ID>(storedPowerUp('QZ_Kanban_ID', 'text', ''));
  kanban.beginWriting();
  await expect.poll(() => isTextField(document.activeElement)).toBe(true);
  await userEvent.keyboard('Half a ');
  // Entered between two halves of a sentence, as when the code arrives late. The halves make one
  // card title only if the text field keeps the focus.
  new FocusController(editor).enter(kanban);
  await userEvent.keyboard('thought{Enter}');
  await expect.poll(() => kanban.document?.columns[0]?.cards.map(({ title }) => title)).toEqual(['Half a thought']);
  expect(editor.focusMode).toBe(true);
});
