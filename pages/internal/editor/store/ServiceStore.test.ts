/*
 * Runs a ServiceStore against a fake service whose functions record what they are sent or return
 * fixed answers. Texts go out through `savePage` and `revisions.add` and come in through
 * `loadPage` and `revisions.read`. `open` has to come before these, since it takes over
 * `takesCompressed` and the page that came with the project.
 */
import { expect, test } from 'vitest';
import { compress, decompressedText } from '#common/utils/compressed.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { fakeService } from '../testing/fake-service.ts';
import { ServiceStore } from './ServiceStore.ts';

/**
 * One repeat has 8 UTF-16 units, as the emoji counts for two, so this makes 1,600,000: above the 2
 * ** 20 (1,048,576) from which on the store compresses.
 */
const long = 'Grüße 👋'.repeat(200_000);

test.each([
  { _: 'a long page goes out compressed', takesCompressed: true, text: long, isCompressed: true },
  { _: 'a short one does not', takesCompressed: true, text: 'Grüße', isCompressed: false },
  { _: 'nor does any to a service that does not know it', takesCompressed: undefined, text: long, isCompressed: false },
])('$_', async ({ takesCompressed, text, isCompressed }) => {
  // The store reads `qz_main.rtc` when it saves. Without a room it sends no position and notes
  // none.
  Object.assign(globalThis, { qz_main: {} });
  const sent: { data: string; compressedData?: string }[] = [];
  // `push` returns the new length, which is truthy, so the date is returned. Without a date
  // `savePage` would throw.
  const savePage = (_user: never, page: never) => sent.push(page) && new Date();
  const addRevision = (_user: never, revision: object, data: never) => sent.push({ ...revision, data });
  fakeService({ getProjectInfoData: () => ({ id: 'p', takesCompressed }), savePage, addRevision });
  const store = new ServiceStore('p', 'company');
  await store.open();
  await store.savePage({ eid: 'a', pageName: 'A' } as QZ_Page, text);
  await store.revisions.add({ id: 'r' } as never, text);
  for (const each of sent) expect([each.data === '', (await decompressedText(each)) === text]).toEqual([isCompressed, true]);
  // With nothing sent, the loop above would pass without checking anything.
  expect(sent).toHaveLength(2);
});

test('a page and a revision that come compressed are read as any other', async () => {
  Object.assign(globalThis, { qz_main: {} });
  const compressedData = await compress(long);
  const page = { eid: 'a', name: 'A', data: '', compressedData };
  fakeService({ getProjectInfoData: () => ({ id: 'p', page }), getPageData: () => page });
  const store = new ServiceStore('p', 'company');
  await store.open();
  // The first load uses up the page that came with the project, the second asks `getPageData`, and
  // the revision is read through that call too.
  const texts = [
    (await store.loadPage('a'))?.data,
    (await store.loadPage('a'))?.data,
    await store.revisions.read({ pageid: 'a', id: 'r' } as never),
  ];
  expect(texts.map((text) => text === long)).toEqual([true, true, true]);
});

test('a page that came with the project is asked for again when another one was opened first', async () => {
  Object.assign(globalThis, { qz_main: {} });
  const getPageData = (_user: never, _project: never, _company: never, eid: string) => ({ eid, name: '', data: `${eid} now` });
  fakeService({ getProjectInfoData: () => ({ id: 'p', page: { eid: 'a', name: '', data: 'a before' } }), getPageData });
  const store = new ServiceStore('p', 'company');
  await store.open();
  // The order matters: loading `b` drops the `a` that came with the project. Were `a` loaded
  // first, it would read 'a before'.
  const texts = [await store.loadPage('b'), await store.loadPage('a')].map((page) => page?.data);
  expect(texts).toEqual(['b now', 'a now']);
});

test('what is deleted for good is named to the service without its text, which may be longer than a request', async () => {
  const sent: unknown[] = [];
  const note = (_user: never, pages: unknown) => sent.push(pages) && null;
  fakeService({ deletePageForever: note, emptyPageTrash: note });
  const store = new ServiceStore('p', 'company');
  const page = { eid: 'a', name: 'A', data: long, deletedBy: '', deleteDate: null };
  await store.deletePageForever(page);
  await store.emptyPageTrash([page]);
  // `toMatchObject` lets the project id pass that `deletePageForever` adds to the page.
  expect(sent).toMatchObject([{ eid: 'a', data: '' }, [{ eid: 'a', data: '' }]]);
});
