import { expect, test } from 'vitest';
import { cutOff } from './harness/cut-off.ts';
import { openProject } from './harness/open-project.ts';
import { startApplication } from './harness/start-application.ts';

test('a page whose changes cannot be saved closes only when the user agrees', async () => {
  const app = await startApplication();
  const { editor } = await openProject(app);
  // Playwright would answer the browser's own question.
  editor.on('dialog', () => {});
  const browser = await editor.context().newCDPSession(editor);
  const draw = () => editor.evaluate(async () => void (await qz_main.editorController?.createComponent('QZ_Rectangle2', 40, 40)));
  await cutOff(editor);
  await draw();
  const question = editor.getByText('Project is not saved.');

  void browser.send('Page.close');
  await question.waitFor();
  await editor.getByRole('button', { name: 'Cancel' }).click();
  await question.waitFor({ state: 'detached' });

  void browser.send('Page.close');
  await question.waitFor();
  await editor.getByRole('button', { name: 'Close', exact: true }).click();
  await expect.poll(() => editor.isClosed()).toBe(true);
});

test('logging out waits for the answer about unsaved work, and after Cancel the work can be saved', async () => {
  const app = await startApplication();
  const { editor, user } = await openProject(app);
  const dashboard = await app.signIn(user);
  editor.on('dialog', () => {});
  const draw = () => editor.evaluate(async () => void (await qz_main.editorController?.createComponent('QZ_Rectangle2', 40, 40)));
  await dashboard.getByRole('navigation', { name: 'Spaces' }).waitFor();
  const logOut = () => dashboard.evaluate(() => Reflect.get(qz_main, 'logoutSession').call(qz_main));

  const reconnect = await cutOff(editor);
  await draw();
  const refused = logOut();
  await editor.getByRole('button', { name: 'Cancel' }).click();
  await refused;
  await reconnect();
  await editor.evaluate(() => qz_main.editorController?.saveProject());
  await expect.poll(() => editor.evaluate(() => qz_main.editorController?.changedPages.length)).toBe(0);

  await cutOff(editor);
  await draw();
  logOut().catch(() => {});
  await editor.getByRole('button', { name: 'Close', exact: true }).click();
  await dashboard.getByText('This computer holds work that was never saved.').waitFor();
  await dashboard.getByRole('button', { name: 'Log out' }).click();
  await app.page('signin');
});
