/*
 * Tests what becomes of shared work when an account is deleted: who inherits it, what is erased,
 * who is told, and how names and login codes live on. The tests share one service and its
 * database, so each has people and spaces of its own. Scenes are mostly set through the managers,
 * and states that these do not offer are written straight into the accounts or the database. A
 * test then deletes an account and reads the result from the dashboards of the others or from the
 * stores.
 */
import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import type { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import type { QZ_DesignFileManager } from '#contract/managers/QZ_DesignFileManager.ts';
import type { QZ_FeedbackManager } from '#contract/managers/QZ_FeedbackManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { QZ_TeamManager } from '#contract/managers/QZ_TeamManager.ts';
import type { Role } from '#contract/records/ProjectRecord.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { Alerts } from '../../notices/Alerts.ts';
import { startTestService } from '../../startTestService.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { Chats } from '../chat/Chats.ts';

const service = await startTestService();
afterAll(() => service.close());
const { database, accounts } = service.inside;
const account = service.manager<QZ_AccountManager>('QZ_AccountManager');
const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager');
const members = service.manager<QZ_AtelionShareManager>('QZ_AtelionShareManager');
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
/**
 * The first name is the one that tests look for later, as in “bert Byron”; the surname is supplied
 * by signUp of the test service.
 */
const signUp = (name: string) => service.signUp(`${name}@example.com`, name);

/**
 * The title doubles as the id, so no two spaces in these tests may have the same one. Mates are
 * added in the order given. With 'joins' they also take a seat in the team of the owner, and
 * without it they stay guests.
 */
async function newSpace(owner: UserRecord, title: string, mates: [UserRecord, Exclude<Role, 'Owner'>, 'joins'?][] = []): Promise<void> {
  await spaces.create('', { id: title, title }, owner);
  for (const [mate, role, answer] of mates) {
    await members.addCollaborator(owner, title, mate.username, role);
    if (answer) await service.manager<QZ_TeamManager>('QZ_TeamManager').answerSeat(mate, owner.company, true);
  }
}

/**
 * The title is id and content too. What is pinned comes last in the spread, so it can override the
 * defaults, as it does for Votes with its own projectType.
 */
const newBoard = (owner: UserRecord, title: string, spaceId?: string, pinned = {}) =>
  projects.create(owner, { id: title, spaceId, title, projectType: 'uidrawing', drawingType: 'mindcove', data: title, ...pinned });

/** What stands in somebody's window, with their role. */
async function listOf(user: UserRecord): Promise<string[]> {
  // Built-in spaces are left out, and the result is sorted, so expectations need not know the
  // order of the dashboard. An entry reads like “Plans Owner”.
  const { spaces, recentProjects } = await account.getDashboardListing(user);
  return [...spaces.filter(({ builtIn }) => !builtIn), ...recentProjects]
    .map(({ title, permissionType }) => `${title} ${permissionType}`)
    .sort();
}

const alertsOf = async (user: UserRecord) => (await account.getDashboardListing(user)).logshared.map(({ logMessage }) => logMessage);

test('who deletes their account leaves the team what it works on, and takes along the rest', async () => {
  const [ada, bert, cleo, dora, guest] = await Promise.all(['ada', 'bert', 'cleo', 'dora', 'guest'].map(signUp));
  // Elements taken from a mapped array may be undefined to the compiler, and this check narrows
  // them for the rest of the test.
  if (!ada || !bert || !cleo || !dora || !guest) throw new Error('Somebody has no account');
  // Bert is to inherit this one as its Admin, although Cleo is added before him and has a seat as
  // well.
  await newSpace(ada, 'Plans', [
    [cleo, 'Editor', 'joins'],
    [bert, 'Admin', 'joins'],
    [guest, 'Reviewer'],
  ]);
  // Cleo did not join for this space, but the seat from Plans counts for the whole team, so it can
  // pass to her.
  await newSpace(ada, 'Sales', [
    [cleo, 'Editor'],
    [guest, 'Reviewer'],
  ]);
  // Nobody can inherit this: Dora may edit but has no seat in the team, and Bert has a seat but is
  // only a Reviewer.
  await newSpace(ada, 'Client', [
    [dora, 'Editor'],
    [bert, 'Reviewer'],
  ]);
  // Bert is an Editor with a seat, yet a space in the trash finds no heir. It is missing from the
  // list of shared work and goes with the account.
  await newSpace(ada, 'Trashed', [[bert, 'Editor']]);
  await spaces.deleteAtelion(ada, 'Trashed', '');
  await newSpace(ada, 'Own');
  await newBoard(ada, 'Roadmap', 'Plans');
  await service.upload(ada, 'upload', { project: 'Roadmap', uid: 'shot' }, 'picture');
  await newBoard(ada, 'Together');
  // Its category is the id of the board Together. Votes is shared with nobody itself, and still
  // follows that board to Bert.
  await newBoard(ada, 'Votes', undefined, { projectType: 'powerup', category: 'Together' });
  await projects.addCollaborator(ada, 'Together', bert.username, 'Editor');
  await newBoard(ada, 'Diary');
  await members.addCollaborator(ada, 'Plans', 'invited@elsewhere.example', 'Editor');
  // Kept for the end: the invitation to Plans must still open once the space belongs to Bert.
  const key = /join\?key=(\S+)/.exec(service.lastMail())?.[1];
  database.run(
    "INSERT INTO brandKits (id, company, name, headingFont, bodyFont, notes, colors, logos) VALUES ('k', ?, '', '', '', '', '[]', '[]')",
    ada.company,
  );

  // Asked before the deletion, this foretells what will happen. Plans counts 3 others, namely
  // Cleo, Bert and the guest; the address that is merely invited does not count.
  const told = (await account.listSharedWork(ada)).map(({ title, others, heir }) => `${title} ${others} ${heir?.name ?? 'erased'}`);
  expect(told).toEqual(['Client 2 erased', 'Plans 3 bert Byron', 'Sales 2 cleo Byron', 'Together 1 bert Byron']);
  expect(await account.deleteAccount(ada, 'correct horse')).toBe('success');

  // The order is Bert, Cleo, Dora, guest. Roadmap comes along with Plans, each person keeping
  // their role there, and Dora is left with nothing because Client had no heir.
  expect(await Promise.all([bert, cleo, dora, guest].map(listOf))).toEqual([
    ['Plans Owner', 'Roadmap Owner', 'Together Owner', 'Votes Owner'],
    ['Plans Editor', 'Roadmap Editor', 'Sales Owner'],
    [],
    ['Plans Reviewer', 'Roadmap Reviewer', 'Sales Reviewer'],
  ]);
  expect(await alertsOf(bert)).toEqual(
    expect.arrayContaining([expect.stringMatching(/“Plans” is yours now/), expect.stringMatching(/“Client” is gone/)]),
  );
  expect(await alertsOf(dora)).toEqual([expect.stringMatching(/“Client” is gone/)]);
  // The upload now lies in the folder of Bert's company, so the files have moved with the board
  // and not just its record.
  expect(service.inside.files.find(`app/lattico/company/${bert.company}/projects/Roadmap/images/shot`)).toBeDefined();
  expect((await fetch(`${service.url}invitation?key=${key}`)).ok).toBe(true);
  expect(database.all('SELECT company FROM brandKits')).toEqual([{ company: bert.company }]);
  // Own and Diary were shared with nobody, Client had no heir and Trashed was in the trash: no row
  // of them may remain.
  expect(
    database.all("SELECT id FROM spaces WHERE id IN ('Client', 'Trashed', 'Own') UNION SELECT id FROM projects WHERE id = 'Diary'"),
  ).toEqual([]);
});

test('what somebody has said and done in a team stays when they have no account any more, under their name', async () => {
  const [noor, olaf] = [await signUp('noor'), await signUp('olaf')];
  await newSpace(olaf, 'Review', [[noor, 'Editor', 'joins']]);
  await newBoard(olaf, 'Wall', 'Review');
  const files = service.manager<QZ_DesignFileManager>('QZ_DesignFileManager');
  const picture = await sharp({ create: { width: 9, height: 9, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  const [, answer] = await service.upload(olaf, 'designfileupload', { spaceid: 'Review' }, new Uint8Array(picture));
  const { designfileid } = JSON.parse(answer);
  const [version] = (await files.getDesignFile(olaf, designfileid)).versions;
  // The marker ties the comments to one version of the design file, and the same object serves to
  // save, answer and delete them.
  const marker = { id: 'spot', designfileid, designfileversionid: version?.id ?? '', marker: '1,1' };
  await files.saveComments(noor, marker, { id: 'first', message: 'Too red' });
  await files.saveReplyComments(olaf, marker, { id: 'second', message: 'Is it?' });
  const entry = { id: 'moved', type: 'project', operation: 'new', label: 'Wall', action: true, spaceid: 'Review', projectid: 'Wall' };
  await projects.addActivity(noor, entry, false);
  const said = { id: 'hello', creator: noor.username, creatorFirstName: 'noor', createDate: new Date().toISOString(), message: 'Hello' };
  // Only some fields of a chat message are filled in, hence the cast. The message goes straight to
  // Chats, without a connection of Noor's.
  service.inside.use(Chats).add('Wall', said as never);
  const feedback = service.manager<QZ_FeedbackManager>('QZ_FeedbackManager');
  // The entry is kept as the service returned it, to be shown again after its writer is gone.
  const pinned = await feedback.addPinEntry(noor, 'Wall', { id: 'pinned', message: 'Here' });

  await account.deleteAccount(noor, 'correct horse');
  const [{ messages = [] } = {}] = (await files.getDesignFile(olaf, designfileid)).versions[0]?.comments ?? [];
  // The full name is still there although no account can supply it any more, and the thread keeps
  // its order.
  expect(messages.map(({ creatorName, message }) => `${creatorName}: ${message}`)).toEqual(['noor Byron: Too red', 'olaf Byron: Is it?']);
  // Olaf removes the words of somebody who has no account: the call must not fail for want of the
  // creator.
  await files.deleteComments(olaf, marker, { id: 'first' });
  // An empty list means that the entry of the deleted account still passes as genuine.
  expect(await feedback.findForgedEntries(olaf, 'Wall', [{ ...pinned }])).toEqual([]);
  // The activity can still be filtered by the name. The address in creator is emptied, while
  // creatorName keeps “noor Byron”.
  const [done] = await projects.listSpaceActivity(olaf, olaf.company, 'Review', 10, 0, 'noor', 'all');
  expect(done).toMatchObject({ creator: '', creatorName: 'noor Byron', label: 'Wall' });
  expect(service.inside.use(Chats).historyForAll('Wall').messages).toEqual([
    expect.objectContaining({ creatorFirstName: 'noor', message: 'Hello' }),
  ]);
});

test('a team with accounts of its own goes on under one of them, with its seats; never under one that was closed', async () => {
  const [eve, outside] = [await signUp('eve'), await signUp('outside')];
  // Makes an account inside the company of Eve, unlike signUp, which gives a person a team of
  // their own. It is marked as verified by hand because no mail is answered here.
  const hire = (name: string) => {
    const username = `${name}@example.com`;
    accounts.create({ username, firstName: name, lastName: '' }, '', eve.company);
    accounts.markVerified(username);
    return accounts.find(username) as UserRow;
  };
  // The closed account comes before mate in all that follows, so mate can become the owner only
  // because the other is inactive.
  const [closed, mate] = [hire('closed'), hire('mate')];
  // Outside has the stronger role in the space and a seat, but comes from another team. An account
  // of the team itself goes before them.
  await newSpace(eve, 'Office', [[outside, 'Admin', 'joins']]);
  for (const { username } of [closed, mate]) await members.addCollaborator(eve, 'Office', username, 'Editor');
  await account.update2FA(eve, true);
  const { rooms } = service.inside;
  await rooms.changeRights(() => accounts.setActive(closed, false));
  await account.deleteAccount(eve, 'correct horse');
  expect(accounts.ownerOf(mate)).toBe(mate.username);
  const alerts = service.inside.use(Alerts).list(mate);
  expect(alerts.map(({ creatorName, logtype }) => `${creatorName} ${logtype}`)).toEqual([
    'eve Byron TEAM-OWNER',
    'eve Byron ADD-SPACE-OWNER',
  ]);
  // The space keeps the company id of Eve, so the team outlives the account that began it.
  expect(service.inside.spaces.find(mate, 'Office')).toMatchObject({ permissionType: 'Owner', clientid: eve.company });
  // The setting that Eve made still holds for those with a seat, even though the outsider belongs
  // to another company.
  expect(accounts.asksForCode(accounts.find(outside.username) as UserRow)).toBe(true);

  // The last who can sign in leaves a team that nobody runs, until somebody is let in again.
  await rooms.changeRights(() => database.run('DELETE FROM users WHERE username = ?', mate.username));
  // Only the closed account is left now. The team then has no owner, and nobody is asked for a
  // code.
  expect([accounts.ownerOf(closed), accounts.asksForCode(closed)]).toEqual(['', false]);
  await rooms.changeRights(() => accounts.setActive(closed, true));
  // Letting the account in again makes it the owner, and codes are asked for once more, so the
  // setting was kept in the meantime.
  expect([accounts.ownerOf(closed), accounts.asksForCode(closed)]).toEqual([closed.username, true]);
});

test('login codes go on in the team of an heir who is alone there, and others read that they have ended', async () => {
  const [gwen, alone, boss, mate] = await Promise.all(['gwen', 'alone', 'boss', 'mate-of-boss'].map(signUp));
  if (!gwen || !alone || !boss || !mate) throw new Error('Somebody has no account');
  // Alone has nobody else in a team of their own, so the setting for login codes can pass to them
  // together with the space.
  await newSpace(gwen, 'Studio', [[alone, 'Editor', 'joins']]);
  await newSpace(gwen, 'Fair', [[boss, 'Editor', 'joins']]);
  // With Mate in the team, taking over the setting would force codes on somebody who has nothing
  // to do with Gwen. Boss is only told of it.
  await newSpace(boss, 'Agency', [[mate, 'Editor', 'joins']]);
  // Gwen has a seat in this team herself. As she is the one who leaves, Alone must count as being
  // alone all the same.
  await newSpace(alone, 'Hobby', [[gwen, 'Editor', 'joins']]);
  await account.update2FA(gwen, true);
  await account.deleteAccount(gwen, 'correct horse');
  // Asks by a real sign-in, so it shows what the person would meet and not just what is stored.
  const asked = async ({ username }: UserRecord) => (await accounts.signIn(username, 'correct horse'))?.auth2fa;
  expect([await asked(alone), await asked(boss), await asked(mate)]).toEqual([true, false, false]);
  expect(await alertsOf(alone)).toContainEqual(expect.stringMatching(/your team asks for login codes now/));
  expect(await alertsOf(boss)).toContainEqual(expect.stringMatching(/login codes, and yours does not/));
  expect(await alertsOf(mate)).not.toContainEqual(expect.stringMatching(/login codes/));
});

test('a deletion that fails in the middle and is tried again leaves nobody without word', async () => {
  const [hugo, heir, guest] = await Promise.all(['hugo', 'heir-of-hugo', 'guest-of-hugo'].map(signUp));
  if (!hugo || !heir || !guest) throw new Error('Somebody has no account');
  await newSpace(hugo, 'Shop', [[heir, 'Editor', 'joins']]);
  // The guest has no seat and is a Reviewer, so Stall has no heir and must be deleted. That is the
  // step made to fail below.
  await newSpace(hugo, 'Stall', [[guest, 'Reviewer']]);
  await account.update2FA(hugo, true);
  // The trigger aborts the deletion of this one row. Shop has been handed on by then, so the work
  // stops halfway.
  database.run("CREATE TRIGGER failing BEFORE DELETE ON spaces WHEN old.id = 'Stall' BEGIN SELECT raise(ABORT, 'disk full'); END");
  await expect(account.deleteAccount(hugo, 'correct horse')).rejects.toThrow();
  // The heir hears of Shop at once, in words that fit an account which still exists: “Is
  // deleting”.
  const toHeir = [expect.stringMatching(/login codes now/), expect.stringMatching(/^Is deleting .*“Shop” is yours now/)];
  expect(await alertsOf(heir)).toEqual(expect.arrayContaining(toHeir));
  // Stall still stands after the failure, so telling the guest that it is gone would be untrue.
  expect(await alertsOf(guest)).toEqual([]);

  database.run('DROP TRIGGER failing');
  expect(await account.deleteAccount(hugo, 'correct horse')).toBe('success');
  // Still two alerts, as after the first attempt: the second one repeats nothing that the heir has
  // been told.
  expect(await alertsOf(heir)).toHaveLength(2);
  // The account is gone now, so the wording changes to “Deleted”.
  expect(await alertsOf(guest)).toEqual([expect.stringMatching(/^Deleted .*“Stall” is gone/)]);
});
