/*
 * Draws in project files on this machine and checks what they keep: a password, the trash, a font,
 * revisions. `draw` and `components` act inside the editor window, while `app.ask` sends a request
 * to the application from one of its pages, for instance to read an entry of the project. Where a
 * test opens a file again, it first waits until the work is saved, takes the query of the window's
 * address, closes the window and has a page that is still open ask for a new one with that query.
 */
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { glimpse } from './harness/glimpse.ts';
import { openNewFile } from './harness/open-file.ts';
import { shareApplication } from './harness/share-application.ts';

const components = (editor: Page) => editor.locator('.qzWFCompCls').count();
/**
 * The function runs in the browser, so it reaches the editor through the global `qz_main`. Without
 * a controller the optional call does nothing, and a later wait for the component would then time
 * out.
 */
const draw = (editor: Page) => editor.evaluate(() => qz_main.editorController?.createComponent('QZ_Rectangle2', 40, 40));

test('a project of this machine is drawn on, protected, saved and opened again', async () => {
  const app = await shareApplication({ signedIn: true });
  const editor = await openNewFile(app, join(app.profileFolder, 'plan.wire'));
  await draw(editor);
  await editor.getByRole('button', { name: 'plan.wire' }).click();
  await editor.getByRole('menuitem', { name: 'Protect with password…' }).click();
  await editor.getByLabel('Password', { exact: true }).fill('secret');
  await editor.getByLabel('Password again').fill('other');
  await editor.getByRole('button', { name: 'Protect' }).click();
  // The two entries differ on purpose. The message has to be closed with OK before the second
  // field can be corrected, and the first field keeps its text.
  await editor.getByText('Password keys do not match').waitFor();
  await editor.getByRole('button', { name: 'OK' }).click();
  await editor.getByLabel('Password again').fill('secret');
  await glimpse(editor, 'File is encrypted', () => editor.getByRole('button', { name: 'Protect' }).click());
  // The button goes once nothing is unsaved. Closing earlier could leave a file without the
  // password or the rectangle.
  await expect.poll(() => editor.getByRole('button', { name: 'Save Changes' }).count()).toBe(0);
  const { search } = new URL(editor.url());
  await editor.close();

  // The editor is closed by now, so the request for a new window has to come from another page of
  // the application.
  const [first] = app.pages as [Page];
  await app.ask(first, 'openWindow', `editor.html${search}`);
  const again = await app.page('editor');
  await again.getByRole('textbox').fill('secret');
  await again.getByRole('button', { name: 'Open file' }).click();
  await again.locator('.qzWFCompCls').waitFor();
  await expect.poll(() => components(again)).toBe(1);
});

test('a deleted page lies in the trash of its file, and comes back with what was on it', async () => {
  const app = await shareApplication();
  const editor = await openNewFile(app, join(app.profileFolder, 'plan.wire'));
  await draw(editor);
  await editor.evaluate(async () => {
    // The page is taken before the dialog adds another one, so that the page with the rectangle is
    // deleted and not the new one.
    const { page } = qz_main.editorController ?? {};
    const pageController = await qz_main.editorController?.use('pageController');
    await pageController?.openAddPageDialog();
    // `deletePage` is not awaited, because its confirmation is pressed only after this `evaluate`
    // has returned.
    if (page) void pageController?.deletePage(Object.assign(page, { pageName: '<Cart> & "more"' }));
  });
  await editor.getByRole('button', { name: 'Delete', exact: true }).click();
  const restore = editor.getByRole('button', { name: 'Restore' });
  await restore.hover();
  // The name is escaped twice in the trash: the opening angle bracket becomes `&lt;` and then
  // `&amp;lt;`. After the restore the name must read as before, so both layers have to be undone.
  await expect
    .poll(() => app.ask(editor, 'readProjectText', 'trash.xml'))
    .toMatch(/^<trash><page eid=".+" creator="" name="&amp;lt;Cart&amp;gt; /);
  await restore.click();
  await editor.locator('.qzWFCompCls').waitFor();
  await expect.poll(() => editor.evaluate(() => qz_main.editorController?.page?.pageName)).toBe('<Cart> & "more"');
  // An emptied trash keeps its root element, so the entry is compared as a whole.
  await expect.poll(() => app.ask(editor, 'readProjectText', 'trash.xml')).toBe('<trash></trash>');
});

test('a project file keeps an uploaded font', async () => {
  const app = await shareApplication({ signedIn: true });
  const editor = await openNewFile(app, join(app.profileFolder, 'brand.wire'));
  await editor.keyboard.press('b');
  await editor.locator('.is-drawing').click();
  await editor.getByLabel('Font family').click();
  // The wait starts before the click, as the event could otherwise pass unheard.
  const chooser = editor.waitForEvent('filechooser');
  await editor.getByRole('button', { name: 'Upload font' }).click();
  await (await chooser).setFiles('node_modules/@fontsource/lora/files/lora-latin-400-normal.woff2');
  await editor.getByRole('button', { name: /^lora-latin/ }).click();
  await editor.evaluate(() => qz_main.editorController?.saveProject());
  const { search } = new URL(editor.url());
  await editor.close();

  await app.ask(app.pages[0] as Page, 'openWindow', `editor.html${search}`);
  const again = await app.page('editor');
  // A font face can be registered without its data. The status `loaded` shows that the bytes were
  // found in the file and could be read.
  await again.waitForFunction(() => [...document.fonts].some(({ family, status }) => family.includes('lora-latin') && status === 'loaded'));
});

test('revisions and the trash of a file are there when it opens again; what is deleted for good takes its revisions along', async () => {
  const app = await shareApplication();
  const editor = await openNewFile(app, join(app.profileFolder, 'plan.wire'));
  await draw(editor);
  const { pageid, id } = await editor.evaluate(async () => {
    const { page } = qz_main.editorController ?? {};
    const revision = await (await qz_main.editorController?.use('revisionController'))?.addRevision('<1> & "2"');
    const pageController = await qz_main.editorController?.use('pageController');
    await pageController?.openAddPageDialog();
    await qz_main.revisionController?.addRevision('Empty');
    if (page) void pageController?.deletePage(Object.assign(page, { pageName: 'Cart' }));
    // The spread makes a plain object of the revision, which can be carried out of the browser;
    // its two ids later form the path of the revision's text.
    return { ...revision };
  });
  await glimpse(editor, 'is in the trash', () => editor.getByRole('button', { name: 'Delete', exact: true }).click());
  await editor.evaluate(() => qz_main.editorController?.saveProject());
  const { search } = new URL(editor.url());
  await editor.close();

  await app.ask(app.pages[0] as Page, 'openWindow', `editor.html${search}`);
  const again = await app.page('editor');
  // `globalThis.` matters here: the check may run before the page's script has defined `qz_main`,
  // and a bare name would throw then.
  await again.waitForFunction(() => globalThis.qz_main?.editorController?.pageloaded);
  const revisionText = () => app.ask(again, 'readProjectText', `revisions/${pageid}/${id}.xml`);
  await again.getByRole('button', { name: 'Revisions' }).click();
  await again.getByRole('button', { name: 'Empty' }).waitFor();
  // The page is still in the trash at this point, and its revision must still be readable with the
  // rectangle in it.
  await expect.poll(revisionText).toContain('QZ_Rectangle2');
  await again.getByRole('button', { name: 'Pages', exact: true }).click();
  for (const name of ['Trash', 'Cart', 'Delete for good']) await again.getByRole('button', { name }).click();
  // `exact` is needed, since names otherwise match in part and "Delete for good" contains
  // "Delete".
  await again.getByRole('button', { name: 'Delete', exact: true }).click();
  await again.getByText('The trash is empty').waitFor();
  await expect.poll(revisionText).toBeFalsy();
});
