/*
 * Walks through the life of a page in the editor: its size, background and grid, its master, its
 * revisions, its status on the workflow board, and its way through the trash and back. In the long
 * test one window acts and a co-editor's window, running on the same service, is read, so most
 * checks cover the sharing along with the feature. That test is one chain: the page made early on
 * is drawn on, restored, moved over the board, deleted and brought back, and later checks count on
 * what earlier steps left. The short test imports a template into a project with phone-sized
 * pages.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { openEditor, openProject } from './harness/open-project.ts';
import { shareApplication } from './harness/share-application.ts';
import { typeInField } from './harness/type-in-field.ts';

/**
 * The id serves as both eid and cid, and the last test finds the drawn box by it, as #head.
 */
const box = (id: string, y: number) =>
  `<component type="QZ_Rectangle2" eid="${id}" cid="${id}" x="40" y="${y}" w="300" h="120"></component>`;
const press = (editor: Page, name: string) => editor.getByRole('button', { name, exact: true }).click();

test('a co-editor sees size, background, grid, master and statuses; a page passes through the trash, and a revision comes back', async () => {
  const app = await shareApplication();
  const { editor: one, user, project } = await openProject(app, [box('head', 40)]);
  const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const two = await openEditor(second, user, project);
  // This is the co-editor's page. Size and background are read from its style attribute while the
  // other window changes them.
  const paper = two.locator('#qzPageContainer');

  await press(one, 'Pages');
  await press(one, 'Page size and background');
  await one.getByLabel('Size of all pages').selectOption('phone');
  await expect.poll(() => paper.getAttribute('style')).toContain('width: 390px');
  await one.getByLabel('A size of its own').check();
  await one.getByLabel('Size of this page').selectOption('custom');
  await one.getByLabel('Background of all pages', { exact: true }).fill('FFEEDD');
  await one.keyboard.press('Tab');
  // The two lookaheads let width and colour stand in any order but ask for both in the same style.
  // FFEEDD is written there as 255, 238, 221.
  await expect.poll(() => paper.getAttribute('style')).toMatch(/^(?=.*width: 1280px)(?=.*255, 238, 221)/);
  await press(one, 'Done');
  await press(one, 'Grid and snapping');
  await one.getByRole('dialog').getByRole('button', { name: 'Mesh', exact: true }).click();
  await two.locator('#qzGrid').waitFor();
  await press(one, 'Done');

  await press(one, 'Add page');
  // The name holds characters that mean something in markup, and it must come through tree, board
  // and trash unchanged. Some locators below give just '<Cart>', which matches as a part of the
  // whole name.
  await typeInField(one, '<Cart> & "more"');
  await one.keyboard.press('Enter');
  await press(one, 'Page size and background');
  await one.getByLabel('Size of all pages').selectOption('sizeless');
  await press(one, 'Cancel');
  // Cancel has to put back the size that was in force before the dialog was opened, phone, and not
  // keep the sizeless that was just chosen.
  await expect.poll(() => one.getByLabel('Size of all pages').inputValue()).toBe('phone');
  await press(one, 'Done');
  await press(two, 'Pages');
  await press(two, 'Page pictures');
  await two.getByRole('treeitem', { name: '<Cart>' }).click();
  await press(one, 'Select Master');
  await one.getByRole('dialog').getByRole('treeitem', { name: 'First' }).click();
  await press(one, 'Use as master');
  // The co-editor shows one page but has two loaded, because the master is needed as well.
  await expect.poll(() => two.evaluate(() => qz_main.editorController?.loadedPages.length)).toBe(2);

  // The kind is passed as an argument because the inner function runs in the browser and cannot
  // see the variables of the test.
  const draw = (kind: string) => one.evaluate((kind) => void qz_main.editorController?.createComponent(kind, 60, 240), kind);
  const kinds = () => two.evaluate(() => qz_main.editorController?.page?.childComponents.data.map(({ NAME }) => NAME));
  await draw('QZ_Circle2');
  await press(one, 'Revisions');
  await press(one, 'New revision');
  await typeInField(one, 'Only a circle');
  await one.keyboard.press('Enter');
  await one.getByRole('button', { name: 'Only a circle' }).click();
  await draw('QZ_Button2');
  await expect.poll(kinds).toEqual(['QZ_Circle2', 'QZ_Button2']);
  await press(one, 'Preview');
  await press(one, 'Compare');
  await press(one, 'The page as it is now');
  await one.locator('.revision-faded .qzWFCompCls').first().waitFor();
  await one.getByRole('dialog').getByRole('button', { name: 'Restore' }).click();
  // The revision was made when only the circle was there, so restoring it removes the button drawn
  // afterwards, in the co-editor's window too.
  await expect.poll(kinds).toEqual(['QZ_Circle2']);

  await press(one, 'Pages');
  // The picture of a page counts as shown when its naturalWidth, which is 0 until an image has
  // loaded, rises above 0.
  await press(one, 'All pages');
  // The picture is taken on the first machine, after the save.
  await expect
    .poll(() =>
      two
        .locator('.pages-picture img')
        .last()
        .evaluate((image: HTMLImageElement) => image.naturalWidth),
    )
    .toBeGreaterThan(0);
  await press(two, 'All pages');
  await Promise.all([press(one, 'Workflow'), press(two, 'Workflow')]);
  const column = (editor: Page, name: string) => editor.getByRole('region', { name });
  await column(one, 'Unassigned').getByRole('listitem').first().dragTo(column(one, 'In Progress'));
  await column(two, 'In Progress').getByRole('button', { name: '<Cart>' }).first().waitFor();
  // The drop point is 10 pixels from the left edge of Not Started, and Completed ends up in front
  // of it. A new status such as Parked goes to the end.
  await column(one, 'Completed')
    .locator('header')
    .dragTo(column(one, 'Not Started'), { targetPosition: { x: 10, y: 100 } });
  await press(one, 'Add status');
  await one.getByLabel('Name of the status').fill('Parked');
  await one.keyboard.press('Enter');
  await expect
    .poll(() => two.locator('.qzBoardNameViewCls').allInnerTexts())
    .toEqual(['Unassigned', 'Completed', 'Not Started', 'In Progress', 'Approved Design', 'Implemented Design', 'Parked']);

  await press(one, 'Sitemap');
  await one.getByRole('dialog').getByRole('button', { name: 'First', exact: true }).click();
  await one.getByLabel('Notes').fill('Needs a <logo>\nand a menu');
  await one.getByLabel('Status', { exact: true }).selectOption({ label: 'Parked' });
  await press(one, 'Choose icon');
  await one.getByRole('dialog', { name: 'Icons' }).getByLabel('home', { exact: true }).first().click();
  await press(one, 'Save');
  await column(two, 'Parked').getByRole('button', { name: 'First' }).first().waitFor();
  // The co-editor may see the new status before this dialog is gone, so its closing is waited for
  // separately.
  await one.getByLabel('Notes').waitFor({ state: 'detached' });
  await press(two, 'Sitemap');
  await two.getByRole('dialog').getByRole('button', { name: 'First', exact: true }).click();
  await expect.poll(() => two.getByLabel('Notes').inputValue()).toBe('Needs a <logo>\nand a menu');
  await two.locator('#firstW .kind-glyph').waitFor();
  await one.locator('#qzSiteMapExportBtn').click();
  await press(one, 'Download');
  // The whole folder is compared, so a second download or another file name would fail as well.
  await expect.poll(() => readdirSync(join(app.profileFolder, 'downloads'))).toEqual(['Checkout redesign-sitemap.png']);
  await one.keyboard.press('Escape');
  await press(one, 'Open First');

  await one.getByRole('treeitem', { name: '<Cart>' }).click({ button: 'right' });
  await one.getByRole('menuitem', { name: 'Delete' }).click();
  await press(one, 'Delete');
  // The co-editor must first lose the page; otherwise its return further down would prove nothing.
  await two.getByRole('button', { name: 'Open <Cart>' }).waitFor({ state: 'detached' });
  await press(one, 'Trash');
  await one.getByRole('dialog').getByRole('button', { name: '<Cart> & "more"' }).click();
  await one.locator('.qz-dialog-footer').getByRole('button', { name: 'Restore' }).click();
  await press(two, 'Open <Cart> & "more"');
  await expect.poll(kinds).toEqual(['QZ_Circle2']);

  // The page comes back from the trash with its drawing and also with the link to its master.
  await expect.poll(() => two.evaluate(() => qz_main.editorController?.page?.masterPage)).toBe('first');

  await press(two, 'Activity');
  await two.getByRole('button', { name: 'added the status' }).waitFor();
  await press(two, 'Add note');
  await typeInField(two, 'Ready for <review>');
  await two.keyboard.press('Enter');
  await two.getByRole('listitem').getByText('Ready for <review>').waitFor();
  await two.getByLabel('Category').selectOption('page');
  // The filter has to leave exactly one entry: the added status and the note belong to other
  // categories.
  await expect
    .poll(() => two.getByRole('list', { name: 'Entries' }).getByRole('listitem').allInnerTexts())
    .toEqual([expect.stringContaining('created the page')]);
});

test('a template that is larger than its page gets a page of its own, also for who plays', async () => {
  const { editor } = await openProject(await shareApplication(), [box('head', 40)]);
  await press(editor, 'Pages');
  await press(editor, 'Page size and background');
  await editor.getByLabel('Size of all pages').selectOption('phone');
  await press(editor, 'Done');
  await press(editor, 'Templates');
  await editor.getByRole('searchbox', { name: 'Search templates' }).fill('landing');
  await editor.locator('.store-templates').getByText('Product landing page').click();
  await press(editor, 'Import');
  // All pages are set to phone, yet the imported page is 1280 pixels wide, so it carries a size of
  // its own.
  await expect.poll(() => editor.locator('#qzPageContainer').getAttribute('style')).toContain('width: 1280px');
  await press(editor, 'Play');
  await press(editor, 'Pages');
  await editor.getByRole('treeitem', { name: 'First' }).click();
  // While playing, the box of the first page must still be there: the template was added as
  // another page and did not replace it.
  await editor.locator('#head').waitFor();
  await editor.getByRole('treeitem', { name: 'Product landing page' }).click();
  await editor.locator('.qzWFCompCls').getByText('Plan in minutes').waitFor();
});
