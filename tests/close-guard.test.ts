/*
 * Drives the running application through ways of leaving unsaved work behind: closing a window,
 * logging out, or a restart right after typing. The first two tests cut the editor off before they
 * draw, so that the change stays unsaved and the question has to come up. What follows each answer
 * is then checked: the window stays or closes, the work can still be saved, or the text is there
 * when the project or file is opened again.
 */
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_BYOC } from '#editor/components/web/QZ_BYOC.ts';
import { closeWindow, pressToClose } from './harness/close-window.ts';
import { cutOff } from './harness/cut-off.ts';
import { Hand } from './harness/Hand.ts';
import { openNewFile } from './harness/open-file.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { shareApplication } from './harness/share-application.ts';
import type { Application } from './harness/start-application.ts';
import { typeInField } from './harness/type-in-field.ts';

test('a page whose changes cannot be saved closes only when the user agrees', async () => {
  const app = await shareApplication();
  const { editor } = await openProject(app);
  const draw = () => editor.evaluate(async () => void (await qz_main.editorController?.createComponent('QZ_Rectangle2', 40, 40)));
  await cutOff(editor);
  await draw();
  const question = editor.getByText('Project is not saved.');

  // Cancel must keep both the window and the unsaved change, or the second closing would not ask
  // again.
  await closeWindow(editor);
  await question.waitFor();
  await editor.getByRole('button', { name: 'Cancel' }).click();
  // Without this wait, the question of the first round could still satisfy the wait in the second.
  await question.waitFor({ state: 'detached' });

  await closeWindow(editor);
  await question.waitFor();
  await pressToClose(editor.getByRole('button', { name: 'Close', exact: true }));
  await expect.poll(() => editor.isClosed()).toBe(true);
});

test('logging out waits for the answer about unsaved work, and after Cancel the work can be saved', async () => {
  const app = await shareApplication();
  const { editor, user } = await openProject(app);
  const dashboard = await app.signIn(user);
  const draw = () => editor.evaluate(async () => void (await qz_main.editorController?.createComponent('QZ_Rectangle2', 40, 40)));
  await dashboard.getByRole('navigation', { name: 'Spaces' }).waitFor();
  // `call` hands over `qz_main` as `this`, which a function fetched by `Reflect.get` would
  // otherwise lack.
  const logOut = () => dashboard.evaluate(() => Reflect.get(qz_main, 'logoutSession').call(qz_main));

  const reconnect = await cutOff(editor);
  await draw();
  // Not awaited yet: logging out ends only once the question is answered, which happens on the
  // next line, so waiting here would hang.
  const refused = logOut();
  await editor.getByRole('button', { name: 'Cancel' }).click();
  await refused;
  await reconnect();
  await editor.evaluate(() => qz_main.editorController?.saveProject());
  await expect.poll(() => editor.evaluate(() => qz_main.editorController?.changedPages.length)).toBe(0);

  await cutOff(editor);
  await draw();
  // Nobody awaits this call, so if it fails, for instance because the dashboard navigates away
  // meanwhile, the rejection has to be caught here or Vitest would report it as unhandled.
  logOut().catch(() => {});
  await editor.getByText('Project is not saved.').waitFor();
  // Who presses the window's X meanwhile is asked nothing else, and the answer is that to the logging out.
  await closeWindow(editor);
  await pressToClose(editor.getByRole('button', { name: 'Close', exact: true }));
  await dashboard.getByText('This computer holds work that was never saved.').waitFor();
  await dashboard.getByRole('button', { name: 'Log out' }).click();
  await app.page('signin');
});

/** Each answers how the next start comes back to it. */
const places: { where: string; open(app: Application): Promise<{ editor: Page; again(): Promise<Page> }> }[] = [
  {
    where: 'a project without a connection',
    async open(app) {
      const { editor, user, project } = await openProject(app);
      await cutOff(editor);
      return { editor, again: () => openEditor(app, user, project) };
    },
  },
  {
    where: 'a file',
    async open(app) {
      // Looks up the first page when it is called, which is after the restart, not when the file
      // was first opened.
      const again = async () => {
        await (app.pages[0] as Page).getByRole('button', { name: 'Open', exact: true }).click();
        return app.page('editor');
      };
      return { editor: await openNewFile(app, join(app.profileFolder, 'plan.wire')), again };
    },
  },
];

test('whoever closes a file and says "Save" has the code of an open form in it', async () => {
  const app = await shareApplication();
  await app.page('signin');
  const path = join(app.profileFolder, 'shop.wire');
  const editor = await openNewFile(app, path);
  await editor.evaluate(async () => {
    const editor = qz_main.editorController;
    const block = (await editor?.createComponent('QZ_BYOC', 200, 200)) as unknown as QZ_BYOC;
    // `void` drops the result, so `evaluate` does not wait for the form to open; the wait for the
    // textarea does.
    void (await editor?.use('byocController'))?.openBYOCeditor(block);
  });
  await editor.locator('dialog textarea').waitFor();
  await typeInField(editor, '<p>Half a thought</p>');
  await closeWindow(editor);
  await pressToClose(editor.getByRole('alertdialog').getByRole('button', { name: 'Save', exact: true }));
  await expect.poll(() => editor.isClosed()).toBe(true);
  await app.ask(app.pages[0] as Page, 'openWindow', `editor.html?${new URLSearchParams({ file: path })}`);
  // Attached is enough: the words must be in the component's frame, whether in sight or not.
  await (await app.page('editor')).frameLocator('.qzWFCompCls iframe').getByText('Half a thought').waitFor({ state: 'attached' });
});

test.each(places)('who types in $where while the system ends the application finds every letter again', async ({ open }) => {
  const app = await shareApplication();
  await app.page('signin');
  const { editor, again } = await open(app);
  const hand = new Hand(editor);
  await hand.draw('r', [60, 60], [360, 260]);
  await hand.press('Enter');
  // 43 characters at 30 ms each take about 1.3 seconds. The restart follows at once, without
  // leaving the text or saving, so the last letters are most at risk, and the exact match at the
  // end fails if one is lost.
  await editor.keyboard.type('The quick brown fox jumps over the lazy dog', { delay: 30 });
  await app.restart();
  await app.page('signin');
  await (await again()).locator('.qzWFCompCls').getByText('The quick brown fox jumps over the lazy dog', { exact: true }).waitFor();
});
