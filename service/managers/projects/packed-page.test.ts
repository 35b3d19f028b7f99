/*
 * Tests pages too long to be stored as plain text, from saving and reading to trash, export, votes
 * and automations. One running service and two users serve all tests, and board makes a new
 * project for each, so that their pages do not meet. Most tests build a text with pageOf, send it
 * packed through save, and compare what read gives back. Some look into the service's own database
 * and helpers to see how a page is stored, not only what comes out.
 */
import { gunzipSync, gzipSync } from 'node:zlib';
import { unzipSync } from 'fflate';
import { io } from 'socket.io-client';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import type { QZ_ExportManager } from '#contract/managers/QZ_ExportManager.ts';
import type { QZ_FeedbackManager } from '#contract/managers/QZ_FeedbackManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { QZ_RevisionManager } from '#contract/managers/QZ_RevisionManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { proofOf } from '#contract/remote-call.ts';
import { joinString } from '#contract/rooms/room.ts';
import { Frames } from '../../automations/Frames.ts';
import { Beside } from '../../base/Beside.ts';
import { TooTangled } from '../../base/in-time.ts';
import { startTestService } from '../../startTestService.ts';
import { longestPlain } from '../../store/Pages.ts';

const service = await startTestService();
afterAll(() => service.close());
afterEach(() => void vi.restoreAllMocks());
const [ada, grace] = [await service.signUp('ada@example.com'), await service.signUp('grace@example.com')];
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');

const pack = (text: string) => gzipSync(text, { level: 1 }).toString('base64');
/**
 * The quotes of the JSON are written as entities, because tests compare the whole text of a page,
 * letter by letter.
 */
const poll = (votes: object) =>
  `<component type="QZ_Poll_ID" eid="poll" cid="poll" x="0" y="0" w="9" h="9"><settings><property name="startPoll" type="String">true</property><property name="votesJson" type="String">${JSON.stringify(votes).replaceAll('"', '&quot;')}</property></settings></component>`;
/**
 * The recordings test replaces the {} in here by the id of a comment.
 */
const pin =
  '<component type="QZ_CommentComp" eid="pin" cid="pin" x="5" y="5" w="9" h="9"><settings><property name="commentsJson" type="String">{}</property></settings></component>';
/**
 * The two Japanese letters take three bytes each in UTF-8, so sizes in bytes and in characters
 * differ. The place of a note follows from its index, which lets a test work out which notes a
 * view shows.
 */
const note = (_: unknown, index: number) =>
  `<component type="QZ_Note2" eid="n${index}" x="${index}" y="0" w="5" h="5"><settings><property name="text">設計 ${'x'.repeat(2200)}</property></settings></component>`;
const pageOf = (...components: string[]) => `<component type="Page"><children>${components.join('')}</children></component>`;
/**
 * Each note has over 2,200 characters, so together they come to more than 34 million.
 */
const notes = Array.from({ length: 15_500 }, note).join('');

async function board(): Promise<string> {
  const id = crypto.randomUUID();
  await projects.create(ada, { id, title: 'Plan', projectType: 'uidrawing', drawingType: 'mindcove', data: '<qzproject></qzproject>' });
  await projects.addCollaborator(ada, id, grace.username, 'Editor');
  return id;
}
const save = (user: UserRecord, projectid: string, text: string) =>
  projects.savePage(user, { eid: 'a', name: 'A', projectid, data: '', compressedData: pack(text) });
/**
 * Unpacks a page that comes packed and takes a plain one as it is, so a test need not know which
 * it gets. A page that is not there gives an empty text.
 */
async function read(projectid: string, revision: string | null = null): Promise<string> {
  const page = await projects.getPageData(ada, projectid, '', 'a', false, revision, true, true);
  return page?.compressedData ? String(gunzipSync(Buffer.from(page.compressedData, 'base64'))) : (page?.data ?? '');
}

test('a very long page is stored as it came, and is whole for members, copies and revisions', async () => {
  const id = await board();
  const text = pageOf(notes);
  // If the limit were raised above this length, the rest would no longer test packed pages; this
  // line would tell.
  expect(text.length).toBeGreaterThan(longestPlain);
  await save(ada, id, text);
  // The plain column is empty for a packed page, while the size still counts the unpacked bytes.
  const stored = service.inside.database.get('SELECT length(data) AS plain, size FROM pages WHERE projectid = ?', id);
  expect(stored).toEqual({ plain: 0, size: Buffer.byteLength(text) });
  // Comparing first and expecting true keeps a failure from printing millions of letters.
  expect((await read(id)) === text).toBe(true);

  const view = { x: 100, y: 0, width: 10, height: 10 };
  const { page } = await service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada).getProjectInfoData('', id, 'a', true, view, true);
  // Note n reaches from n to n + 5, and the view from 100 to 110. With touching edges counted,
  // that gives notes 95 to 110, which are sixteen. The Japanese letters show that the part was
  // turned back from single bytes into UTF-8.
  expect([page?.isPart, page?.data.match(/eid="n\d+"/g)?.length, page?.data.includes('設計')]).toEqual([true, 16, true]);

  const revision = { id: 'first', pageid: 'a', projectid: id, note: '', auto: false, compressedData: pack(text) };
  await service.manager<QZ_RevisionManager>('QZ_RevisionManager', ada).addRevision(ada, revision, '');
  expect((await read(id, 'first')) === text).toBe(true);

  await projects.duplicate(ada, ada.company, { id }, 'copy');
  expect((await read('copy')) === text).toBe(true);
});

test('a very long page comes back from the trash whole, and a short text takes its place', async () => {
  const id = await board();
  const text = pageOf(notes);
  await save(ada, id, text);
  const page = { eid: 'a', projectid: id, name: 'A' };
  await projects.deletePage(ada, page);
  // The list of the trash gives no text for such a page, but says so, and the text itself has to
  // survive until it is restored.
  expect(await projects.listDeletedPages(ada, ada.company, id)).toMatchObject([{ eid: 'a', data: '', isWithoutText: true }]);
  await projects.restorePage(ada, page);
  expect((await read(id)) === text).toBe(true);

  await save(ada, id, pageOf(pin));
  // Only the next run fails, so the first save below is refused and the same save after it
  // succeeds.
  vi.spyOn(service.inside.use(Beside), 'run').mockRejectedValueOnce(new TooTangled());
  await expect(save(ada, id, text)).rejects.toThrow('more memory than the service has');
  // A refused save leaves the short page as it was.
  expect(await read(id)).toBe(pageOf(pin));
  await save(ada, id, text);
  expect((await read(id)) === text).toBe(true);
});

test('the project file has a very long page whole, and the recordings that it names', async () => {
  const id = await board();
  // The pin stands between two rounds of notes, so its comment is found only by reading far into
  // the text.
  const text = pageOf(notes, pin.replace('{}', 'said'), notes);
  await save(ada, id, text);
  const sound = Buffer.from('RIFF\0\0\0\0WAVEfmt ', 'latin1');
  // Both recordings are uploaded, but the page names only "said", so "gone" must be missing from
  // the exported file.
  for (const commentid of ['said', 'gone'])
    await service.upload(ada, 'media-upload', { projectid: id, pageid: 'a', cid: commentid, commentid, type: 'audio' }, sound);
  const key = `app/lattico/fileexport/${crypto.randomUUID()}.wire`;
  await service.manager<QZ_ExportManager>('QZ_ExportManager').exportAsWire('Plan', key, 'Plan', { id }, ada);
  const response = await fetch(`${service.url}files/${key}`, { headers: proofOf(ada) });
  const files = unzipSync(new Uint8Array(await response.arrayBuffer()));
  expect(Object.keys(files).filter((name) => name.includes('/images/'))).toEqual([`${id}/images/said-audio.webm`]);
  expect(Buffer.from(files[`${id}/pages/a.xml`] ?? []).equals(Buffer.from(text))).toBe(true);
});

test('visitors see a very long page whole, and export it', async () => {
  const id = await board();
  await save(ada, id, pageOf(notes));
  await projects.updateProjectPublic(ada, { id, share: true }, `link-${id}`);
  const link = { slug: `link-${id}`, urlview: 'page', key: '', enableExport: true, enableComments: false, enableDocs: false } as const;
  await projects.savePublicLink(ada, id, link);
  // Splitting gives one piece more than there are notes.
  const countNotes = (text: string) => text.split('type="QZ_Note2"').length - 1;
  // An empty user record stands for a visitor who is not signed in.
  const shown = await projects.getPageData({} as UserRecord, id, '', 'a', true, null, true, true);
  expect(countNotes(String(gunzipSync(Buffer.from(shown?.compressedData ?? '', 'base64'))))).toBe(15_500);

  const key = `app/lattico/fileexport/${crypto.randomUUID()}.wire`;
  await service.manager<QZ_ExportManager>('QZ_ExportManager').exportAsWire('Plan', key, 'Plan', { id }, {} as UserRecord);
  const files = unzipSync(new Uint8Array(await (await fetch(`${service.url}files/${key}`)).arrayBuffer()));
  expect(countNotes(Buffer.from(files[`${id}/pages/a.xml`] ?? []).toString())).toBe(15_500);
});

test('in a very long page votes that nobody gave are taken out, signs that no window reads are replaced, and pins take answers', async () => {
  const id = await board();
  // One poll stands before the notes and one after them, so votes are corrected at both ends of
  // the text, and the sign between them is replaced on the way.
  const text = (votes: object, sign: string) => pageOf(pin, poll(votes), notes, sign, poll(votes).replaceAll('"poll"', '"second"'));
  await save(ada, id, text({ 0: [ada.username] }, 'é'));
  // The vote of ada was on the stored page and that of grace is her own, so both stay. The third
  // name is neither, and goes.
  await save(grace, id, text({ 0: [ada.username, 'linus@example.com'], 1: [grace.username] }, '\0'));
  expect((await read(id)) === text({ 0: [ada.username], 1: [grace.username] }, '\uFFFD')).toBe(true);

  const feedback = service.manager<QZ_FeedbackManager>('QZ_FeedbackManager');
  const place = { pageid: 'a', cid: 'pin', list: 'comments' } as const;
  await feedback.addPinEntry(grace, id, { id: 'answer', message: 'Yes' }, place);
  // The answer waits among the unsaved edits that come with the page.
  const unsaved = (await projects.getPageData(ada, id, '', 'a', false, null, true, true))?.unsaved?.edits;
  expect(JSON.stringify(unsaved)).toContain('Yes');
  // A note with this id is on the page, but it is no pin, so it is refused like one that is
  // missing.
  await expect(feedback.addPinEntry(grace, id, { id: 'other', message: 'No' }, { ...place, cid: 'n7' })).rejects.toThrow(
    'not on the board',
  );
});

test('automations find what they can update on a very long page', async () => {
  const id = await board();
  // The percent encoding leaves only ASCII in the page, so the titles below also show that it is
  // decoded.
  const kanban = (cid: string, title: string) =>
    `<component type="QZ_Kanban_ID" eid="${cid}" cid="${cid}"><settings><property name="kanbanData">${encodeURIComponent(JSON.stringify({ title, columns: [{ title: '済み' }] }))}</property></settings></component>`;
  // A search that stopped early in the text would miss the second board.
  await save(ada, id, pageOf(kanban('first', '予定'), notes, kanban('last', 'Plan')));
  const frames = service.inside.use(Frames);
  expect(await frames.list(id)).toMatchObject([
    { id: 'first', type: 'kanban', title: '予定' },
    { id: 'last', title: 'Plan' },
  ]);
  expect(await frames.documentsOf(id, 'last')).toEqual([{ title: 'Plan', columns: [{ title: '済み' }] }]);
});

test('a very long page that was stored plain is packed when it is first opened', async () => {
  const id = await board();
  const text = pageOf(notes);
  // Saving through the store itself goes past the manager, which would have packed the text.
  service.inside.pages.save(service.inside.projects.find(ada as never, id) as never, { eid: 'a', name: 'A', projectid: id, data: text });
  expect((await read(id)) === text).toBe(true);
  // The read above has packed the stored page, so the plain column is empty now.
  expect(service.inside.database.get('SELECT length(data) AS plain FROM pages WHERE projectid = ?', id)).toEqual({ plain: 0 });
});

test('a vote on a very long page waits in its window until the service has read the page again', async () => {
  const id = await board();
  await save(ada, id, pageOf(poll({}), notes));
  // After a restart the service no longer has in memory what it read from the page when it was
  // saved.
  await service.restart();
  // The sent value holds no votes; who votes for what stands only in "act" below.
  const vote = { type: 'propSingle', eid: 'poll', cid: 'poll', propName: 'votesJson', propValue: '{}' };
  const changeobj = { ...vote, act: { type: 'vote', by: grace.username, key: '1' } };
  // Each call opens a connection of its own and joins the project before it sends the vote, so it
  // can be repeated until the vote is taken.
  const send = async () => {
    const { username, password } = grace;
    const socket = io(service.url, { auth: { username, password }, transports: ['websocket'], forceNew: true });
    await socket.emitWithAck('adduser', joinString('session', username, id));
    const answer = await socket.emitWithAck('sendmsg', { cmd: 'changesync', pageid: 'a', changeobj });
    socket.disconnect();
    return answer;
  };
  // The first vote comes too early and is answered with a failure, which tells the window to keep
  // it.
  expect(await send()).toEqual({ failed: expect.stringContaining('kept in this window') });
  // Sends the vote again and again until an answer comes without a failure.
  await expect.poll(send).not.toHaveProperty('failed');
  const unsaved = (await projects.getPageData(ada, id, '', 'a', false, null, true, true))?.unsaved?.edits;
  expect(JSON.stringify(unsaved)).toContain(grace.username);
});
