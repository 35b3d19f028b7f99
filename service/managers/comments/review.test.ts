/*
 * Checks through a running service what the members of a project may do with its comments,
 * documents and templates. The three users are shared by all tests, and those about a project make
 * a fresh one with an owner, an Editor and a Reviewer, so that their data do not mix. Refusals are
 * recognised by a word of their message. The last test goes through a socket instead of a manager.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { io } from 'socket.io-client';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import type { FeedbackFilter, QZ_FeedbackManager } from '#contract/managers/QZ_FeedbackManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { joinString } from '#contract/rooms/room.ts';
import { startTestService } from '../../startTestService.ts';

const service = await startTestService();
afterAll(() => service.close());
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
const comments = service.manager<QZ_FeedbackManager>('QZ_FeedbackManager');
const [owner, editor, reviewer] = [
  await service.signUp('ada@example.com'),
  await service.signUp('bert@example.com'),
  await service.signUp('cy@example.com'),
];

async function newProject() {
  const projectid = crypto.randomUUID();
  await projects.create(owner, { id: projectid, title: 'Shop', projectType: 'uidrawing', drawingType: 'wireframe' });
  await projects.addCollaborator(owner, projectid, editor.username, 'Editor');
  await projects.addCollaborator(owner, projectid, reviewer.username, 'Reviewer');
  return {
    projectid,
    // The id serves as the message too, which lets a test find a comment by either. `more` comes
    // last and can override any field.
    post: (user: UserRecord, id: string, more = {}) =>
      comments.addFeedback(user, { id, projectid, pageid: 'page', message: id, pos: '1,2', ...more }),
    list: async (filter: FeedbackFilter = 'all') => (await comments.listAll(owner, false, null, projectid, false, 0, 50, filter)) ?? [],
  };
}

const ids = (records: { id: string }[]) => records.map(({ id }) => id);

test('threads are one level deep, the newest first, and are resolved and deleted as a whole', async () => {
  const { projectid, post, list } = await newProject();
  // Posts one after another, since the order of threads depends on it. The second 'old' repeats an
  // id by the same author and must neither fail nor add a comment.
  for (const [id, reply] of [['old'], ['new'], ['answer', 'old'], ['deeper', 'answer'], ['old']])
    await post(reviewer, id as string, { reply });
  expect((await list()).map(({ id, reply, pos }) => [id, reply, pos])).toEqual([
    ['new', null, '1,2'],
    ['old', null, '1,2'],
    ['answer', 'old', null],
    ['deeper', 'old', null],
  ]);
  // Resolves a reply, by somebody who did not write it; all three comments of its thread have to
  // follow.
  await comments.resolveFeedback(editor, { projectid, id: 'answer', resolved: true });
  expect([ids(await list('resolved')), ids(await list('unresolved'))]).toEqual([['old', 'answer', 'deeper'], ['new']]);
  // The owner may delete a thread that the reviewer wrote. Its replies go with it, which leaves
  // 'new' as the one comment on the page.
  await comments.deleteFeedback(owner, { projectid, id: 'old' });
  expect(await projects.getCommentData(owner, projectid, null, false)).toEqual({ page: 1 });
  await expect(post(reviewer, 'late', { reply: 'old' })).rejects.toThrow('deleted');
});

test('the service says who wrote a comment, and only that one changes it', async () => {
  const { projectid, post, list } = await newProject();
  // Claims another creator on purpose. The list at the end must show the reviewer, whose sign-in
  // made the call.
  await post(reviewer, 'one', { creator: owner.username, creatorName: 'The Boss' });
  const stored = { projectid, id: 'one' };
  await expect(comments.updateFeedback(owner, { ...stored, message: 'Other words' })).rejects.toThrow('somebody else');
  await expect(comments.deleteFeedback(editor, stored)).rejects.toThrow('somebody else');
  // The id is taken by the reviewer's comment, so the same id from another user is refused instead
  // of passing for a repeat.
  await expect(post(editor, 'one')).rejects.toThrow('somebody else');
  await expect(post(reviewer, 'two', { attached: 'suggest' })).rejects.toThrow('role');
  // Changes the words but must not make a suggestion of the comment, so `attached` is still null
  // afterwards.
  await comments.updateFeedback(reviewer, { ...stored, message: 'Better words', attached: 'suggest' });
  expect(await list()).toMatchObject([{ creator: reviewer.username, creatorName: 'Ada Byron', message: 'Better words', attached: null }]);
});

test('a comment is mailed to the other members who want it and can still sign in', async () => {
  const { post, projectid } = await newProject();
  const former = await service.signUp('former@example.com');
  await projects.addCollaborator(owner, projectid, former.username, 'Editor');
  await service.changeRights('UPDATE users SET isActive = 0 WHERE username = ?', former.username);
  // A wireframe project goes by the 'lattico' flag, so this switches off the editor's mails about
  // it.
  service.inside.database.run('UPDATE users SET emailAlert = ? WHERE username = ?', '{"flag":{"lattico":false}}', editor.username);
  await post(reviewer, 'mailed');
  const files = (await readdir(service.data, { recursive: true })).filter((name) => name.endsWith('.eml'));
  const mails = await Promise.all(files.map((name) => readFile(join(service.data, name), 'utf8')));
  // Other mails may lie in the same folder, so the quoted message picks out the right ones. The
  // reviewer wrote it, the editor wants no mail and the former member is inactive, which leaves
  // the owner.
  expect(mails.filter((mail) => mail.includes('\n\n> mailed\n\n')).map((mail) => mail.split('\n')[0])).toEqual([`To: ${owner.username}`]);
});

test('a document is not stored over one that its writer has not seen, nor when it cannot be read again', async () => {
  const { projectid } = await newProject();
  const [first, second] = ['first', 'second'].map((text) => gzipSync(text).toString('base64')) as [string, string];
  expect(await projects.saveDocs(owner, projectid, { compressedData: first, version: 0 })).toEqual({ version: 1 });
  // The editor still names version 0 although 1 is stored, so nothing is saved and the stored
  // document comes back to be merged or shown.
  expect(await projects.saveDocs(editor, projectid, { compressedData: second, version: 0 })).toMatchObject({
    newer: { compressedData: first },
  });
  // The version is right this time, so it is the unreadable data that causes the refusal. The next
  // line does the same for the role.
  await expect(projects.saveDocs(editor, projectid, { compressedData: 'AAAA', version: 1 })).rejects.toThrow('damaged');
  await expect(projects.saveDocs(reviewer, projectid, { compressedData: second, version: 1 })).rejects.toThrow('role');
  expect(await projects.getDocs(reviewer, projectid)).toMatchObject({ data: '', compressedData: first });
});

test('a template is for the company of who saved it', async () => {
  // The letters outside ASCII show that the text survives packing and unpacking as UTF-8.
  const template = { id: 'ours', title: 'Ours', compressedData: gzipSync('Grüße').toString('base64') };
  await projects.saveDocTemplate(owner, template);
  // `listAllDocTemplates` takes no user, so each manager here is made for one: the owner, and the
  // editor, who is of another company.
  const [own, others] = [owner, editor].map((user) => service.manager<QZ_ProjectManager>('QZ_ProjectManager', user)) as [
    QZ_ProjectManager,
    QZ_ProjectManager,
  ];
  expect(await own.getDocTemplate(template)).toEqual({ data: 'Grüße' });
  expect(ids(await own.listAllDocTemplates())).toContain('ours');
  expect(ids(await others.listAllDocTemplates())).not.toContain('ours');
  await expect(others.getDocTemplate(template)).rejects.toThrow('no such');
});

test.each([
  [{ type: 'hideCursor' }, true],
  [{ type: 'locateCursor', to: { clientid: 'company' }, reqid: '1' }, true],
  [{ type: 'propSingle', cid: 'a', eid: 'a', propName: 'text', propValue: 'mine' }, false],
  [{ type: 'loadScripts', scripts: [] }, false],
  [{ type: 'updateDraw', event: 'mouseup', drawOpacity: 1 }, false],
  [{ type: 'ofAnotherVersion' }, false],
])('a reviewer may send %o: %s', async (changeobj, isTaken) => {
  const { projectid } = await newProject();
  const socket = io(service.url, { auth: { ...reviewer }, transports: ['websocket'], forceNew: true });
  onTestFinished(() => void socket.disconnect());
  // The socket has to be in the project before it sends a change, so that the reply is about the
  // role and not about a missing project.
  await socket.emitWithAck('adduser', joinString('session', reviewer.username, projectid));
  const reply = await socket.emitWithAck('sendmsg', { cmd: 'changesync', sessionID: 'session', pageid: 'page', changeobj });
  // A change that is taken is acknowledged with an empty object. The refused cases include a type
  // that the service does not know.
  expect(reply).toEqual(isTaken ? {} : { refused: 'Your role in this project does not allow this.' });
});
