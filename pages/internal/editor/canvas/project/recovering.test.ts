/*
 * Runs draft recovery in one shared test editor. The cases put drafts by hand into
 * `editor.drafts.left`, call `recoverDrafts` or `resumeEdits`, and then check which text the pages
 * show or which drafts are left. The page pool outlives each case, so new pages are found by
 * comparing with those that were there before.
 */
import { expect, test } from 'vitest';
import { page as window } from 'vitest/browser';
import type { Edit } from '#contract/rooms/edits.ts';
import { pages as pagesOfProject } from '../../features/pages/feature.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { recoverDrafts, resumeEdits } from './recovering.ts';

const pageWith = (text: string) =>
  `<component type="Page"><settings></settings><children><component type="QZ_Rectangle2" eid="r" cid="r">
  <settings><property name="text" type="String">${text}</property></settings></component></children></component>`;

/** One editor for all: of several with the same project, the first keeps the drafts. */
const { editor, pages, pageOf } = await openTestEditor({ a: '' }, undefined, undefined, undefined, { features: [pagesOfProject] });

/** As versions have written it that took the digest of a text of any length at once. */
const digestOf = async (text: string) => new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))).toHex();
/** A page of more than a million letters. */
const long = ' '.repeat(2 ** 20);

test.each([
  { saved: 'saved', answer: null, shows: 'unsaved', other: [] },
  { saved: 'saved', rest: long, answer: null, shows: 'unsaved', other: [] },
  { saved: 'by another', answer: 'Show my version', shows: 'unsaved', other: ['by another'] },
  { saved: 'by another', answer: 'Leave the page as it is', shows: 'by another', other: ['unsaved'] },
])('over "$saved", unsaved work and the answer $answer show "$shows"', async ({ saved, rest = '', answer, shows, other }) => {
  const known = new Set(QZ_PagePool.getPages());
  pages.a = pageWith(saved) + rest;
  // The draft starts from the page with "saved", whatever the row has stored. In the rows with "by
  // another" the digest therefore does not match, and the user has to choose.
  const base = await digestOf(pageWith('saved') + rest);
  editor.drafts?.left.set('a', { eid: 'a', name: 'a', data: pageWith('unsaved'), base });
  pageOf('a').remove();
  await editor.viewPage(pageOf('a'), true);
  // Not awaited yet: where the versions differ, this ends only after the click below, so waiting
  // here would hang.
  const recovering = recoverDrafts(editor);
  // The focus shows that the question is open, and that it starts on the answer that changes
  // nothing.
  if (answer) await expect.poll(() => document.activeElement?.textContent).toBe('Leave the page as it is');
  if (answer) await window.getByRole('button', { name: answer }).click();
  await recovering;
  const others = QZ_PagePool.getPages().data.filter((page) => !known.has(page));
  // The version that was not chosen is a page of its own, whose components can be read only once
  // it is loaded.
  for (const page of others) await editor.loadPage(page);
  const textOf = (page: QZ_Page) => Reflect.get(page.childComponents.data[0] ?? {}, 'text');
  expect([textOf(pageOf('a')), others.map(textOf)]).toEqual([shows, other]);
});

test('work on a page that was deleted meanwhile comes back only when its user says so', async () => {
  const count = () => QZ_PagePool.getPages().size();
  const before = count();
  editor.drafts?.left.set('gone', { eid: 'gone', name: 'Gone', data: pageWith('unsaved'), base: '' });
  await recoverDrafts(editor);
  // Recovery does not wait for an answer to the notice, so at this point nothing may have been
  // added.
  expect([QZ_PagePool.getPage('gone'), count()]).toEqual([null, before]);
  await window.getByRole('button', { name: 'Add as a new page' }).click();
  await expect.poll(count).toBe(before + 1);
  await expect.poll(() => Reflect.get(editor.page?.childComponents.data[0] ?? {}, 'text')).toBe('unsaved');
});

test('what an earlier window could not send goes out now: that of the pages and of their list, not of a page that was deleted', () => {
  const { left = new Map() } = editor.drafts ?? {};
  const sent: string[] = [];
  const takeOverEdits = (edits: readonly Edit[]) => sent.push(...edits.map(({ document }) => document));
  // On a slow machine a draft is begun meanwhile, and asks what the room has.
  const room = { isMerging: true, isKept: () => true, own: { of: () => [] }, replacing: new Set() };
  // Without `isMerging`, `resumeEdits` returns before it takes any edits.
  qz_main.rtc = { ...room, takeOverEdits, fetchPage: async () => {}, offerLeft: async () => {} } as never;
  for (const eid of ['', 'a', 'gone']) left.set(eid, { eid, name: eid, data: '', base: '', edits: [{ document: eid }] });
  resumeEdits(editor);
  // Taking the edits of a draft also removes it from `left`. "gone" is in no pool, so it is
  // neither sent nor removed, and can still be offered to the user.
  expect([sent, [...left.keys()]]).toEqual([['', 'a'], ['gone']]);
});
