/*
 * Drives the running application through crashes, writes by another program and closing windows,
 * and checks that unsaved drawing survives as `.project` entries in the profile's `drafts` folder.
 * The crash tests draw through the page's own controller, wait until a draft has appeared, and
 * only then crash, since before that there would be nothing to bring back. Afterwards they count
 * the components on the page. Editor state is read inside the page, files and drafts from disk, so
 * nearly every check polls until both have caught up.
 */
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { closeWindow, pressToClose } from './harness/close-window.ts';
import { glimpse } from './harness/glimpse.ts';
import { openNewFile } from './harness/open-file.ts';
import { soon } from './harness/patience.ts';
import { shareApplication } from './harness/share-application.ts';
import type { Application } from './harness/start-application.ts';
import { typeInField } from './harness/type-in-field.ts';

/**
 * Every rectangle lands on the same spot, so repeated draws show only in the count. Without a
 * controller the call does nothing and raises no error; the failure then appears in a later check.
 */
const draw = (editor: Page) => editor.evaluate(() => qz_main.editorController?.createComponent('QZ_Rectangle2', 40, 40));
/**
 * A count of 0 also holds on a page that has not drawn anything yet, so callers expecting 0 wait
 * for another sign first.
 */
const showsDrawn = (editor: Page, count = 1) => expect.poll(() => editor.locator('.qzWFCompCls').count()).toBe(count);
/**
 * A folder that cannot be read counts as empty, which lets polling start before the first draft
 * exists.
 */
const drafts = async (app: Application) =>
  (await readdir(join(app.profileFolder, 'drafts')).catch(() => [])).filter((name) => name.endsWith('.project'));
const isPutAside = (app: Application) => expect.poll(() => drafts(app)).toHaveLength(1);

test('after a crash what was drawn into a protected file is back, and lay nowhere in the clear', async () => {
  const app = await shareApplication({ signedIn: true });
  const path = join(app.profileFolder, 'plan.wire');
  const editor = await openNewFile(app, path);
  await editor.evaluate(async () => {
    // The key is set before saving, so the rectangle drawn afterwards has not been saved to the
    // file and can only come back from the draft.
    Object.assign(qz_main, { WIRE_ENCRYPTED: true, WIRE_ENCRYPT_KEY: 'secret' });
    await qz_main.editorController?.saveProject();
  });
  await draw(editor);
  await isPutAside(app);
  const [draft = ''] = await drafts(app);
  // The search covers the raw bytes, so even a readable entry name ending in `.xml` would fail it.
  expect((await readFile(join(app.profileFolder, 'drafts', draft))).includes('.xml')).toBe(false);

  await app.crash();
  await expect.poll(() => readdir(join(app.profileFolder, 'open-projects'))).toEqual([]);
  const first = await app.page('signin');
  await first.getByText('Quazel ended before this was saved').waitFor();
  await first.getByRole('button', { name: 'Open', exact: true }).click();
  const again = await app.page('editor');
  await again.getByRole('textbox').fill('secret');
  await glimpse(again, 'Your unsaved changes are back', () => again.getByRole('button', { name: 'Open file' }).click());
  await showsDrawn(again);
  await again.evaluate(() => qz_main.editorController?.saveProject());
  await expect.poll(() => drafts(app)).toEqual([]);
});

test('after a crash the start offers a project that never had a file', async () => {
  const app = await shareApplication({ signedIn: true });
  const first = await app.page('dashboard');
  await app.ask(first, 'openWindow', 'editor.html?new=wire');
  const editor = await app.page('editor');
  await editor.waitForFunction(() => qz_main.editorController?.pageloaded);
  // One byte is enough: only the path `images/cat` matters, first when fetched after the crash,
  // then inside the saved file.
  await app.ask(editor, 'storeProjectPicture', 'images/cat', new Uint8Array([7]));
  await draw(editor);
  await isPutAside(app);
  // Nor is anything lost that was drawn just before the question for its name.
  await draw(editor);
  await editor.keyboard.press('Control+s');
  await app.page('save-dialog');

  await app.crash();
  await (await app.page('signin')).getByRole('button', { name: 'Open', exact: true }).click();
  const again = await app.page('editor');
  // One rectangle was drawn before the draft appeared, the second just before Ctrl+S.
  await showsDrawn(again, 2);
  expect(await again.evaluate(async () => (await fetch(`${qz_main.fileProjDir}/images/cat`)).status)).toBe(200);
  const path = join(app.profileFolder, 'saved.wire');
  // The project has no path yet, so the answer must be in place before saving asks for one.
  await app.answer('showSaveDialog', path);
  await again.evaluate(() => qz_main.editorController?.saveProject());
  expect((await readFile(path)).includes('images/cat')).toBe(true);
  await expect.poll(() => drafts(app)).toEqual([]);
});

test('what another program has written into the file is replaced only by the user, and a crash loses neither version', async () => {
  const app = await shareApplication({ signedIn: true });
  const path = join(app.profileFolder, 'plan.wire');
  const editor = await openNewFile(app, path);
  // These bytes serve twice: as the other program's version, and as the size that a file with
  // drawings must exceed.
  const empty = await readFile(path);
  await draw(editor);
  await editor.evaluate(() => qz_main.editorController?.saveProject());
  await writeFile(path, empty);
  await draw(editor);
  await editor.evaluate(() => qz_main.editorController?.autoSaveFunc());
  await editor.getByText('Another program has changed “plan.wire”').waitFor();
  expect((await readFile(path)).equals(empty)).toBe(true);

  const copy = join(app.profileFolder, 'mine.wire');
  await app.answer('showSaveDialog', copy);
  await editor.keyboard.press('Control+s');
  await editor.getByRole('button', { name: 'Save a copy…' }).click();
  await expect.poll(async () => (await readFile(copy)).length).toBeGreaterThan(empty.length);
  await expect.poll(() => drafts(app)).toEqual([]);
  expect((await readFile(path)).equals(empty)).toBe(true);

  await draw(editor);
  await isPutAside(app);
  await writeFile(copy, empty);
  await app.crash({ files: [copy] });
  const theirs = await app.page('editor');
  await theirs.getByText('kept as a project of its own').waitFor();
  await showsDrawn(theirs, 0);
  await theirs.getByRole('button', { name: 'Open', exact: true }).click();
  // Rejecting while no page has `draft=` in its address makes this an attempt that can be
  // repeated.
  const mine = await soon(() => app.pages.find((page) => page.url().includes('draft=')) ?? Promise.reject(new Error('none')));
  // Three draws add up here: the one saved first, the one autosave held back, and the one made
  // after the copy was saved.
  await showsDrawn(mine, 3);
});

test('whoever closes a file with changes says what becomes of them', async () => {
  const app = await shareApplication({ signedIn: true });
  const path = join(app.profileFolder, 'plan.wire');
  const editor = await openNewFile(app, path);
  await draw(editor);
  await editor.locator('.qzWFCompCls').dblclick({ force: true });
  await typeInField(editor, 'Saved from within the text');
  await editor.keyboard.press('Control+s');
  await expect.poll(() => editor.evaluate(() => qz_main.editorController?.isUnsaved)).toBe(false);
  const saved = await readFile(path);
  await draw(editor);
  const answer = async (name: string) => {
    await closeWindow(editor);
    await pressToClose(editor.getByRole('alertdialog', { name: 'Project is not saved.' }).getByRole('button', { name, exact: true }));
  };
  // Cancel has to come first, because the second question needs the window still open.
  await answer('Cancel');
  expect((await readFile(path)).equals(saved)).toBe(true);
  await answer('Save');
  await expect.poll(() => editor.isClosed()).toBe(true);
  expect((await readFile(path)).length).toBeGreaterThan(saved.length);
  await expect.poll(() => drafts(app)).toEqual([]);
});
