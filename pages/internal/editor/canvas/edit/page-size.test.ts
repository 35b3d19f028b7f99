/*
 * Checks that page sizes set through the edit manager show at once and survive undo, saving and
 * loading. Each test opens an editor on stored pages, changes sizes there, and compares the
 * resulting width; two tests open a second editor from what the first one saved.
 */
import { expect, test } from 'vitest';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { type SizeRecord, sizeSettingsOf, takeProjectSize } from '../../model/page-size.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { pressInDialog } from '../../testing/press.ts';

const phone = { sizeType: 'phone', origWidth: 390, origHeight: 844, autoResize: false };
/**
 * The right edge is at 1900 + 100 = 2000, far beyond the 390 of the phone, so the width tells
 * whether a page grows with its content.
 */
const wide = '<component type="QZ_Rectangle2" eid="r" cid="r" x="1900" y="0" w="100" h="50"></component>';
const page = `<component type="Page" w="700" h="700"><children>${wide}</children></component>`;

test.each([
  { name: 'the size of the project', project: phone, own: null, width: 390 },
  { name: 'a project whose pages grow', project: { ...phone, autoResize: true }, own: null, width: 2000 },
  { name: 'a size of its own', project: phone, own: { ...phone, sizeType: 'custom', origWidth: 200 }, width: 200 },
  { name: 'no size of its own', project: phone, own: { sizeType: 'sizeless' }, width: 2100 },
])('a page with $name is $width wide, also when it opens again', async ({ project, own, width }) => {
  const { editor, pages } = await openTestEditor({ a: page });
  editor.editManager.setProjectSize(project);
  // Null leaves the page without a call, so it follows the project; a sizeless record is still a
  // size of its own and overrides the phone.
  if (own) editor.editManager.setPageSize(own);
  expect(editor.canvas.pages.style.width).toBe(`${width}px`);
  await editor.saveProject();
  expect((await openTestEditor(pages, editor.getProjectXML())).editor.pageSize.width).toBe(width);
});

test('pages keep the sizes that they were stored with, also when one for all is undone here and there, and when the list is saved', async () => {
  const list = '<qzproject><page eid="a" pageName="A"></page></qzproject>';
  const { editor, pages } = await openTestEditor({ a: '<component type="Page" w="700" h="500"></component>' }, list);
  const theirs = new QZ_Project();
  // Stands in for another window: each record that is sent goes into a second project.
  const pagesizeSync = (record: SizeRecord) => takeProjectSize(theirs, record);
  Object.assign(qz_main, { rtc: { ...qz_main.rtc, pagesizeSync } });
  editor.editManager.setProjectSize(phone);
  expect([editor.pageSize.width, sizeSettingsOf(editor.page, theirs).origWidth]).toEqual([390, 390]);
  // Undo calls setProjectSize with the former values, which sends a record again, so the other
  // project must return to 700 too.
  QZ_ChangeManager.execUndo();
  expect([editor.pageSize.width, sizeSettingsOf(editor.page, theirs).origWidth]).toEqual([700, 700]);
  const saved = editor.getProjectXML();
  // Somebody else has undone it while this window was away.
  editor.editManager.setProjectSize({ sizeType: 'sizeless', autoResize: true });
  editor.loadProjectXML(saved);
  expect(editor.pageSize.width).toBe(700);
  expect((await openTestEditor(pages, saved)).editor.pageSize.width).toBe(700);
});

test('the reset asks, and then pages grow with their content', async () => {
  const { editor } = await openTestEditor({ a: '' });
  editor.editManager.setProjectSize(phone);
  editor.editManager.setPageSize(phone);
  // Both run together because the reset waits for the answer in the dialog; awaiting it first
  // would never reach the press.
  await Promise.all([editor.editManager.resetPageSizeSettings(), pressInDialog('Reset')]);
  // The reset also passes null to setPageSize, which clears the override set above.
  expect([editor.pageSize, editor.page?.overrideSize]).toEqual([editor.smallestPage, false]);
});
