/*
 * Tests two menus of the editor's windows through what they change: the state of another window,
 * and the scale of a preview. The results are polled, as windows and zoom follow a press with some
 * delay.
 */
import { expect, test } from 'vitest';
import { openProject } from './harness/open-project.ts';
import { shareApplication } from './harness/share-application.ts';

test('the Windows menu of an editor restores a minimised dashboard, and the editor stays open', async () => {
  const app = await shareApplication({ signedIn: true });
  const dashboard = await app.page('dashboard');
  const { editor } = await openProject(app);
  await app.ask(dashboard, 'setWindowBounds', { state: 'minimized' });
  await editor.getByRole('button', { name: 'Windows', exact: true }).click();
  await editor.getByRole('menuitemcheckbox', { name: 'Checkout redesign', checked: true }).waitFor();
  // The press must bring back the dashboard without closing the window it was made in.
  await editor.getByRole('menuitemcheckbox', { name: 'Dashboard' }).click();
  await expect.poll(async () => (await app.ask(dashboard, 'getWindowBounds')).state).toBe('normal');
  expect(editor.isClosed()).toBe(false);
});

test('a preview has a menu of its own, which zooms', async () => {
  const { editor } = await openProject(await shareApplication({ signedIn: true }));
  await editor.getByRole('button', { name: 'Play', exact: true }).click();
  // Hands back the unfinished poll, so the inner await works the menu and the outer one waits for
  // the scale. Minus must undo Plus exactly.
  const zoom = async (name: string) => {
    await editor.getByRole('button', { name: 'Project', exact: true }).click();
    await editor.getByRole('menuitem', { name }).click();
    return expect.poll(() => editor.evaluate(() => qz_main.editorController?.SCALE));
  };
  await (await zoom('Zoom 100%')).toBe(1);
  await (await zoom('Zoom Plus')).toBeGreaterThan(1);
  await (await zoom('Zoom Minus')).toBe(1);
});
