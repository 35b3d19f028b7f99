/*
 * Takes a wireframe out of the editor in several forms and brings others in, then checks that
 * people with fewer rights can export too. The first test builds a screen from known nodes, so
 * that their places and words can be found again in the outline, the prompt and the clipboard;
 * what it copied last is pasted as components of the page. It then imports three texts in turn,
 * and what a later one shows depends on the screen that an earlier one left. The second test
 * changes the rights through the service and exports from two other windows.
 */
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { openProject } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { openTogether } from './harness/open-together.ts';
import { shareApplication } from './harness/share-application.ts';

test('a sign-up screen leaves for a page, for Figma and for whoever writes the code, and one that was written comes in', async () => {
  const green = await sharp({ create: { width: 300, height: 200, channels: 3, background: '#2f6b4f' } })
    .png()
    .toBuffer();
  // The positions and sizes return in the exports: the checkbox at x 16, y 310 with w 358 and h 24
  // is written as "at 16,310 size 358x24". It has no property for its state and is expected as
  // checked.
  const nodes = [
    { id: 'bar', type: 'appbar', x: 0, y: 0, w: 390, h: 56, props: { title: 'Join us' } },
    { id: 'photo', type: 'image', x: 16, y: 72, w: 358, h: 140, props: { src: `data:image/png;base64,${green.toString('base64')}` } },
    { id: 'name', type: 'input', x: 16, y: 230, w: 358, h: 64, props: { label: 'Name', placeholder: 'Ada Lovelace' } },
    { id: 'news', type: 'checkbox', x: 16, y: 310, w: 358, h: 24, props: { text: 'Send me news' } },
    { id: 'go', type: 'button', x: 16, y: 350, w: 358, h: 44, props: { text: 'Sign up' } },
  ];
  const app = await shareApplication();
  const { editor } = await openProject(app, [
    `<component type="QZ_Wireframe_ID" eid="w" cid="w" x="40" y="20" w="390" h="872"><settings>
      <property name="wireframeData" type="String">${encodeDocument({ version: 1, nodes, device: 'phone' })}</property></settings></component>`,
  ]);
  await editor.waitForFunction(() => qz_main.editorController?.pageloaded);
  // Works on the component that the page holds now, looked up anew at each call, since pasting in
  // between may change the selection.
  const select = () =>
    editor.evaluate(() => {
      const { editorController } = qz_main;
      const wireframe = editorController?.page?.getComponentByCID('w');
      if (wireframe) editorController?.selectItems([wireframe]);
    });
  const clipboard = async () => {
    await editor.getByText('✓ Copied to clipboard').waitFor();
    return editor.evaluate(() => navigator.clipboard.readText());
  };
  await select();
  const panel = editor.getByRole('complementary', { name: 'Properties' });
  await panel.getByRole('button', { name: 'Export', exact: true }).click();
  const pick = async (name: RegExp) => {
    await editor.getByRole('dialog').getByRole('button', { name }).click();
    await editor.getByRole('dialog').getByRole('button', { name: 'Back', exact: true }).waitFor();
  };
  const preview = editor.getByRole('textbox', { name: 'Preview' });
  const back = editor.getByRole('button', { name: 'Back', exact: true });
  await pick(/^Outline/);
  await expect
    .poll(async () => (await preview.inputValue()).split('\n'))
    .toContain('- Checkbox [checkbox] at 16,310 size 358x24: Send me news (checked)');
  await back.click();
  await pick(/^Prompt/);
  await expect.poll(() => preview.inputValue()).toContain('Text input [input] at 16,230 size 358x64: Name | Ada Lovelace');
  await back.click();
  await pick(/^Figma plugin/);
  await expect.poll(async () => JSON.parse(await clipboard())).toMatchObject({ type: 'FRAME', width: 390 });
  await back.click();
  await pick(/^Wireframe project/);
  const copied = await clipboard();
  await editor.keyboard.press('Escape');

  // The function runs in the page and cannot see variables of the test, so the copied text is
  // passed as an argument. The event is sent to the body and bubbles, so that listeners further up
  // receive it as well.
  await editor.evaluate((text) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', text);
    document.body.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  }, copied);
  // Gives name and text of each component, such as "QZ_Text Sign up". Not every component has a
  // text, so it is read by Reflect.get, and trim() removes the space that would be left.
  const pasted = () =>
    editor.evaluate(() => {
      const all = qz_main.editorController?.page?.childComponents.data ?? [];
      return all.map((component) => `${component.NAME} ${Reflect.get(component, 'text') ?? ''}`.trim());
    });
  await expect.poll(pasted).toEqual(expect.arrayContaining(['QZ_TextInput2 Ada Lovelace', 'QZ_CheckBox2 Send me news', 'QZ_Text Sign up']));

  await select();
  await panel.getByRole('button', { name: 'Import', exact: true }).click();
  const dialog = editor.getByRole('dialog', { name: 'Import a wireframe' });
  const read = async (text: string) => {
    await dialog.getByRole('textbox').fill(text);
    await dialog.getByRole('button', { name: 'Continue' }).click();
  };
  // A text without a wireframe raises an alert but leaves the dialog open, so the next text is
  // filled into the same box.
  await read('no wireframe');
  await dialog.getByRole('alert').waitFor();
  const title = { type: 'heading', x: 16, y: 20, w: 300, h: 40, text: 'Opening hours' };
  // Words ahead of the JSON must not disturb the reading. Of the two nodes one has an unknown
  // type, so it is named as left out and the count is 1. "Tablet" is understood despite its
  // capital and gives 834 × 1112.
  await read(`Here it is:\n${JSON.stringify({ device: 'Tablet', title: 'Hours', nodes: [title, { type: 'hologram', x: 0, y: 0 }] })}`);
  await expect.poll(() => dialog.locator('p[role=status]').textContent()).toBe('1 widgets · Tablet 834 × 1112 · "Hours"');
  await dialog.getByText('Left out, as there are no such widgets: hologram.').waitFor();
  await dialog.locator('.document-preview svg').waitFor();
  await dialog.getByRole('button', { name: 'Replace the screen' }).click();
  await editor.locator('#w').getByText('Opening hours').waitFor();

  await panel.getByRole('button', { name: 'Import', exact: true }).click();
  await read('<form><h2>Book a table</h2><label>Guests <select><option>Two</option></select></label><button>Book</button></form>');
  // The form names no device, so it takes the size of the screen it is to replace, which is the
  // tablet from the import before. This only holds because that import was confirmed.
  await expect.poll(() => dialog.locator('p[role=status]').textContent()).toContain('Tablet 834 × 1112');
  await dialog.getByRole('button', { name: 'Replace the screen' }).click();
  await editor.locator('#w').getByText('Two').waitFor();

  // A whole page is as wide as a browser's window, whatever stands here.
  await panel.getByRole('button', { name: 'Import', exact: true }).click();
  await read('<!doctype html><html><body><main><h1>Two tables left</h1><button style="float:right">Reserve</button></main></body></html>');
  await expect.poll(() => dialog.locator('p[role=status]').textContent()).toContain('Desktop 1280 × 800');
});

test('a Reviewer and a visitor whom the owner lets export take a screen along', async () => {
  const nodes = [{ id: 'go', type: 'button', x: 16, y: 20, w: 140, h: 40, props: { text: 'Sign up' } }];
  const { app, grace, user, project, member } = await openTogether('Reviewer', [
    `<component type="QZ_Wireframe_ID" eid="w" cid="w" x="40" y="20" w="390" h="872"><settings>
      <property name="wireframeData" type="String">${encodeDocument({ version: 1, nodes, device: 'phone' })}</property></settings></component>`,
  ]);
  // The owner's changes are made directly at the service, without a window. The Reviewer's open
  // page learns of them later, so the test waits until its own copy of the rights allows the
  // export.
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  await projects.updateCollaborator(user, project.id, member.username, 'Reviewer', { canExportData: true });
  await grace.waitForFunction(() => qz_main.editorController?.projectObj?.sharePerm?.canExportData);
  await projects.updateProjectPublic(user, { id: project.id, share: true }, null);
  const visitor = await openStranger();
  // The address of the service ends with a slash, so the path is appended without one.
  await visitor.goto(`${await app.serviceUrl()}view/${project.id}`);
  for (const window of [grace, visitor]) {
    // The button is looked for within the wireframe itself and not in the Properties panel, which
    // the first test used as an editor.
    await window.locator('#w').getByRole('button', { name: 'Export' }).click();
    await window
      .getByRole('dialog')
      .getByRole('button', { name: /^Outline/ })
      .click();
    const preview = window.getByRole('textbox', { name: 'Preview' });
    await expect.poll(() => preview.inputValue()).toBe('- Button [button] at 16,20 size 140x40: Sign up');
  }
});
