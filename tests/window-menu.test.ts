import { expect, test } from 'vitest';
import { openProject } from './harness/open-project.ts';
import { startApplication } from './harness/start-application.ts';

test('the Windows menu of an editor restores a minimised dashboard, and the editor stays open', async () => {
  const app = await startApplication({ signedIn: true });
  const dashboard = await app.page('dashboard');
  const { editor } = await openProject(app);
  await app.ask(dashboard, 'setWindowBounds', { state: 'minimized' });
  await editor.getByRole('button', { name: 'Windows' }).click();
  await editor.getByRole('menuitemcheckbox', { name: 'Checkout redesign', checked: true }).waitFor();
  await editor.getByRole('menuitemcheckbox', { name: 'Dashboard' }).click();
  await expect.poll(async () => (await app.ask(dashboard, 'getWindowBounds')).state, { timeout: 10_000 }).toBe('normal');
  expect(editor.isClosed()).toBe(false);
});
