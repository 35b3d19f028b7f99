import { afterAll, expect, test, vi } from 'vitest';
import type { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_FeedbackManager } from '#contract/managers/QZ_FeedbackManager.ts';
import type { QZ_PackManager } from '#contract/managers/QZ_PackManager.ts';
import type { QZ_PowerupManager } from '#contract/managers/QZ_PowerupManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { QZ_RevisionManager } from '#contract/managers/QZ_RevisionManager.ts';
import type { QZ_UserManager } from '#contract/managers/QZ_UserManager.ts';
import { promptPicturePath } from '#contract/prompt-pictures.ts';
import { longestTitle } from '#contract/records/ProjectRecord.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { startTestService } from '../startTestService.ts';

// What its asker has the right to, and what cannot be all the same: it is said why, and nothing has changed.

const service = await startTestService();
afterAll(() => service.close());
const { database } = service.inside;
const [ada, bert] = [await service.signUp('ada@example.com'), await service.signUp('bert@example.com')];
// Their first call would leave this.
for (const user of [ada, bert]) service.inside.accounts.fileKeyOf(user);
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager');
const packs = service.manager<QZ_PackManager>('QZ_PackManager', ada);
const powerups = service.manager<QZ_PowerupManager>('QZ_PowerupManager');
const users = service.manager<QZ_UserManager>('QZ_UserManager');
const accounts = service.manager<QZ_AccountManager>('QZ_AccountManager');
const revisions = service.manager<QZ_RevisionManager>('QZ_RevisionManager');
const visitors = service.manager<QZ_FeedbackManager>('QZ_FeedbackManager', { ...ada, password: '' });

const newProject = (id: string) => projects.create(ada, { id, title: id, projectType: 'uidrawing', drawingType: 'wireframe' });
for (const id of ['board', 'locked']) await newProject(id);
await projects.savePage(ada, { projectid: 'board', eid: 'p', name: 'P', data: '<page/>' });
await projects.addCollaborator(ada, 'board', bert.username, 'Editor');
const link = { urlview: 'page', enableExport: true, enableComments: true, enableDocs: true, key: '', slug: 'open-to-all' };
await projects.savePublicLink(ada, 'board', link);

const upload = async (user: UserRecord, path: string, fields: Record<string, string>, content: BlobPart) => {
  const [status, text] = await service.upload(user, path, fields, content);
  if (status !== 200) throw new Error(text);
};
const post = async (path: string, fields: Record<string, string>) => {
  const response = await fetch(service.url + path, { method: 'POST', body: new URLSearchParams(fields) });
  if (!response.ok) throw new Error(await response.text());
};
const lastKey = () => /key=(\S+)/.exec(service.lastMail())?.[1] ?? '';

const png = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64');
const recording = { projectid: 'board', pageid: 'p', cid: 'pin', commentid: 'said', type: 'audio' };
const [wave, shown] = [Buffer.from('RIFF\0\0\0\0WAVEfmt ', 'latin1'), { project: 'board', key: crypto.randomUUID() }];
const comment = { projectid: 'board', pageid: 'p', message: 'Hello', creatorName: 'Vic', id: 'theirs' };
const [merged, revision] = ['merged___DBPACK', { id: 'r', projectid: 'locked', pageid: 'p', note: 'First' }];

let installed: { readonly installationid: string } | undefined;

/** By what they read: what is there before, and what is refused then. */
const cases: Readonly<Record<string, readonly [before: () => unknown, attempt: () => Promise<unknown>]>> = {
  'A title cannot be empty': [() => {}, () => projects.rename(ada, '', { id: 'board', title: ' \n' })],
  'A title cannot exceed': [() => {}, () => projects.rename(ada, '', { id: 'board', title: 'x'.repeat(longestTitle + 1) })],
  'A workspace needs an id of letters and digits.': [() => {}, () => spaces.create('', { id: 'default', title: 'Mine' }, ada)],
  'This workspace is in the trash.': [
    async () => {
      await spaces.create('', { id: 'old', title: 'Old' }, ada);
      await spaces.deleteAtelion(ada, 'old', '');
    },
    () => spaces.renameAtelion(ada, 'old', '', 'New'),
  ],
  'A pack cannot have this id.': [() => {}, () => packs.createPack(ada, { id: 'board', name: 'Mine', clientid: ada.company })],
  'The symbols of a project are no pack of their own.': [
    () => {},
    () => packs.updatePack(ada, { id: 'board', name: 'Mine', includeCommon: false, linkedSkillId: '' }),
  ],
  'A merged pack has no components of its own.': [
    () => packs.createPack(ada, { id: merged, name: 'All', clientid: ada.company }, '[]' as never),
    () => packs.saveComponent(ada, merged, { id: 'one', name: 'One', data: '<library/>' }),
  ],
  'This item was not pinned by a power-up.': [() => {}, () => projects.unpinPowerupData(ada, 'board')],
  'You are not in the team of this project.': [
    async () => {
      installed = await powerups.installPowerup(ada, 'translations', 'board');
    },
    () => powerups.putStoreData(bert, installed?.installationid ?? '', 'plan', '"His"', 'team', 'board'),
  ],
  'This recording belongs to somebody else.': [
    () => upload(ada, 'media-upload', recording, wave),
    () => upload(bert, 'media-upload', recording, wave),
  ],
  'This address is taken.': [() => upload(ada, promptPicturePath, shown, png), () => upload(bert, promptPicturePath, shown, png)],
  'This comment has been posted already.': [
    () => visitors.addFeedback(ada, comment),
    () => visitors.addFeedback(ada, { ...comment, message: 'Other words' }),
  ],
  'Name is required': [() => {}, () => visitors.addFeedback(ada, { ...comment, id: 'nameless', creatorName: ' ' })],
  'This user is no longer invited.': [() => {}, () => users.sendInvite('', ada, { id: 'board' }, 'dora@example.com', '', false)],
  'This user is no member.': [() => {}, () => projects.updateCollaborator(ada, 'board', 'dora@example.com', 'Admin')],
  'This user has joined already': [() => {}, () => users.getInviteLink(ada, 'board', bert.username)],
  'This project cannot be changed now.': [
    async () => {
      await revisions.addRevision(ada, { ...revision, auto: false }, '<page/>');
      await projects.updateReadonlyProject(ada, { id: 'locked' });
    },
    () => revisions.changeRevisionNote(ada, { ...revision, note: 'Second' }),
  ],
  'A Quazel account already exists with this Email ID': [
    async () => {
      await accounts.changeID(ada, 'wanted@example.com', 'correct horse');
      await service.signUp('wanted@example.com');
    },
    () => post('address', { key: lastKey(), password: 'correct horse' }),
  ],
};

/** All that the service keeps. */
function kept(): unknown {
  const tables = database.all<{ name: string }>("SELECT name FROM sqlite_master WHERE type = 'table' AND sql NOT LIKE '%VIRTUAL%'");
  return Object.fromEntries(tables.map(({ name }) => [name, database.all(`SELECT * FROM "${name}"`)]));
}

test.each(Object.entries(cases))('%s', async (words, [before, attempt]) => {
  await before();
  const state = kept();
  await expect(attempt()).rejects.toThrow(words);
  expect(kept()).toEqual(state);
});

test.each([
  { what: 'an invitation', days: 14, ask: () => projects.addCollaborator(ada, 'board', 'eve@example.com', 'Editor'), path: 'invitation' },
  { what: 'a new address', days: 1 / 24, ask: () => accounts.changeID(bert, 'bertram@example.com', 'correct horse'), path: 'newaddress' },
])('the link of $what opens for as long as its mail says, and no longer', async ({ days, ask, path }) => {
  await ask();
  const [key, sent] = [lastKey(), Date.now()];
  const opensAfter = async (time: number) => {
    vi.setSystemTime(sent + time);
    const { ok } = await fetch(`${service.url}${path}?${new URLSearchParams({ key })}`);
    vi.useRealTimers();
    return ok;
  };
  const end = days * 86_400_000;
  expect([await opensAfter(end - 60_000), await opensAfter(end + 60_000)]).toEqual([true, false]);
});
