/*
 * Checks which revisions stay when others are added, and that the revision and trash listings give
 * back what was written. The shell's functions for project texts work on one map in memory,
 * emptied before each test. A test can therefore look up stored paths directly, or put a damaged
 * listing in place before reading.
 */
import { beforeEach, expect, test } from 'vitest';
import { QZ_Revision } from '#common/records/QZ_Revision.ts';
import { shell } from '#common/shell.ts';
import { fileRevisions } from './revisions.ts';
import { trashListing } from './trash.ts';

const texts = new Map<string, string>();

beforeEach(() => {
  texts.clear();
  Object.assign(shell, {
    readProjectText: async (name: string) => texts.get(name),
    writeProjectText: async (name: string, text: string) => void texts.set(name, text),
    removeFromProject: async (name: string) => void texts.delete(name),
  });
});

const revision = (id: string, more: Partial<QZ_Revision> = {}) =>
  Object.assign(new QZ_Revision(), { id, pageid: 'p', auto: true, createDate: new Date() }, more);
const listed = async () => (await fileRevisions.list('p')).map(({ id }) => id);

test('of today two automatic revisions stay; those of other days, by hand or with a note all do', async () => {
  // Two days back is another calendar day in every time zone, so these three never count as
  // today's.
  const createDate = new Date(Date.now() - 48 * 3600_000);
  const early = [...['y1', 'y2', 'y3'].map((id) => revision(id, { createDate })), revision('hand', { auto: false }), revision('noted')];
  for (const each of early) await fileRevisions.add(each, each.id);
  // A note turns `auto` off; otherwise `noted` would be dropped as soon as a and b are in.
  await fileRevisions.changeNote(revision('noted', { note: 'Keep' }));
  // The three may share one creation time; the stable sort then keeps the listing's order, latest
  // addition first, so a goes.
  await Promise.all(['a', 'b', 'c'].map((id) => fileRevisions.add(revision(id), id)));
  expect(await listed()).toEqual(['c', 'b', 'noted', 'hand', 'y3', 'y2', 'y1']);
  expect([texts.has('revisions/p/a.xml'), texts.has('revisions/p/b.xml')]).toEqual([false, true]);
});

test.each(['<b>"Cart" & \'more\'</b>', '&amp; &lt; &#039;', '🛒 Straße'])('%s reads back equal from both listings', async (name) => {
  await fileRevisions.add(revision('a', { note: name, creator: name }), '');
  await fileRevisions.add(revision('b'), '');
  await trashListing.change(() => [{ eid: 'p', name, deletedBy: name, deleteDate: new Date() }]);
  expect((await fileRevisions.list('p'))[1]).toMatchObject({ note: name, creator: name });
  expect(await trashListing.read()).toMatchObject([{ name, deletedBy: name }]);
});

test('a listing has its attributes in their order, and of a damaged one what is whole counts', async () => {
  // An invalid date does not cost a its place, but `../x` fails as a file name and b is cut off.
  texts.set(
    'revisions/p/revisions.xml',
    '<revisions><revision id="a" createDate="never"></revision><revision id="../x"><revision id="b" no',
  );
  expect(await listed()).toEqual(['a']);
  await fileRevisions.add(revision('c', { note: '<', creator: 'ada', createDate: new Date('2024-05-01T09:30:00Z') }), '');
  // `<` becomes `&lt;` and then `&amp;lt;`.
  expect(texts.get('revisions/p/revisions.xml')).toContain(
    '<revisions><revision id="c" note="&amp;lt;" creator="ada" auto="true" createDate="2024-05-01T09:30:00.000Z" pageid="p"></revision><revision id="a"',
  );
});
