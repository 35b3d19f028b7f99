/*
 * Playwright drives the editor through exporting a design to code, while a scripted model gives
 * the answers. A test sets the answer, presses the button that writes, and then looks at the
 * result: in the code field, in the preview frame, in a second user's window or in the downloads
 * folder. The model callback reads the test's variable at each request, so a new answer has to be
 * assigned before the press that asks for it. The picture test also uploads a file first and reads
 * which addresses the application has opened in the system browser.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { unzipSync } from 'fflate';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { QZ_BuildFileModeManager } from '#contract/managers/QZ_BuildFileModeManager.ts';
import type { Scripted } from '#service/ai/model/startTestModel.ts';
import { glimpse } from './harness/glimpse.ts';
import { openProject } from './harness/open-project.ts';
import { openTogether } from './harness/open-together.ts';
import { shareApplication } from './harness/share-application.ts';
import { shareModel } from './harness/share-model.ts';
import { startSystemBrowser } from './harness/system-browser.ts';
import { typeInField } from './harness/type-in-field.ts';

/**
 * One id serves as both eid and cid, so a test can find the component on the canvas as `#id`. The
 * text goes into the XML unescaped and must hold no markup characters.
 */
const component = (type: string, id: string, place: string, text: string) =>
  `<component type="${type}" eid="${id}" cid="${id}" ${place}><settings><property name="text" type="String">${text}</property></settings></component>`;

/**
 * The title gets a second property by replacing the first `</settings>`. The page which the model
 * later returns names no font, so a loaded Caveat in the preview can come only from this setting.
 */
const form = [
  component('QZ_Text', 'title', 'x="40" y="40" w="300" h="40"', 'Sign in').replace(
    '</settings>',
    '<property name="fontType" type="String">caveat</property></settings>',
  ),
  component('QZ_TextInput2', 'mail', 'x="40" y="100" w="300" h="40"', 'Email'),
  component('QZ_Button2', 'go', 'x="40" y="160" w="300" h="44"', 'Continue'),
];

/**
 * The handler changes the label, so a click shows whether scripts run in the preview. The classes
 * have no stylesheet beside them, which makes the colour of the button a test of Tailwind.
 */
const page = `<!doctype html><html><head><title>Sign in</title></head><body class="p-8"><button class="bg-green-700 text-white" onclick="this.textContent='Pressed'">Continue</button></body></html>`;

test('a form becomes Flutter and its page Tailwind, which is tried, kept, renamed, written again and deleted', async () => {
  // A function rather than a text, wrapped once more where the model is shared, so that assigning
  // `script` later changes what the model says next.
  let script: () => Scripted = () => "import 'package:flutter/material.dart';\n\nclass SignIn {\n  go() {\n    start();\n  }\n}";
  const model = await shareModel(() => script());
  const app = await shareApplication({ settings: { QZ_AI: model.url } });
  const { editor } = await openProject(app, form);
  const button = (name: string) => editor.getByRole('button', { name, exact: true });
  const choose = (name: string) => editor.getByRole('menuitem', { name, exact: true }).click();
  const code = editor.getByRole('textbox', { name: 'Source code' });
  // The button is found by the start of its name, because the name goes on with the present
  // choice, as in "Framework: React".
  const chooseType = async (words: string) => {
    await editor.getByRole('button', { name: /^Framework/ }).click();
    await editor.getByPlaceholder('Search frameworks').fill(words);
    await editor.keyboard.press('Enter');
  };
  // This click brings the focus to the canvas, so that Control+a takes all components. The right
  // click then lands on one of the selected, and the export covers the whole form.
  await editor.locator('#go').click();
  await editor.keyboard.press('Control+a');
  await editor.locator('#go').click({ button: 'right' });
  await choose('Export to code');
  // Only the name counts, not what else its row says.
  await chooseType('re');
  await button('Framework: React').waitFor();
  await chooseType('flut');
  await editor.getByLabel('Name of the code file').fill('Sign-in form');
  await button('Write the code').click();
  await expect.poll(() => code.textContent()).toContain('class SignIn');
  // Positions are counted from the corner of the selection: the field at 40,100 less the title's
  // 40,40 gives 0,60, and the button at 40,160 gives 0,120. JSON.stringify writes line breaks as
  // `\n`, so `.*` can run across what were separate lines.
  expect(JSON.stringify(model.asked.at(-1)?.messages.at(-1))).toMatch(/Text input 0,60 300x40 .*Email.*Button 0,120.*Continue.*Flutter/);
  await code.getByText('go() {').click();
  // End puts the caret right behind the opening brace, where the editor marks it and its partner.
  await editor.keyboard.press('End');
  await expect.poll(() => code.locator('.cm-matchingBracket').allTextContents()).toEqual(['{', '}']);
  await editor.keyboard.press('Control+Shift+[');
  // textContent joins the lines without breaks. The first closing brace belongs to the folded
  // `go`, the second to the class, which stays open.
  await expect.poll(() => code.textContent()).toMatch(/class SignIn {\s+go\(\) {…}}/);

  script = () => page;
  await button('New code file').click();
  await choose('A whole page…');
  await chooseType('tailw');
  await button('Write the code').click();
  await expect.poll(() => code.textContent()).toContain('bg-green-700');
  // The second pass looks for "Continue" again after the first has turned it into "Pressed", so
  // the preview must start afresh when it is reopened.
  for (const _again of [1, 2]) {
    await button('Preview').click();
    const shown = editor.frameLocator('iframe[title=Preview]');
    await shown.getByRole('button', { name: 'Continue' }).click();
    await shown.getByRole('button', { name: 'Pressed' }).waitFor();
    // White comes from `text-white`. The button is found without a name here, since its label has
    // changed by now.
    await expect.poll(() => shown.getByRole('button').evaluate((pressed) => getComputedStyle(pressed).color)).toBe('rgb(255, 255, 255)');
    // The callback runs inside the frame, so `document` is that of the preview. A font that is
    // declared but not yet loaded has another status, and the poll goes on.
    const fonts = () => shown.locator('body').evaluate(() => Array.from(document.fonts, ({ family, status }) => `${family} ${status}`));
    await expect.poll(fonts).toContain('Caveat loaded');
    await button('Code').last().click();
  }
  const openMenu = button('File menu');
  await openMenu.click();
  await choose('Download');
  // A file that is not there yet reads as an empty text, which keeps the poll waiting for the
  // download.
  await expect.poll(() => readFile(join(app.profileFolder, 'downloads', 'First.html'), 'utf8').catch(() => '')).toContain('Continue');

  const tree = editor.getByRole('tree', { name: 'Code files' });
  // The search is for the form's name while the page is the open file. Renaming from the menu has
  // to reach the open file, whatever the list is narrowed to.
  await editor.getByPlaceholder('Search files').fill('Sign-in');
  await openMenu.click();
  await editor.getByRole('menuitem', { name: 'Rename' }).click();
  await typeInField(editor, 'Whole page');
  await editor.keyboard.press('Enter');
  await editor.getByRole('heading', { name: 'Whole page' }).waitFor();
  // F2 opens the name for editing, Delete empties it and Enter hands in the empty name, which has
  // to be refused.
  for (const key of ['F2', 'Delete', 'Enter']) await editor.keyboard.press(key);
  await editor.getByRole('alertdialog', { name: 'File name cannot be empty' }).waitFor();
  await button('OK').click();
  await tree.getByRole('treeitem', { name: 'Sign-in form' }).click();
  // Moves the form one level in, below the page. The deletions at the end rely on this nesting.
  await editor.keyboard.press('Alt+ArrowRight');
  await expect.poll(() => tree.getByRole('treeitem', { name: 'Sign-in form' }).getAttribute('aria-level')).toBe('2');

  // The keys of the canvas rest.
  await editor.getByRole('heading', { name: 'Sign-in form' }).click();
  for (const key of ['Control+a', 'Delete']) await editor.keyboard.press(key);
  // Had the canvas taken Control+a and Delete, its three components would be gone.
  await expect.poll(() => editor.evaluate(() => qz_main.editorController?.page?.childComponents.size())).toBe(form.length);

  // A failed answer must leave the code that was there before, which is checked after the alert
  // has come.
  script = () => ({ status: 500, error: 'gone' });
  await openMenu.click();
  await choose('Write again');
  await editor.getByRole('alert').filter({ hasText: 'model' }).waitFor();
  await expect.poll(() => code.textContent()).toContain('class SignIn');
  await tree.getByRole('treeitem', { name: 'Whole page' }).click();
  // Each entry is the heading expected after one deletion. The page goes first, and the form
  // nested below it must survive that. After the second deletion no file is left to name, so the
  // empty entry skips the wait.
  for (const left of ['Sign-in form', '']) {
    await tree.getByRole('treeitem').first().click();
    await editor.keyboard.press('Delete');
    await button('Delete').click();
    if (left) await editor.getByRole('heading', { name: left }).waitFor();
  }
  await editor.getByText('No code files').waitFor();
});

test('a reviewer reads what an editor has written, while it grows', async () => {
  // Writing must still be under way when the reviewer reads the first words and the editor presses
  // Cancel.
  let script: Scripted = { begins: 'export default function Cart() {' };
  const model = await shareModel(() => script);
  const { ada, grace, user, project, app } = await openTogether('Reviewer', form, { QZ_AI: model.url });
  const files = (await app.service()).manager<QZ_BuildFileModeManager>('QZ_BuildFileModeManager', user);
  for (const window of [ada, grace]) await window.getByRole('button', { name: 'Code', exact: true }).click();
  // The reviewer's list is open and empty before the files are made, so they have to reach her
  // window without a reload.
  await grace.getByText('No code files').waitFor();
  const metadata = JSON.stringify({ convertType: 'ct_react', outline: 'Page' });
  for (const name of ['Shop', 'Till', 'Cart'])
    await files.createFile(user, { projectid: project.id, id: name, name, importtype: 'partpage', pageid: null, metadata });
  for (const window of [ada, grace]) await window.getByRole('treeitem', { name: 'Cart' }).click();
  const write = (window: Page) => window.getByRole('button', { name: 'Write the code' });
  await write(ada).click();
  const read = grace.getByRole('textbox', { name: 'Source code' });
  await read.getByText('function Cart').waitFor();
  await ada.getByRole('button', { name: 'Cancel' }).click();
  await write(ada).waitFor();
  // What had arrived before the cancel is not kept as the file's code. This text also shows that
  // her view is up to date before missing buttons are counted.
  await grace.getByText('This file has no code yet').waitFor();
  await expect.poll(() => write(grace).count()).toBe(0);
  // The file menu is missing as long as the file has no code. Further down, with code in it, she
  // opens that menu.
  for (const name of ['New code file', 'File menu', 'Prototype']) await expect.poll(() => grace.getByLabel(name).count()).toBe(0);

  // 202 lines: the opening, 200 calls and the end. CodeMirror draws just the lines near the
  // visible part, so the last line can be found only if the view has followed the text.
  script = `export default function Cart() {${'\n  buy();'.repeat(200)}\n} // all`;
  await write(ada).click();
  // The end stays in sight.
  await read.getByText('} // all').waitFor();
  await grace.getByRole('button', { name: 'File menu' }).click();
  const denied = 'Permission denied by project owner: To export';
  await glimpse(grace, denied, () => grace.getByRole('menuitem', { name: 'Download' }).click());
  // The first message has to be gone, or the second glimpse could take it for its own.
  await grace.getByText(denied).waitFor({ state: 'hidden' });
  // The click puts the focus into the code, so that the keys select and copy there.
  await read.getByText('} // all').click();
  await grace.keyboard.press('Control+a');
  await glimpse(grace, denied, () => grace.keyboard.press('Control+c'));

  // Two at once go under the third.
  const levels = (window: Page) =>
    window.getByRole('treeitem').evaluateAll((items) => items.map(({ ariaLabel, ariaLevel }) => `${ariaLabel} ${ariaLevel}`));
  // The open file, Cart, is selected already. Control adds Till to it, and dragging one of the two
  // moves both.
  await ada.getByRole('treeitem', { name: 'Till' }).click({ modifiers: ['Control'] });
  await ada.getByRole('treeitem', { name: 'Cart' }).dragTo(ada.getByRole('treeitem', { name: 'Shop' }));
  for (const window of [ada, grace])
    await expect.poll(() => levels(window)).toEqual(expect.arrayContaining(['Shop 1', 'Cart 2', 'Till 2']));
});

test('pictures of the project go along: into the preview, and into what is downloaded', async () => {
  // The relative path in this answer has to lead to a picture of the project, both in the preview
  // and in the archive.
  const model = await shareModel(() => '<!doctype html><html><body><img src="images/picture-1.png" alt="Shoe"></body></html>');
  const browser = await startSystemBrowser();
  const app = await shareApplication({ settings: { QZ_AI: model.url, ...browser.settings } });
  const { editor, user, project } = await openProject(app, [
    `<component type="QZ_ImageComp" eid="shoe" cid="shoe" x="40" y="40" w="200" h="150"><settings><property name="imageID" type="String">shoe</property></settings></component>`,
  ]);
  // The picture is 40 wide and its component 200, so a natural width of 40 shows that the real
  // file was loaded. An image that fails to load has a natural width of 0.
  const picture = await sharp({ create: { width: 40, height: 30, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  // The uid must equal the component's imageID, which is how the two are tied together.
  const fields = { project: project.id, uid: 'shoe', filename: 'shoe.png', mime: 'image/png' };
  await (await app.service()).upload(user, 'upload', fields, new Uint8Array(picture));
  const press = (name: string) => editor.getByRole('button', { name, exact: true }).last().click();
  const choose = async (name: string) => {
    await press('File menu');
    await editor.getByRole('menuitem', { name, exact: true }).click();
  };
  await press('Code');
  await press('New code file');
  await editor.getByRole('menuitem', { name: 'A whole page…' }).click();
  await press('Write the code');
  await press('Preview');
  const shown = editor.frameLocator('iframe[title=Preview]').getByRole('img');
  await expect.poll(() => shown.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(40);
  await press('Code');
  await choose('Copy code');
  await choose('Download');
  // A missing file counts as an empty archive. The second handler covers reading alone, so an
  // error while unpacking still rejects.
  const archive = () =>
    readFile(join(app.profileFolder, 'downloads', 'First.zip')).then(
      (file) => Object.entries(unzipSync(file)),
      () => [],
    );
  await expect.poll(async () => (await archive()).map(([name]) => name)).toEqual(['First.html', 'images/picture-1.png']);
  // Entry 1 is the picture, as a pair of name and bytes. The bytes must be those uploaded, not a
  // converted copy.
  expect((await archive())[1]?.[1]).toEqual(new Uint8Array(picture));
  // The space in the name matters: the address handed to the browser must hold
  // `first%20page.html`.
  const path = join(app.profileFolder, 'first page.html');
  // The answer has to be ready before the menu item opens the save dialog.
  await app.answer('showSaveDialog', path);
  await choose('Open in Visual Studio Code…');
  await expect.poll(() => readFile(path, 'utf8').catch(() => '')).toContain('<img');
  expect(await browser.next()).toBe(`vscode://file${encodeURI(path)}`);
  await choose('Open in a new window');
  expect(await browser.next()).toMatch(/^http:\/\/embed-\w+\.localhost/);
});
