import { expect, test } from 'vitest';
import { page as window } from 'vitest/browser';
import { openTestEditor } from '../../testing/openTestEditor.ts';

const pageWith = (text: string) =>
  `<component type="Page"><settings></settings><children><component type="QZ_Rectangle2" eid="r" cid="r">
  <settings><property name="text" type="String">${text}</property></settings></component></children></component>`;

/** One editor for all: of several with the same project, the first keeps the drafts. */
const { editor, pages, pageOf } = await openTestEditor({ first: pageWith(''), a: pageWith('saved') });

test.each([
  { saved: 'saved', answer: null, shows: 'unsaved', isChanged: true },
  { saved: 'by another', answer: 'Take my version', shows: 'unsaved', isChanged: true },
  { saved: 'by another', answer: 'Cancel', shows: 'by another', isChanged: false },
])('over "$saved", unsaved work and the answer $answer show "$shows"', async ({ saved, answer, shows, isChanged }) => {
  const page = pageOf('a');
  pages.a = pageWith('saved');
  page.remove();
  await editor.loadPage(page);
  await editor.drafts?.keep(page, pageWith('unsaved'));

  page.remove();
  pages.a = pageWith(saved);
  const loading = editor.loadPage(page);
  if (answer) await window.getByRole('button', { name: answer }).click();
  await loading;
  expect([Reflect.get(page.getComponentByID('r') ?? {}, 'text'), page.changed]).toEqual([shows, isChanged]);
  await editor.saveProject();
  // Tests that ran before in this browser may have left drafts of their own pages.
  expect((await editor.drafts?.list())?.filter(({ eid }) => eid === 'a')).toEqual([]);
});
