/*
 * Checks in a test editor, with a real controller on qz_main, that closing a dialog with its
 * button frees the place for another.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { QZ_Powerup } from '#common/records/catalogue.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { projectAnswers } from './host/project.ts';
import { PowerupController } from './PowerupController.ts';

test('a power-up opens a dialog again after its user has closed one', async () => {
  const { editor } = await openTestEditor({ one: '' });
  Object.assign(qz_main, { powerupController: new PowerupController(editor) });
  const powerup = { id: 'p', name: 'Dice', installationid: 'i', pageURL: `${location.origin}/dice/` } as QZ_Powerup;
  const open = () => projectAnswers.openModal({ powerup } as never);
  for (let times = 0; times < 2; times++) {
    // The second call meets the dialog of the first and fails. In the next round the first call
    // succeeds only if closing has cleared what the controller remembered of the old dialog.
    expect([open(), open()]).toMatchObject([{ status: 'success' }, { status: 'fail' }]);
    await expect.element(page.getByRole('dialog', { name: 'Dice' })).toBeVisible();
    await page.getByRole('button', { name: 'Close' }).click();
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  }
});
