import { gunzipSync, gzipSync } from 'node:zlib';
import { afterAll, expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { QZ_RevisionManager } from '#contract/managers/QZ_RevisionManager.ts';
import type { QZ_WorkflowItemManager, QZ_WorkflowManager } from '#contract/managers/QZ_WorkflowManager.ts';
import { largestPage } from '#contract/records/PageRecord.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { inProjectOrPublic } from '../../base/rights.ts';
import { startTestService } from '../../startTestService.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { PublicLinks, type VisitedProject } from '../../store/PublicLinks.ts';
import { showPageToVisitors } from '../pins/show-to-visitors.ts';
import { readInTurn } from './pages.ts';

const service = await startTestService();
afterAll(() => service.close());
const ada = await service.signUp('ada@example.com');
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
const revisions = service.manager<QZ_RevisionManager>('QZ_RevisionManager', ada);
const workflow = service.manager<QZ_WorkflowManager>('QZ_WorkflowManager', ada);
const items = service.manager<QZ_WorkflowItemManager>('QZ_WorkflowItemManager', ada);

async function newProject(): Promise<string> {
  const id = crypto.randomUUID();
  await projects.create(ada, { id, title: 'Shop', projectType: 'uidrawing', drawingType: 'wireframe' });
  return id;
}

const keep = (projectid: string, pageid: string, id: string, auto = false) =>
  revisions.addRevision(ada, { id, pageid, projectid, note: '', auto }, `text of ${id}`);
const kept = async (project: string, page: string, onlyByHand = false) =>
  (await revisions.list(ada, '', project, page, onlyByHand))?.map(({ id }) => id);

test.each([
  { pageId: '', eid: 'a' },
  { pageId: 'b', eid: 'b' },
  { pageId: 'none', eid: undefined },
])('a project that is asked for with the page "$pageId" brings $eid along', async ({ pageId, eid }) => {
  const id = crypto.randomUUID();
  const data = '<qzproject><page eid="a" pageName="A"></page><page eid="b" pageName="B"></page></qzproject>';
  await projects.create(ada, { id, title: 'Shop', projectType: 'uidrawing', drawingType: 'wireframe', data });
  for (const eid of ['a', 'b']) await projects.savePage(ada, { eid, name: eid, projectid: id, data: `text of ${eid}` });
  const { page } = await projects.getProjectInfoData('', id, pageId);
  expect(page?.eid).toBe(eid);
  expect(page ?? null).toEqual(await projects.getPageData(ada, id, '', pageId || 'a', false, null));
});

test('of a large page only what lies in view comes along, and what lies furthest out; a smaller one is whole', async () => {
  const id = await newProject();
  const component = (_: unknown, index: number) =>
    `<component type="QZ_Note2" eid="${index}" x="${index}" y="0" w="5" h="5"><settings></settings></component>`;
  const view = { x: 100, y: 0, width: 10, height: 10 };
  const idsFor = async (count: number) => {
    const data = `<component type="Page"><children>${Array.from({ length: count }, component).join('')}</children></component>`;
    await projects.savePage(ada, { eid: 'a', name: 'A', projectid: id, data });
    const { page } = await projects.getProjectInfoData('', id, 'a', false, view);
    expect(page?.data).toMatch(/^<component type="Page"><children>.*<\/children><\/component>$/);
    return { isPart: page?.isPart, ids: Array.from(page?.data.matchAll(/eid="(\d+)"/g) ?? [], ([, eid]) => Number(eid)) };
  };
  expect(await idsFor(15_000)).toEqual({ isPart: true, ids: [0, ...Array.from({ length: 14 }, (_, index) => 96 + index), 14_999] });
  expect((await idsFor(100)).ids).toHaveLength(100);
});

test('a revision has its own text, and automatic ones are thinned by their age unless they have a note', async () => {
  const id = await newProject();
  await projects.savePage(ada, { eid: 'a', name: 'A', projectid: id, data: 'now' });
  await keep(id, 'a', 'byHand');
  await keep(id, 'a', 'noted', true);
  await revisions.changeRevisionNote(ada, { id: 'noted', pageid: 'a', projectid: id, note: 'Good' });
  for (let count = 0; count < 25; count++) await keep(id, 'a', `auto${count}`, true);
  const all = (await kept(id, 'a')) ?? [];
  expect(all[0]).toBe('auto24');
  expect(all).toHaveLength(27);
  // One a minute, an hour ago: of each five minutes one is left.
  const aged =
    'UPDATE revisions SET createDate = createDate - 3600000 - 60000 * (SELECT max(other.rowid) - revisions.rowid FROM revisions AS other) WHERE auto';
  service.inside.database.run(aged);
  await keep(id, 'a', 'next', true);
  expect((await kept(id, 'a'))?.length).toBeOneOf([8, 9]);
  expect(await kept(id, 'a', true)).toEqual(['noted', 'byHand']);
  const textOf = async (revision: string | null) => (await projects.getPageData(ada, id, '', 'a', false, revision))?.data;
  expect([await textOf('noted'), await textOf(null), await textOf('none')]).toEqual(['text of noted', 'now', undefined]);
});

test('a page and a revision may come and go compressed, but what comes out of it has a limit', async () => {
  const projectid = await newProject();
  const save = (compressedData: string) => projects.savePage(ada, { eid: 'a', name: 'A', projectid, data: '', compressedData });
  const pack = (text: string | Buffer) => gzipSync(text, { level: 1 }).toString('base64');
  const textOf = async (revision: string | null) => (await projects.getPageData(ada, projectid, '', 'a', false, revision))?.data;
  const long = '<p>Grüße 👋</p>'.repeat(100_000);
  await save(pack(long));
  const revision = { id: 'first', pageid: 'a', projectid, note: '', auto: false };
  await revisions.addRevision(ada, { ...revision, compressedData: pack('then') }, '');
  await expect(save(pack(Buffer.alloc(largestPage + 1)))).rejects.toThrow('This page is too large for the service.');
  await expect(save('none')).rejects.toThrow('This page is damaged.');
  expect([(await textOf(null)) === long, await textOf('first')]).toEqual([true, 'then']);
  const taken = await projects.getPageData(ada, projectid, '', 'a', false, null, true);
  const project = await projects.getProjectInfoData('', projectid, 'a', true);
  for (const page of [taken, project.page]) {
    const text = String(gunzipSync(Buffer.from(page?.compressedData ?? '', 'base64')));
    expect([page?.data, text === long]).toEqual(['', true]);
  }
  // Twenty and more of them stay.
  await revisions.addRevision(ada, { ...revision, id: 'second' }, long);
  const size = service.inside.database.get<{ sum: number }>('SELECT sum(length(data) + length(compressedData)) AS sum FROM revisions');
  expect(size?.sum).toBeLessThan(long.length / 50);
  const asked = [false, true].map((takesCompressed) => projects.getPageData(ada, projectid, '', 'a', false, 'second', takesCompressed));
  const [plain, compressed] = await Promise.all(asked);
  expect([plain?.data, String(gunzipSync(Buffer.from(compressed?.compressedData ?? '', 'base64')))].every((text) => text === long)).toBe(
    true,
  );
});

test.each([
  ['short', 1000, 6],
  ['long', 2 ** 22, 4],
  ['very long', 2 ** 26, 1],
])('of %s pages not too many are in memory at once', async (_, size, most) => {
  let [reading, atOnce] = [0, 0];
  const read = async () => {
    atOnce = Math.max(atOnce, ++reading);
    await new Promise(setImmediate);
    reading--;
  };
  const sizes = { pages: { sizeOf: () => size / 2 }, edits: { unsavedSize: () => size / 2 } } as unknown as typeof service.inside;
  await Promise.all(Array.from({ length: 6 }, () => readInTurn(sizes, {} as ProjectRecord, 'a', ada.username, read)));
  expect(atOnce).toBe(most);
});

test('a trash with very long pages is listed whole, and only the newest come with their texts', async () => {
  const projectid = await newProject();
  const compressedData = gzipSync('a'.repeat(2 ** 24), { level: 1 }).toString('base64');
  const eids = ['a', 'b', 'c'];
  for (const eid of eids) await projects.savePage(ada, { eid, name: eid, projectid, data: '', compressedData });
  // Of those that the project has lost none may be missing.
  const lost = await projects.getOrphanedPages(ada, projectid, '', false, []);
  expect(lost.map(({ eid }) => eid)).toEqual(eids);
  for (const eid of eids) await projects.deletePage(ada, { eid, name: eid, projectid });
  const listed = await projects.listDeletedPages(ada, '', projectid);
  expect(listed.map(({ isWithoutText = false, data }) => [isWithoutText, data.length])).toEqual([
    [false, 2 ** 24],
    [false, 2 ** 24],
    [true, 0],
  ]);
});

test('what is deleted for good takes its picture, revisions and status along; a page outside the trash stays', async () => {
  const id = await newProject();
  await workflow.createDefaultBoards(ada, [{ id: 'done', name: 'Done', sortDate: 1 }], id);
  for (const eid of ['gone', 'stays']) {
    await service.upload(ada, 'upload', { project: id, uid: eid, pagepicture: 'true' }, 'GIF89a picture');
    await keep(id, eid, 'first');
    await items.move(ada, id, '', eid, 'done', null);
  }
  await projects.deletePage(ada, { eid: 'gone', projectid: id, name: 'Never saved' });
  expect(await projects.listDeletedPages(ada, '', id)).toMatchObject([{ name: 'Never saved', deletedBy: ada.username }]);
  await projects.emptyPageTrash(ada, [{ eid: 'gone' }, { eid: 'stays' }], id);
  const hasPicture = (eid: string) =>
    Boolean(service.inside.files.find(`app/lattico/company/${ada.company}/projects/${id}/pages/${eid}/image/${eid}.png`));
  expect([hasPicture('gone'), hasPicture('stays')]).toEqual([false, true]);
  expect([await kept(id, 'gone'), await kept(id, 'stays')]).toEqual([[], ['first']]);
  expect(await items.list('done', id, '')).toMatchObject([{ id: 'stays' }]);
});

test('two who open the workflow first make one set of boards, and a page is on one board at most', async () => {
  const id = await newProject();
  const boardsOf = (who: string) => ['Open', 'Done'].map((name, index) => ({ id: who + name, name, sortDate: index + 1 }));
  await workflow.createDefaultBoards(ada, boardsOf('a'), id);
  await workflow.createDefaultBoards(ada, boardsOf('b'), id);
  const moves = [
    ['x', 'aOpen', null],
    ['y', 'aOpen', 'x'],
    ['z', 'aOpen', null],
    ['x', 'aDone', null],
  ] as const;
  for (const [page, board, before] of moves) await items.move(ada, id, '', page, board, before);
  await expect(items.move(ada, id, '', 'y', 'bDone', null)).rejects.toThrow('deleted');
  const boards = await workflow.listBoards(ada, id, '', false);
  expect(boards?.map((board) => `${board.id}: ${board.workflowItemList.map((item) => item.id)}`)).toEqual(['aOpen: y,z', 'aDone: x']);
});

test('visitors get a long page without the comments of the team, compressed for a window that takes it so', async () => {
  const id = await newProject();
  const link = { slug: id, urlview: 'page', key: '', enableExport: true, enableComments: false, enableDocs: true } as const;
  await projects.savePublicLink(ada, id, link);
  const visitor = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
  const nobody = {} as typeof ada;
  const save = (text: string) => {
    const data = `<component type="QZ_CommentComp">Never pays</component><component type="QZ_PostIt">${text}</component>`;
    return projects.savePage(ada, { eid: 'a', name: 'A', projectid: id, data });
  };
  await save('é'.repeat(2 ** 21));
  const shown = `<component type="QZ_PostIt">${'é'.repeat(2 ** 21)}</component>`;
  const packed = await visitor.getPageData(nobody, id, '', 'a', true, null, true);
  expect(packed).toMatchObject({ eid: 'a', name: 'A', data: '' });
  expect(String(gunzipSync(Buffer.from(packed?.compressedData ?? '', 'base64'))) === shown).toBe(true);
  expect((await visitor.getProjectInfoData('', id, 'a')).page?.data === shown).toBe(true);
  await save('e'.repeat(2 ** 24));
  await expect(visitor.getPageData(nobody, id, '', 'a', true, null)).rejects.toThrow('too large to be shown to visitors');
  expect((await visitor.getProjectInfoData('', id, 'a', true)).page?.compressedData).toBeTruthy();
});

test('a long page that is deleted before its turn comes reaches no visitor, nor anything whose link has changed by then', async () => {
  const id = await newProject();
  const { inside } = service;
  const links = inside.use(PublicLinks);
  links.publish('projects', id, true, null);
  const visited = links.findById(id) as VisitedProject;
  await projects.savePage(ada, { eid: 'a', name: 'a', projectid: id, data: 'e'.repeat(2 ** 21) });
  const deleted = showPageToVisitors(inside, visited, 'a', true);
  inside.pages.delete(visited, 'a', ada.username);
  expect(await deleted).toBeNull();

  const visitMeanwhile = (change: () => void) => {
    const visit = inProjectOrPublic(
      () => '',
      async () => change(),
    );
    return visit.run({ service: inside, caller: undefined, subject: id }, {});
  };
  const by = inside.accounts.find(ada.username) as UserRow;
  const link = { slug: id, urlview: 'page', key: '', enableExport: true, enableComments: true, enableDocs: true };
  const save = (settings: object) => () => void links.save(id, { ...link, ...settings }, by);
  await visitMeanwhile(save({}));
  await expect(visitMeanwhile(save({ enableComments: false }))).rejects.toThrow('The link to this page has changed.');
  await expect(visitMeanwhile(save({ key: 'sesame' }))).rejects.toThrow('Please sign in again.');
  links.save(id, link, by);
  await expect(visitMeanwhile(() => links.publish('projects', id, false, null))).rejects.toThrow('Please sign in again.');
});
