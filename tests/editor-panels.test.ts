/*
 * Works through the editor's side panels as a user does: elements are dragged or clicked onto a
 * page, and pages are added, named and deleted. `kinds` reads the components from the editor's
 * model and `rows` the visible tree of pages, so the tests compare both what is stored and what is
 * shown. The steps build on each other, and each waits for the state that the next one needs.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { openEditor, openProject } from './harness/open-project.ts';
import { save } from './harness/save.ts';
import { shareApplication } from './harness/share-application.ts';
import { typeInField } from './harness/type-in-field.ts';

/**
 * Gives undefined while no page is loaded, as right after a reload, so that a poll goes on instead
 * of failing.
 */
const kinds = (editor: Page) =>
  editor.evaluate(() => globalThis.qz_main?.editorController?.page?.childComponents.data.map(({ NAME }) => NAME));
const rows = (editor: Page) => editor.getByRole('treeitem').allInnerTexts();

test('a new user draws on a new page; the window shows it again when it is loaded anew', async () => {
  const app = await shareApplication();
  const { editor, user, project } = await openProject(app);
  await editor.getByRole('button', { name: 'Rectangle', exact: true }).dragTo(editor.locator('#qzPageArea'));
  await expect.poll(() => kinds(editor)).toEqual(['QZ_Rectangle2']);

  await editor.getByRole('button', { name: 'Pages', exact: true }).click();
  await editor.getByRole('button', { name: 'Add page' }).click();
  await typeInField(editor, 'Sign up');
  await editor.keyboard.press('Enter');
  // An empty list shows that the new page has taken the place of the one with the rectangle. The
  // circle must not be added before that page is loaded.
  await expect.poll(() => kinds(editor)).toEqual([]);
  await editor.waitForFunction(() => qz_main.editorController?.pageloaded);
  await editor.getByRole('button', { name: 'Elements', exact: true }).click();
  await editor.getByRole('button', { name: 'Circle', exact: true }).click();
  await expect.poll(() => kinds(editor)).toEqual(['QZ_Circle2']);
  await save(editor);
  await editor.reload();
  // The reload has to return to the second page, which was open, and not to the first of the
  // project.
  await expect.poll(() => kinds(editor)).toEqual(['QZ_Circle2']);

  await editor.getByRole('button', { name: 'Pages', exact: true }).click();
  await editor.getByRole('treeitem', { name: 'First' }).click({ button: 'right' });
  await editor.getByRole('menuitem', { name: 'Delete' }).click();
  await editor.getByRole('button', { name: 'Delete', exact: true }).click();
  await expect.poll(() => rows(editor)).toEqual(['Sign up']);
  // The row leaves the tree at once, but the next window reads the project's data. The test waits
  // for the name to go from there before it closes this one.
  await expect.poll(() => editor.evaluate(() => qz_main.editorController?.projectObj?.data)).not.toContain('First');
  await editor.close();
  const next = await openEditor(app, user, project);
  await next.getByRole('button', { name: 'Pages', exact: true }).click();
  await expect.poll(() => rows(next)).toEqual(['Sign up']);
});
