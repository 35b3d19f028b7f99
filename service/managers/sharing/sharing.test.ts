/*
 * Tests sharing from end to end against one running service: invitations by mail and by link,
 * roles and withheld rights, the list of a team, and what visitors see through a public link. Ada,
 * Bert and Cleo live through the whole run, and so does what tests leave behind, which is why
 * boards get random ids and counts are compared with an earlier state where needed. Most steps go
 * through the managers, while forms, pictures and redirects are asked for over HTTP. Many
 * invitations are followed by the key in the last mail, which has to be read before the next mail
 * goes out.
 */
import { gzipSync } from 'node:zlib';
import { afterAll, describe, expect, onTestFinished, test, vi } from 'vitest';
import type { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import type { QZ_FeedbackManager } from '#contract/managers/QZ_FeedbackManager.ts';
import type { QZ_ImageManager } from '#contract/managers/QZ_ImageManager.ts';
import type { QZ_LogSharedManager } from '#contract/managers/QZ_LogSharedManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { QZ_SiteMapManager } from '#contract/managers/QZ_SiteMapManager.ts';
import type { QZ_TeamManager } from '#contract/managers/QZ_TeamManager.ts';
import type { QZ_UserManager } from '#contract/managers/QZ_UserManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { startTestService } from '../../startTestService.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { projectFolder } from '../../store/Files.ts';
import { PublicLinks } from '../../store/PublicLinks.ts';
import { isNamed } from './Members.ts';

const service = await startTestService();
afterAll(() => service.close());
const [ada, bert, cleo] = [
  await service.signUp('ada@example.com'),
  await service.signUp('bert@example.com'),
  await service.signUp('cleo@example.com'),
];
const as = (user?: UserRecord) => service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
/**
 * The visitor carries the record of Ada but is answered as somebody who has not signed in, as the
 * refusals further down show.
 */
const [projects, visitor] = [as(), as({ ...ada, password: '' })];
const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager');
const members = service.manager<QZ_AtelionShareManager>('QZ_AtelionShareManager');
/**
 * Everything is allowed by default. A test spreads this, adds a slug and switches off what it is
 * about.
 */
const link = { urlview: 'page', enableExport: true, enableComments: true, enableDocs: true, key: '' };

async function newProject(spaceId?: string): Promise<string> {
  // The random id keeps the boards of different tests apart, though all have the same title.
  const id = crypto.randomUUID();
  await projects.create(ada, {
    id,
    spaceId,
    title: 'Plan',
    projectType: 'uidrawing',
    drawingType: '',
    data: '<tree/><page eid="p" pageName="P"></page>',
  });
  // The tree above only lists page p, and its content is saved here. Tests rely on both, and on
  // the image called picture.
  await projects.savePage(ada, { projectid: id, eid: 'p', name: 'P', data: '<page/>' });
  await service.upload(ada, 'upload', { project: id, uid: 'picture' }, 'pixels');
  return id;
}

/**
 * A body of URLSearchParams makes fetch send a form, as a browser would from the page.
 */
const post = (path: string, fields: Record<string, string>) =>
  fetch(service.url + path, { method: 'POST', body: new URLSearchParams(fields) });
/**
 * Goes without a session, so the picture is judged by the public link alone, or by the cookie that
 * is given.
 */
const seesPicture = async (id: string, cookie = '') =>
  (await fetch(`${service.url}files/${projectFolder({ id, company: ada.company })}/images/picture`, { headers: { cookie } })).ok;

/**
 * Reads the mail that was sent last, so it must be called before the next step that sends one.
 */
const lastKey = () => /join\?key=(\S+)/.exec(service.lastMail())?.[1] ?? '';

test('only who has the mail takes up an invitation, once, and not after it was withdrawn', async () => {
  const id = await newProject();
  const account = { firstName: 'Dora', password: 'another horse' };
  await projects.addCollaborator(ada, id, 'gone@example.com', 'Editor');
  // Taken before the removal, to show that a key in a mail that has arrived stops working.
  const withdrawn = lastKey();
  await projects.removeCollaborator(ada, id, 'gone@example.com');
  expect((await post('join', { ...account, key: withdrawn })).ok).toBe(false);

  // Written with a capital here and signed up in lower case below: the invitation must still find
  // its person.
  await projects.addCollaborator(ada, id, 'Dora@example.com', 'Editor');
  const key = lastKey();
  const early = await service.signUp('dora@example.com');
  // Signing up under the address proves nothing about the mailbox, so the board stays closed until
  // the key is used.
  await expect(as(early).getProjectInfoData('', id)).rejects.toThrow('no access');
  // The address has an account by now, with the password from signUp. “another horse” is not it,
  // and the key alone does not get past that.
  expect(await (await post('join', { ...account, key })).text()).toContain('enter its password');
  // A person with an account gives no more than its password.
  const joining = () => post('join', { key, password: 'correct horse' });
  // The elements are awaited in order, so the first request takes up the invitation and the second
  // finds the key used.
  expect([(await joining()).ok, (await joining()).ok]).toEqual([true, false]);
  expect(await as(early).getProjectInfoData('', id)).toMatchObject({ permissionType: 'Editor' });

  // The service is running already, so this works only because the setting is read when somebody
  // is added.
  vi.stubEnv('QZ_TEMPORARY_MAIL_DOMAINS', 'brief.example');
  expect(await projects.addCollaborator(ada, id, 'x@brief.example', 'Editor')).toBe('spam');
  vi.unstubAllEnvs();
});

test('a whole team is invited at once, and then nobody more is added without hearing of it', async () => {
  const id = await newProject();
  // Eve sends as an Admin, so the limit can be reached without using up what Ada may send.
  const eve = await service.signUp('eve@example.com');
  await projects.addCollaborator(ada, id, 'eve@example.com', 'Admin');
  const invite = (number: number) => as(eve).addCollaborator(eve, id, `user${number}@elsewhere.example`, 'Reviewer');
  // The numbers 0 to 399 make 400 mails, all of which must pass. The next one is over the limit.
  for (let number = 0; number < 400; number++) expect(await invite(number)).toBe('success');
  const key = lastKey();
  // Sending an invitation again counts like a new one, so this is the mail that is refused.
  const again = service.manager<QZ_UserManager>('QZ_UserManager').sendInvite('', eve, { id }, 'user399@elsewhere.example', '', false);
  await expect(again).rejects.toThrow('You have sent very many mails');
  // The refusal must come before the key is replaced. Otherwise the link that has arrived would be
  // dead and no new one on its way.
  expect((await fetch(`${service.url}invitation?key=${key}`)).ok, 'the link of the mail that arrived').toBe(true);
  await expect(invite(400)).rejects.toThrow('You have sent very many mails');
  // The refused invitation has left no row, so nobody is invited without getting a mail.
  expect(service.inside.database.get('SELECT 1 FROM invitations WHERE userid = ?', 'user400@elsewhere.example')).toBeUndefined();
  // The limit goes by the sender: Ada can still invite the person whom Eve could not.
  expect(await projects.addCollaborator(ada, id, 'user400@elsewhere.example', 'Reviewer')).toBe('success');
});

test('an address that nobody has confirmed waits for what is shared with it; a link that is handed over opens what its sender shares', async () => {
  vi.stubEnv('QZ_TRUSTED_MAIL_DOMAINS', '');
  // Undone by this hook and not by a last line, so the next tests get the setting back even if
  // this one fails.
  onTestFinished(() => void vi.unstubAllEnvs());
  const squatter = await service.signUp('boss@example.com');
  const [id, second, other] = [await newProject(), await newProject(), await newProject()];
  for (const each of [id, second]) await projects.addCollaborator(ada, each, squatter.username, 'Editor');
  // Bert has to be confirmed, or his share of the third board would wait for him and he could not
  // invite anybody there.
  service.inside.accounts.markVerified(bert.username);
  await projects.addCollaborator(ada, other, bert.username, 'Admin');
  // Only Bert shares this board with the squatter, so it shows where the reach of a link from Ada
  // ends.
  await as(bert).addCollaborator(bert, other, squatter.username, 'Editor');
  // The account exists and the board is shared, but nothing opens while the address is
  // unconfirmed.
  await expect(as(squatter).getProjectInfoData('', id)).rejects.toThrow('no access');
  await expect(projects.copyProject(ada, '', { id } as never, squatter.username)).rejects.toThrow('Nobody has confirmed');

  const invitations = service.manager<QZ_UserManager>('QZ_UserManager');
  const key = (await invitations.getInviteLink(ada, id, squatter.username)).split('key=')[1] ?? '';
  // Read without signing in: this is what anybody with the link learns, including that the address
  // has an account.
  const told = await fetch(`${service.url}invitation?key=${key}`);
  expect(await told.json()).toMatchObject({
    userid: squatter.username,
    hasAccount: true,
    kind: 'board',
    id,
    role: 'Editor',
    sender: 'Ada Byron',
  });
  const hers = service.manager<QZ_UserManager>('QZ_UserManager', squatter);
  // Two boards from Ada and one from Bert.
  expect(await hers.countInvitations(squatter)).toBe(3);
  // Cleo has a valid key, but it was made out to another address.
  await expect(service.manager<QZ_UserManager>('QZ_UserManager', cleo).acceptInvitation(cleo, key)).rejects.toThrow('is for boss@');
  const account = { firstName: 'Boss', password: 'correct horse' };
  // The link came from Ada and not from the mailbox. It shows that she means this person, and
  // nothing about who reads the mail.
  expect((await post('join', { ...account, key })).ok).toBe(true);
  const later = await newProject();
  await projects.addCollaborator(ada, later, squatter.username, 'Editor');
  // The link was for the first board, yet it opens the second and the later one too, since Ada
  // shares them all.
  for (const each of [id, second, later])
    expect(await as(squatter).getProjectInfoData('', each)).toMatchObject({ permissionType: 'Editor' });
  // Bert has not vouched for this person, so his board goes on waiting.
  await expect(as(squatter).getProjectInfoData('', other)).rejects.toThrow('no access');
  // Confirming the address itself lifts the wait for whatever is left, no matter who shared it.
  service.inside.accounts.markVerified(squatter.username);
  expect(await as(squatter).getProjectInfoData('', other)).toMatchObject({ permissionType: 'Editor' });
});

test('an administrator makes no other one by joining under the address of somebody whom the owner has invited', async () => {
  vi.stubEnv('QZ_TRUSTED_MAIL_DOMAINS', '');
  onTestFinished(() => void vi.unstubAllEnvs());
  const [id, boss] = [await newProject(), 'invited-boss@elsewhere.example'];
  service.inside.accounts.markVerified(bert.username);
  await projects.addCollaborator(ada, id, bert.username, 'Admin');
  await projects.addCollaborator(ada, id, boss, 'Admin');
  // Bert lowers the invitation to Editor first, as an Admin gets no link for an invitation as
  // Admin.
  await as(bert).updateCollaborator(bert, id, boss, 'Editor');
  const link = await service.manager<QZ_UserManager>('QZ_UserManager', bert).getInviteLink(bert, id, boss);
  // The account is joined by the link that Bert had in his hands, so nothing but his word ties it
  // to the invited boss.
  expect((await post('join', { key: link.split('key=')[1] ?? '', firstName: 'Boss', password: 'correct horse' })).ok).toBe(true);
  const give = (role: 'Admin' | 'Editor' | 'Reviewer') => projects.updateCollaborator(ada, id, boss, role);
  // If this were allowed, Bert could join under the address himself and become Admin as soon as
  // Ada raised the role.
  await expect(give('Admin')).rejects.toThrow('Or remove them, invite them again as Admin, and hand them the link.');
  // Lowering a role gives nothing away and stays possible.
  expect(await give('Reviewer')).toBe('success');
  await projects.removeCollaborator(ada, id, boss);
  await projects.addCollaborator(ada, id, boss, 'Admin');
  // Ada follows the advice of the refusal. This link comes from the owner herself, so she answers
  // for whoever uses it.
  const own = await service.manager<QZ_UserManager>('QZ_UserManager', ada).getInviteLink(ada, id, boss);
  // No first name is sent this time, because the account exists since the first joining.
  expect((await post('join', { key: own.split('key=')[1] ?? '', password: 'correct horse' })).ok).toBe(true);
  const roles = () => projects.getProjectCollaborators(ada, { id } as never).then(({ collaborators }) => collaborators);
  expect(await roles()).toContainEqual(expect.objectContaining({ userid: boss, type: 'Admin' }));
  // With the word of the owner behind the account, its role can be lowered and raised again
  // freely.
  expect([await give('Editor'), await give('Admin')]).toEqual(['success', 'success']);
});

test('an invitation to what lies in the trash waits until that is back', async () => {
  vi.stubEnv('QZ_TRUSTED_MAIL_DOMAINS', '');
  onTestFinished(() => void vi.unstubAllEnvs());
  const [id, guest] = [await newProject(), await service.signUp('trash-guest@elsewhere.example')];
  await projects.addCollaborator(ada, id, guest.username, 'Editor');
  // The same key is tried while the board is in the trash and again after it is back.
  const [key, theirs] = [lastKey(), service.manager<QZ_UserManager>('QZ_UserManager', guest)];
  await projects.moveToTrashCan(ada, '', id);
  // The invitation is neither counted nor accepted now, but it must not be deleted, or restoring
  // the board could not bring it back.
  expect(await theirs.countInvitations(guest)).toBe(0);
  await expect(theirs.acceptInvitation(guest, key)).rejects.toThrow('withdrawn');
  await projects.restoreFromTrashCan(ada, '', id, '', '', '');
  expect(await theirs.countInvitations(guest)).toBe(1);
  await theirs.acceptInvitation(guest, key);
  expect(await as(guest).getProjectInfoData('', id)).toMatchObject({ permissionType: 'Editor' });
});

test('an administrator who has left comes back neither by an invitation of their own nor by a link to that of somebody else', async () => {
  await spaces.create('', { id: 'left', title: 'Left' }, ada);
  // Asks the store directly with just a username, so no session is needed. It gives undefined for
  // somebody who is not a member.
  const roleOf = (name: string) => service.inside.spaces.find({ username: `${name}@elsewhere.example` } as UserRow, 'left')?.permissionType;
  await members.addCollaborator(ada, 'left', bert.username, 'Admin');
  await members.addCollaborator(ada, 'left', 'boss@elsewhere.example', 'Editor');
  // Ada has made this invitation and Bert mails it again, so it has two senders and can outlive
  // either of them.
  await members.sendSpaceInvite(bert, 'left', '', '', '', { userid: 'boss@elsewhere.example' } as never);
  const ofBoss = lastKey();
  // The link that Bert hands over has a key of its own, apart from the one in the mail.
  const handed = (await members.getSpaceInviteLink(bert, 'left', 'boss@elsewhere.example')).split('key=')[1] ?? '';
  for (const name of ['one', 'two']) await members.addCollaborator(bert, 'left', `${name}@elsewhere.example`, 'Editor');
  // The last mail of the loop went to two, so this is the key for that address.
  const ofOwn = lastKey();
  await members.removeCollaborator(ada, 'left', bert.username);
  const join = async (key: string) => (await post('join', { key, firstName: 'Dora', password: 'correct horse' })).ok;
  // Both keys hang on Bert alone: the link he handed over, and the invitation he made himself.
  expect([await join(handed), await join(ofOwn)]).toEqual([false, false]);
  // Nobody else takes it up for them, unless they invite anew.
  const [own, invitedThere] = ['two@elsewhere.example', async () => (await members.getSpaceShareData(ada, 'left', '')).invited ?? []];
  expect((await invitedThere()).map(({ userid }) => userid)).toEqual(['boss@elsewhere.example']);
  // Ada cannot revive what Bert has sent by mailing it again. She has to add the person anew, as
  // she does below.
  await expect(members.sendSpaceInvite(ada, 'left', '', '', '', { userid: own } as never)).rejects.toThrow('no longer invited');
  await expect(members.getSpaceInviteLink(ada, 'left', own)).rejects.toThrow('no longer invited');
  expect(await join(ofOwn)).toBe(false);
  await members.addCollaborator(ada, 'left', own, 'Reviewer');
  // The old key stays dead after the new invitation. The new one works, and gives the role that
  // Ada chose instead of the one from Bert.
  expect([await join(ofOwn), await join(lastKey()), roleOf('two')]).toEqual([false, true, 'Reviewer']);
  // Whose address is confirmed by another invitation gets what still stands.
  await projects.addCollaborator(ada, await newProject(), 'one@elsewhere.example', 'Editor');
  // Joining the board confirms the address, which must not wake the invitation to the space that
  // ended with Bert.
  expect([await join(lastKey()), roleOf('one')]).toEqual([true, undefined]);
  // Whom the former owner has invited can still come to the next one.
  const board = await newProject('left');
  await projects.addCollaborator(ada, board, 'guest@elsewhere.example', 'Reviewer');
  const ofGuest = lastKey();
  await members.addCollaborator(ada, 'left', cleo.username, 'Editor');
  // Cleo takes a seat in the team of Ada before the space is given to her.
  await service.manager<QZ_TeamManager>('QZ_TeamManager').answerSeat(cleo, ada.company, true);
  expect(await spaces.changeOwner(ada, { id: 'left' }, cleo.username)).toContain('newclientid');
  // The key mailed to the boss by Bert still works after he has left and the owner has changed,
  // since Ada had sent that invitation too. The one to the board goes on as well.
  expect([await join(ofBoss), roleOf('boss'), await join(ofGuest)]).toEqual([true, 'Editor', true]);
});

describe('an invitation to a board that two have sent', () => {
  type Sender = 'owner' | 'maker' | 'admin';
  const { sendInvite, getInviteLink } = service.manager<QZ_UserManager>('QZ_UserManager');
  const keyOf = (mail: string) => /key=(\S+)/.exec(mail)?.[1] ?? '';
  const describeLink = (key: string) => fetch(`${service.url}invitation?key=${key}`);

  /** The owner of the workspace, who has made the board there, and an administrator. */
  async function invite(by: readonly Sender[], role: 'Editor' | 'Admin' = 'Editor') {
    // The id is part of all names and addresses, so the rows of the table below do not get in the
    // way of one another.
    const id = crypto.randomUUID();
    const signUp = (name: Sender) => service.signUp(`${name}-${id}@example.com`, name);
    const users = { owner: await signUp('owner'), maker: await signUp('maker'), admin: await signUp('admin') };
    await spaces.create('', { id, title: 'Space' }, users.owner);
    // Both are Admins of the workspace. What sets the maker apart is having created the board in
    // it.
    for (const name of ['maker', 'admin'] as const) await members.addCollaborator(users.owner, id, users[name].username, 'Admin');
    const board = { id: `board-${id}`, spaceId: id, title: 'Plan', projectType: 'uidrawing', drawingType: '', data: '' };
    await as(users.maker).create(users.maker, board);
    const guest = `guest-${id}@elsewhere.example`;
    // The first sender creates the invitation and the others mail it again, so the order in the
    // array is the order of sending. For maker, admin, the last to send is the admin.
    for (const [index, name] of by.entries())
      if (index === 0) await projects.addCollaborator(users[name], board.id, guest, role);
      else await sendInvite('', users[name], board, guest, role, false);
    // The key of the latest mail, whoever sent it. The rows of the table follow this one key
    // through their changes.
    return { users, board, guest, space: id, mailed: lastKey() };
  }

  type Invited = Awaited<ReturnType<typeof invite>>;
  // Given a name, this returns a function that waits for the scene. So the table can list changes
  // before the people in it exist.
  const leave =
    (name: Sender) =>
    ({ users, space }: Invited) =>
      members.removeCollaborator(users.owner, space, users[name].username);
  // The row of the account stays and is only switched off, in contrast to erase, which deletes the
  // account.
  const close =
    (name: Sender) =>
    ({ users }: Invited) =>
      service.changeRights('UPDATE users SET isActive = 0 WHERE username = ?', users[name].username);
  const erase =
    (name: Sender) =>
    ({ users }: Invited) =>
      service.manager<QZ_AccountManager>('QZ_AccountManager').deleteAccount(users[name], 'correct horse');
  const comeBack =
    (name: Sender) =>
    ({ users, space }: Invited) =>
      members.addCollaborator(users.owner, space, users[name].username, 'Admin');
  // Null puts the board outside any workspace, so those who could invite only through the
  // workspace lose that.
  const takeOut = ({ users, board }: Invited) => spaces.updateProjectSpaceID(users.owner, board.id, null, '', '', '', '', '');

  // The sender at the end is whoever the invitation is said to come from: the latest one who may
  // still invite there. With maker and then admin, it is the admin, and the maker once the admin
  // has left. Undefined means that nobody is left and the key must be dead. The row where one
  // comes back shows that a sender is passed over and not forgotten.
  test.each<[what: string, by: Sender[], changes: ((invited: Invited) => Promise<unknown>)[], sender: Sender | undefined]>([
    ['both are there', ['maker', 'admin'], [], 'admin'],
    ['one of them has sent it again', ['maker', 'admin', 'maker'], [], 'maker'],
    ['the last to send it leaves the workspace', ['maker', 'admin'], [leave('admin')], 'maker'],
    ['the first leaves it', ['maker', 'admin'], [leave('maker')], 'admin'],
    ['the account of the owner is closed', ['owner', 'admin'], [close('owner')], 'admin'],
    ['the account of the owner is closed, who was the last', ['admin', 'owner'], [close('owner')], 'admin'],
    ['one deletes their account', ['maker', 'admin'], [erase('admin')], 'maker'],
    ['the owner takes the board out of the workspace', ['admin', 'owner'], [takeOut], 'owner'],
    ['both leave', ['maker', 'admin'], [leave('admin'), leave('maker')], undefined],
    ['both leave, and one comes back', ['maker', 'admin'], [leave('admin'), leave('maker'), comeBack('admin')], 'admin'],
    ['one leaves, and the other can no longer invite there', ['maker', 'admin'], [leave('maker'), takeOut], undefined],
  ])('%s', async (_what, by, changes, sender) => {
    const invited = await invite(by);
    // One after another, because the order matters: leaving and then coming back is not the same
    // as the reverse.
    for (const change of changes) await change(invited);
    const link = await describeLink(invited.mailed);
    // A dead link gives undefined on the left, and an undefined sender stays undefined on the
    // right, so one line serves both outcomes.
    expect(link.ok ? (await link.json()).sender : undefined).toBe(sender && `${sender} Byron`);
    // Describing and joining must agree: whatever the page shows as open can also be taken up.
    expect((await post('join', { key: invited.mailed, firstName: 'Dora', password: 'correct horse' })).ok).toBe(sender !== undefined);
    const roleOfGuest = service.inside.projects.find({ username: invited.guest } as UserRow, invited.board.id)?.permissionType;
    expect(roleOfGuest).toBe(sender && 'Editor');
  });

  test('as an administrator goes by the word of owners alone', async () => {
    // Two scenes: in the first the guest is invited as Admin by the maker and then the admin, in
    // the second as Editor by the admin alone.
    const { admin, owner } = { admin: await invite(['maker', 'admin'], 'Admin'), owner: await invite(['admin']) };
    // The admin could send the mail again, but gets no link to hand over, since whoever holds that
    // could become Admin with it.
    await expect(getInviteLink(admin.users.admin, admin.board.id, admin.guest)).rejects.toThrow(
      'Your role in this project does not allow this.',
    );
    // With the maker gone, only the admin stands behind the invitation, and their word does not
    // carry the role of Admin.
    await leave('maker')(admin);
    // By raising the role the owner becomes one who stands behind the invitation, so it survives
    // when the admin leaves.
    await projects.updateCollaborator(owner.users.owner, owner.board.id, owner.guest, 'Admin');
    await leave('admin')(owner);
    expect([(await describeLink(admin.mailed)).ok, (await describeLink(owner.mailed)).ok]).toEqual([false, true]);
  });

  test('a link that one hands over ends with them, and takes up nothing that others alone still share', async () => {
    const invited = await invite(['maker', 'admin']);
    // Set after the scene was made, so that joining by a handed link does not count as a confirmed
    // address below.
    vi.stubEnv('QZ_TRUSTED_MAIL_DOMAINS', '');
    onTestFinished(() => void vi.unstubAllEnvs());
    const { users, board, guest } = invited;
    const handed = async (name: Sender, id: string) => keyOf(await getInviteLink(users[name], id, guest));
    // Each sender gets a link of their own for the same invitation, so that one can end without
    // the other.
    const [makers, admins] = [await handed('maker', board.id), await handed('admin', board.id)];
    await leave('admin')(invited);
    expect([(await describeLink(makers)).ok, (await describeLink(admins)).ok]).toEqual([true, false]);
    // A board of the admin's own, outside the workspace, so it is not affected by their having
    // left there.
    const own = { ...board, id: `own-${board.id}`, spaceId: undefined };
    await as(users.admin).create(users.admin, own);
    await projects.addCollaborator(users.admin, own.id, guest, 'Editor');
    const joining = { key: await handed('admin', own.id), firstName: 'Admin', password: 'correct horse' };
    // The guest joins by a link from the admin, which speaks for nobody but the admin.
    expect((await post('join', joining)).ok).toBe(true);
    const roleIn = (id: string) => service.inside.projects.find({ username: guest } as UserRow, id)?.permissionType;
    // The board in the workspace is shared by the maker alone now, so it still waits for the
    // guest.
    expect([roleIn(own.id), roleIn(board.id)]).toEqual(['Editor', undefined]);
    // The link of the maker is not used up by the joining and can still open that board.
    expect((await describeLink(makers)).ok).toBe(true);
  });
});

test('the invitations of an earlier version go on, by the mail and by a link that was handed over', async () => {
  const id = crypto.randomUUID();
  await spaces.create('', { id, title: 'Earlier' }, ada);
  await members.addCollaborator(ada, id, bert.username, 'Admin');
  await members.addCollaborator(bert, id, 'early@elsewhere.example', 'Editor');
  // Bert has sent the mail and Ada hands over the link, so one invitation has two senders and two
  // keys.
  const keys = [lastKey(), (await members.getSpaceInviteLink(ada, id, 'early@elsewhere.example')).split('key=')[1]];
  // The sender by mail is the one without a handedHash. In this scene invitedBy becomes Bert and
  // handedBy becomes Ada.
  const sentBy = (column: string, isMailed: boolean) =>
    `${column} = (SELECT username FROM inviters WHERE invitation = hash AND (handedHash IS NULL) = ${isMailed})`;
  // Puts the tables back into their earlier shape, with the senders as columns of the invitation.
  // The order matters: the column is renamed first because the subqueries refer to hash, and
  // inviters is dropped only after its values were copied. Deleting the row in steps makes the
  // restart convert everything again.
  for (const sql of [
    'ALTER TABLE invitations RENAME id TO hash',
    ...['invitedBy', 'handedBy', 'handedHash', 'handedDate', 'mailDate'].map((column) => `ALTER TABLE invitations ADD ${column}`),
    `UPDATE invitations SET ${sentBy('invitedBy', true)}, ${sentBy('handedBy', false)}`,
    `UPDATE invitations SET (handedHash, handedDate) =
       (SELECT handedHash, handedDate FROM inviters WHERE invitation = hash AND username = handedBy)`,
    'DROP TABLE inviters',
    "DELETE FROM steps WHERE name = 'an invitation keeps all who have sent it'",
  ])
    service.inside.database.run(sql);
  await service.restart();
  const areOpen = () => Promise.all(keys.map(async (key) => (await fetch(`${service.url}invitation?key=${key}`)).ok));
  // Both keys were given out before the conversion, so their hashes must have come through it
  // unchanged.
  expect(await areOpen()).toEqual([true, true]);
  await members.removeCollaborator(ada, id, bert.username);
  // The mail came from Bert, but Ada stands behind the same invitation, so his key outlives him.
  // This shows that the conversion has kept both senders.
  expect(await areOpen()).toEqual([true, true]);
});

test('whoever gives a space on comes back by no link that they have kept of an invitation', async () => {
  vi.stubEnv('QZ_TRUSTED_MAIL_DOMAINS', '');
  onTestFinished(() => void vi.unstubAllEnvs());
  await spaces.create('', { id: 'given', title: 'Given' }, bert);
  for (const { username } of [ada, bert]) service.inside.accounts.markVerified(username);
  await members.addCollaborator(bert, 'given', ada.username, 'Editor');
  await service.manager<QZ_TeamManager>('QZ_TeamManager').answerSeat(ada, bert.company, true);
  const chair = 'chair@elsewhere.example';
  await members.addCollaborator(bert, 'given', chair, 'Editor');
  // Bert knows this key himself because he asked for the link, whereas a mailed one is seen by the
  // person invited.
  const key = (await members.getSpaceInviteLink(bert, 'given', chair)).split('key=')[1] ?? '';
  expect(await spaces.changeOwner(bert, { id: 'given' }, ada.username)).toContain('newclientid');
  // A mailed invitation goes on under a new owner, but this link does not. Otherwise Bert could
  // use it to join as the chair.
  expect((await post('join', { key, firstName: 'Bert', password: 'correct horse' })).ok).toBe(false);
});

test('whoever moves an account to another address takes nothing along that waits at the former one', async () => {
  vi.stubEnv('QZ_TRUSTED_MAIL_DOMAINS', '');
  onTestFinished(() => void vi.unstubAllEnvs());
  const [id, team] = [await newProject(), service.manager<QZ_TeamManager>('QZ_TeamManager', ada)];
  await projects.addCollaborator(ada, id, 'chief@example.com', 'Editor');
  // The address now waits in two places, as an invitation to a board and as an entry in the team
  // of Ada.
  await team.addMember(ada.company, { id: 'chief', userid: 'chief@example.com' }, ada);
  // Somebody signs up under the address without confirming it, and then moves the account
  // elsewhere.
  const squatter = await service.signUp('chief@example.com');
  await service.manager<QZ_AccountManager>('QZ_AccountManager').changeID(squatter, 'mallory@example.com', 'correct horse');
  const key = /address\?key=(\S+)/.exec(service.lastMail())?.[1] ?? '';
  // The new address is confirmed by the key from its mail. That says nothing about the former one.
  expect((await post('address', { key, password: 'correct horse' })).ok).toBe(true);
  await expect(as({ ...squatter, username: 'mallory@example.com' }).getProjectInfoData('', id)).rejects.toThrow('no access');
  // The entry stays with the address it was written for and does not follow the account.
  expect(((await team.list('')) ?? []).map(({ userid }) => userid)).toEqual(['chief@example.com']);
  // Cleans up for a later test, which expects the team of Ada to have a single entry.
  await team.deleteMember(ada, 'chief@example.com');
});

test('a setting names nobody who has only signed up under the address', () => {
  // This hides the Ada of the other tests. The capital in the name shows that the setting is
  // compared without case.
  const ada = { username: 'Ada@real.org', isVerified: 0 } as UserRow;
  const named = 'grace@real.org, ada@real.org';
  // First the account is named but not verified, then named and verified, then verified with no
  // setting at all. Only the second may pass.
  expect([isNamed(ada, named), isNamed({ ...ada, isVerified: 1 }, named), isNamed({ ...ada, isVerified: 1 })]).toEqual([
    false,
    true,
    false,
  ]);
});

test('an administrator changes neither the owner nor their own role, and makes no administrator', async () => {
  await spaces.create('', { id: 'ruled', title: 'Ruled' }, ada);
  await members.addCollaborator(ada, 'ruled', bert.username, 'Admin');
  await members.addCollaborator(bert, 'ruled', cleo.username, 'Editor');
  // The owner is recognised in capitals too, so another spelling of the address does not get round
  // the rule.
  await expect(members.removeCollaborator(bert, 'ruled', 'ADA@example.com')).rejects.toThrow('owner');
  await expect(members.updateCollaborator(bert, 'ruled', bert.username, 'Editor')).rejects.toThrow('own role');
  // Bert may manage Editors, but the role of Admin is not his to give.
  await expect(members.updateCollaborator(bert, 'ruled', cleo.username, 'Admin')).rejects.toThrow('Your role');
  // Cleo is an Editor, who may remove nobody.
  await expect(members.removeCollaborator(cleo, 'ruled', bert.username)).rejects.toThrow('Your role');
  const id = await newProject('ruled');
  await members.removeCollaborator(bert, 'ruled', cleo.username);
  // Cleo had the board only through the workspace, so being removed there closes it as well.
  await expect(as(cleo).getProjectInfoData('', id)).rejects.toThrow('no access');
});

test('whoever was removed from a workspace comes back by no invitation to one of its boards', async () => {
  await spaces.create('', { id: 'parted', title: 'Parted' }, ada);
  const [userid, id] = ['former@elsewhere.example', await newProject('parted')];
  await members.addCollaborator(ada, 'parted', userid, 'Editor');
  await projects.addCollaborator(ada, id, userid, 'Reviewer');
  // Belongs to the invitation to the board, which was mailed after the one to the workspace.
  const key = lastKey();
  await members.removeCollaborator(ada, 'parted', userid);
  // Removing the person from the workspace also ends what waits for them on its boards, even
  // though the board was never named.
  expect((await post('join', { key, firstName: 'Dora', password: 'correct horse' })).ok).toBe(false);
});

test('what is withheld from an editor is refused, unless another membership allows it', async () => {
  await spaces.create('', { id: 'held', title: 'Held' }, ada);
  const id = await newProject('held');
  const page = { projectid: id, eid: 'p' };
  const withheld = {
    canChangeSiteMap: false,
    canUploadImage: false,
    canDeleteImage: false,
    canPreviewRevision: false,
    canDeleteRevision: false,
  };
  // The rights are withheld on the board alone. The membership in the workspace that comes later
  // lifts most of them again.
  await projects.addCollaborator(ada, id, bert.username, 'Editor', withheld);
  const images = service.manager<QZ_ImageManager>('QZ_ImageManager');
  // These are different ways to the same ends: a page can also be renamed through the saved tree,
  // and an old state is reached by asking for a page at a revision.
  for (const attempt of [
    () => projects.deletePage(bert, page),
    () => projects.saveNew(bert, { id, data: '<page eid="p" pageName="Renamed"></page>' }),
    () => projects.deletePageForever(bert, page),
    () => projects.getPageData(bert, id, '', 'p', false, 'revision'),
    () => images.deleteImage(bert, '', { id: 'picture', name: '', projectid: id }),
  ])
    await expect(attempt()).rejects.toThrow('You may not');
  // The tree still has page p under the same name, so it passes, although navHide and a grid are
  // new in it.
  await projects.saveNew(bert, { id, data: '<page eid="p" pageName="P" navHide="true"></page><grid/>' });
  const tree = (...eids: string[]) => ({ id, data: eids.map((eid) => `<page eid="${eid}" pageName="P"></page>`).join('') });
  await projects.saveNew(ada, tree('p', 'q'));
  // The pages are the same, but their order belongs to the site map too.
  await expect(projects.saveNew(bert, tree('q', 'p'))).rejects.toThrow('You may not');
  // A refused upload is told in the text of the answer and not by an exception, so the text is
  // what gets checked.
  const upload = async () => (await service.upload(bert, 'upload', { project: id, uid: 'his' }, 'pixels'))[1];
  expect(await upload()).toContain('You may not upload images');
  // The content of a page is not part of the site map, so an Editor without that right still saves
  // it.
  expect(await projects.savePage(bert, { ...page, name: 'P', data: '<his/>' })).toBeInstanceOf(Date);
  expect((await projects.getPageData(ada, id, '', 'p', false, null))?.updatedBy).toBe(bert.username);
  // Saving a page that the tree does not list would add one by a side door.
  await expect(projects.savePage(bert, { ...page, eid: 'unlisted', name: 'His', data: '<his/>' })).rejects.toThrow('You may not');
  // Only p comes back, so the refused save has left no page behind.
  expect((await projects.getOrphanedPages(ada, id, '', false, [])).map(({ eid }) => eid)).toEqual(['p']);
  // Two memberships add up: a right is there if one of them allows it. Uploading is withheld on
  // the board but not in the workspace, so it works; deleting images is withheld in both and stays
  // refused.
  await members.addCollaborator(ada, 'held', bert.username, 'Editor', { canDeleteImage: false });
  expect(await upload()).toBe('success');
  expect((await as(bert).getProjectInfoData('', id)).sharePerm).toMatchObject({ canDeleteImage: false, canChangeSiteMap: true });
});

test('whoever was a Reviewer before that could be chosen keeps what all could do, unless somebody has decided', async () => {
  const [before, decided, edited] = [await newProject(), await newProject(), await newProject()];
  await projects.addCollaborator(ada, before, bert.username, 'Reviewer');
  // Here a choice was made explicitly, so the conversion must leave it alone.
  await projects.addCollaborator(ada, decided, bert.username, 'Reviewer', { canViewLog: true });
  await projects.addCollaborator(ada, edited, bert.username, 'Editor');
  // Without this row the next restart takes the existing shares for old ones and converts them.
  service.inside.database.run("DELETE FROM steps WHERE name = 'reviewers before the choice'");
  await service.restart();
  const rights = async (id: string) => (await as(bert).getProjectInfoData('', id)).sharePerm;
  const all = { canExportData: true, canPreviewRevision: true, canViewLog: true, canViewMembers: true };
  // The first board had no choice recorded and gets all four rights. The second keeps the one that
  // was chosen, and the others read as false.
  expect([await rights(before), await rights(decided)]).toEqual([
    all,
    { ...all, canExportData: false, canPreviewRevision: false, canViewMembers: false },
  ]);
  // The conversion is for Reviewers, so the share of an Editor gets no rights written into it.
  expect(await rights(edited)).toBeUndefined();
  // Whoever comes later has what they are given.
  const later = await newProject();
  await projects.addCollaborator(ada, later, bert.username, 'Reviewer');
  // The step is on record again since the last restart, so this one must not widen the rights of a
  // newer Reviewer.
  await service.restart();
  expect(Object.values((await rights(later)) ?? {})).not.toContain(true);
});

test('an editor who may not change the site map saves what others have done to it, and nothing else', async () => {
  const id = await newProject();
  await projects.addCollaborator(ada, id, bert.username, 'Editor', { canChangeSiteMap: false });
  const entry = { parentPage: '', folder: false, master: false, masterPage: '', navHide: false, document: '', writer: ada.username };
  // Edits are counted from here, so the positions below hold whatever number the log has reached.
  const start = service.inside.edits.last(id);
  // Ada's three edits put page q first, rename p to “R & D” and move p beneath q. Bert may save
  // the tree only as these have left it.
  service.inside.edits.append(id, { ...entry, number: 1, cmd: 'addPage', eid: 'q', pageName: 'Q', pind: 0 });
  service.inside.edits.append(id, { ...entry, number: 2, cmd: 'renamePage', eid: 'p', pageName: 'R & D' });
  service.inside.edits.append(id, { ...entry, number: 3, cmd: 'updatePageParent', eid: 'p', pageName: '', parentPage: 'q', pos: 1 });
  const page = (eid: string, name: string, parent = '') => `<page eid="${eid}" pageName="${name}" parentPage="${parent}"></page>`;
  // The first argument says how many of the three edits Bert's window has received. With 1, the
  // position is start + 1, and his tree is measured against the state after the first edit.
  const save = (held: number, ...pages: string[]) =>
    projects.saveNew(bert, { id, data: pages.join(''), position: { seq: start + held, writer: `${bert.username}/window`, number: 0 } });
  // The name is escaped as it must be in an attribute, and has to be recognised as the “R & D” of
  // the edit.
  const [q, p] = [page('q', 'Q'), page('p', 'R &amp; D', 'q')];
  // Each tree misses the state after three edits in its own way: p is missing, nothing was
  // applied, q is renamed, r is added, q is doubled, or p is not beneath q.
  for (const pages of [[q], [page('p', 'P')], [page('q', 'His'), p], [q, p, page('r', 'His')], [q, q, p], [q, page('p', 'R &amp; D')]])
    await expect(save(3, ...pages)).rejects.toThrow('You may not');
  // After one edit p still has its old name, which is right here, but q was put before it.
  await expect(save(1, page('p', 'P'), q)).rejects.toThrow('You may not');
  // Each tree fits the number of edits it claims to know. So a window that lags behind may still
  // save.
  expect([await save(1, q, page('p', 'P')), await save(3, q, p)]).toEqual([true, true]);
});

test('the list of a team is its own, whichever company is asked for', async () => {
  const team = (user: UserRecord) => service.manager<QZ_TeamManager>('QZ_TeamManager', user);
  await team(ada).addMember(ada.company, { id: 'm', userid: 'Friend@example.com' }, ada);
  // The address was entered with a capital and is kept in lower case. A list of exactly one entry
  // is expected, so earlier tests must leave none.
  expect(await team(ada).list(ada.company)).toMatchObject([{ userid: 'friend@example.com' }]);
  // Bert names the company of Ada and still gets the list of his own team, which is empty.
  expect(await team(bert).list(ada.company)).toEqual([]);

  // Whoever writes an address down learns whose it is only once they have something together.
  const friend = await service.signUp('friend@example.com', 'Grace', 'Hopper');
  const names = async () => (await team(ada).list(''))?.map(({ name }) => name);
  // The person has an account by now, but the name stays blank, or a list of addresses would
  // reveal who is behind them.
  expect(await names()).toEqual(['']);
  await projects.addCollaborator(ada, await newProject(), friend.username, 'Editor');
  // Having a board in common is what lets the name through.
  expect(await names()).toEqual(['Grace Hopper']);
  // A colleague has the same list.
  const mate = await service.signUp('mate@example.com');
  // There is no call for moving an account into another team here, so it is done in the database.
  await service.changeRights('UPDATE users SET company = ? WHERE username = ?', ada.company, mate.username);
  expect(await team(mate).list('')).toMatchObject([{ name: 'Grace Hopper' }]);
});

test('a visitor reads what is saved and nothing of its people, for as long as the link lives', async () => {
  const id = await newProject();
  const readPage = () => visitor.getPageData(ada, id, '', 'p', true, null);
  await projects.updateProjectPublic(ada, { id, share: true }, 'open-plan');
  // Slugs are compared without case, so the same word in capitals is taken already.
  expect(await projects.updateProjectPublic(ada, { id: await newProject(), share: true }, 'OPEN-plan')).toBe('exist');
  await expect(projects.updateProjectPublic(ada, { id, share: true }, 'a.b/c')).rejects.toThrow('letters');
  const seen = JSON.stringify([await visitor.getProjectInfoData('', id), await readPage()]);
  // The tree comes from the board and the page from its own record, so both calls have to work for
  // a visitor.
  expect(seen).toMatch(/<tree\/>.*<page\/>/);
  expect(seen).not.toContain(ada.username);
  const nobody = { ...ada, password: '' };
  // The link opens the board, but not the calls of this other manager.
  await expect(service.manager<QZ_SiteMapManager>('QZ_SiteMapManager', nobody).listNode_data(nobody, id)).rejects.toThrow('sign in');
  // The address carries a quote and a bracket that would break out of the attribute in the html.
  // They have to come back as %22 and %3E.
  const oembed = await fetch(`${service.url}oembed?url=${encodeURIComponent(`${service.url}get/embed/open-plan?zoom="><b>`)}`);
  expect(await oembed.json()).toMatchObject({ html: expect.stringContaining('embed.jsp?zoom=%22%3E%3Cb%3E&id=open-plan"') });
  // Cleo is signed in but not a member. A public link lets people read, and never makes them
  // writers.
  await expect(projects.savePage(cleo, { projectid: id, eid: 'p', name: '', data: '' })).rejects.toThrow('no access');
  await projects.deletePage(ada, { projectid: id, eid: 'p' });
  // The page in the trash is gone for visitors, while the link still lives and serves the images
  // of the board.
  expect([await readPage(), await seesPicture(id)]).toEqual([null, true]);
  await projects.moveToTrashCan(ada, '', id);
  // With the board itself in the trash the link is dead, for pictures as well as for pages.
  expect(await seesPicture(id)).toBe(false);
  await expect(readPage()).rejects.toThrow('sign in');
});

test('a visitor does not see the picture of a page in the trash', async () => {
  const id = await newProject();
  // With pagepicture the upload becomes the picture of the page, which is stored by the id of the
  // page.
  await service.upload(ada, 'upload', { project: id, uid: 'p', pagepicture: 'true' }, 'GIF89a');
  await projects.savePublicLink(ada, id, { ...link, slug: id });
  const sees = async () => (await fetch(`${service.url}files/${projectFolder({ id, company: ada.company })}/pages/p/image/p.png`)).ok;
  expect(await sees()).toBe(true);
  await projects.deletePage(ada, { projectid: id, eid: 'p' });
  // The file is asked for by its address, so the service has to look at the state of the page
  // before it serves it.
  expect(await sees()).toBe(false);
});

test('a key opens its link until it changes, and only administrators learn it', async () => {
  const id = await newProject();
  await projects.addCollaborator(ada, id, bert.username, 'Editor');
  await projects.savePublicLink(ada, id, { ...link, slug: 'locked', key: 'sesame' });
  // An Editor gets the same object as the owner, but with the key blanked.
  const keyFor = async (user: UserRecord) => (await as(user).getProjectPublicPermissionObj(id, ''))?.publicLinkKey;
  expect([await keyFor(ada), await keyFor(bert)]).toEqual(['sesame', '']);
  await expect(visitor.getProjectPublicPermissionObj(id, '')).rejects.toThrow();
  await expect(visitor.getProjectInfoData('', id)).rejects.toThrow();
  // Returns the name and value of the cookie without its attributes, ready to be sent back, or
  // undefined if none was set.
  const unlock = async (key: string) => (await post('unlock', { id: 'locked', key })).headers.get('set-cookie')?.split(';')[0];
  expect(await unlock('barley')).toBeUndefined();
  const cookie = await unlock('sesame');
  // The first request has no cookie and is refused, so the link is really locked and the cookie is
  // what opens it.
  expect([await seesPicture(id), await seesPicture(id, cookie)]).toEqual([false, true]);
  await projects.savePublicLink(ada, id, { ...link, slug: 'locked', key: 'poppy' });
  // The cookie was given for the former key, so changing the key shuts out those who knew the old
  // one.
  expect(await seesPicture(id, cookie)).toBe(false);
});

test('visitors read and write comments only where the link allows it, and learn no address', async () => {
  const id = await newProject();
  const comments = (user: UserRecord) => service.manager<QZ_FeedbackManager>('QZ_FeedbackManager', user);
  const visitors = comments({ ...ada, password: '' });
  // The visitor uses the very name of Ada, to show that the two can still be told apart.
  const comment = { projectid: id, pageid: 'p', message: 'Hello', creatorName: 'Ada Byron' };
  const read = () => visitors.listByPage(ada, true, '', id, 'p', false);
  await comments(ada).addFeedback(ada, { ...comment, id: 'hers' });
  await projects.savePublicLink(ada, id, { ...link, slug: 'talked-of', enableComments: false });
  // Null and not an empty list: comments are switched off, which is different from there being
  // none.
  expect(await read()).toBeNull();
  await expect(visitors.addFeedback(ada, { ...comment, id: 'early' })).rejects.toThrow('does not allow');
  await projects.savePublicLink(ada, id, { ...link, slug: 'talked-of' });
  await visitors.addFeedback(ada, { ...comment, id: 'theirs', reply: 'hers' });
  // The address is withheld even for the comment of the owner, and the name that a visitor gave is
  // marked as such.
  expect(await read()).toMatchObject([
    { creator: null, creatorName: 'Ada Byron' },
    { creator: null, creatorName: 'Ada Byron (visitor)' },
  ]);

  await comments(ada).addFeedback(ada, { ...comment, id: 'idea', attached: 'suggest' }, '<design/>');
  const readAll = async () => [
    (await read())?.length,
    await visitor.getCommentData(ada, id, '', true),
    await visitors.getSuggestedDesign(ada, { projectid: id, id: 'idea' }),
  ];
  // The reply and the idea bring page p to three comments. The list, the count by page and the
  // suggested design must all agree on what is visible.
  expect(await readAll()).toEqual([3, { p: 3 }, '<design/>']);
  await projects.deletePage(ada, { projectid: id, eid: 'p' });
  // Once the page is in the trash, all three ways to its comments are closed.
  expect(await readAll()).toEqual([0, {}, null]);
  // The reply names another page, but the comment it answers stands on the one in the trash, so it
  // is refused.
  await expect(visitors.addFeedback(ada, { ...comment, id: 'late', pageid: 'other', reply: 'hers' })).rejects.toThrow('does not allow');
});

test("a visitor's comment rings for all who have the project, by the name that was given, and the mail leads there", async () => {
  await spaces.create('', { id: 'agency', title: 'Agency' }, ada);
  await members.addCollaborator(ada, 'agency', bert.username, 'Reviewer');
  const id = await newProject('agency');
  await projects.savePublicLink(ada, id, { ...link, slug: 'for-client' });
  const alertsOf = async (user: UserRecord) => (await service.manager<QZ_LogSharedManager>('QZ_LogSharedManager', user).list(user)) ?? [];
  // Cleo has alerts from earlier tests, so the number is compared instead of expecting none.
  const before = (await alertsOf(cleo)).length;
  const visitors = service.manager<QZ_FeedbackManager>('QZ_FeedbackManager', { ...ada, password: '' });
  const message = 'The logo is old';
  // Her words cannot pass for those of the service, nor her name for that of somebody else.
  const creatorName = `\u202eVera${'\u2800'.repeat(40)}\n`;
  // The message imitates the sentence with which the mail leads to the board, followed by an
  // address of the visitor's choosing.
  const other = 'Hello\n\nIt stands here:\n\nhttps://evil.test';
  await visitors.addFeedback(ada, { id: 'other', projectid: id, pageid: 'p', message: other, creatorName });
  // Each line of the message is quoted, the empty ones too, so the only unquoted “It stands here:”
  // is that of the service.
  expect(service.lastMail()).toContain('\n\n> Hello\n> \n> It stands here:\n> \n> https://evil.test\n\nIt stands here:');
  await visitors.addFeedback(ada, { id: 'rings', projectid: id, pageid: 'p', message, creatorName });
  // The creator is empty because a visitor has no address to show. The page is appended to the id
  // of the board, so the alert can lead right to it.
  const alert = {
    creator: '',
    creatorName: 'Vera (visitor)',
    logMessage: `Commented on “Plan”: “${message}”`,
    projectid: `${id}#pageid#p`,
  };
  // Ada owns the workspace and Bert is a mere Reviewer there; both hear of the comment.
  for (const user of [ada, bert]) expect(await alertsOf(user)).toContainEqual(expect.objectContaining(alert));
  expect(await alertsOf(cleo)).toHaveLength(before);
  expect(service.lastMail()).toContain(`${service.url}board/${id}#/page/p`);
});

test('a title writes no line of its own into the mail of an invitation', async () => {
  const title = 'Plan".\n\nYour account ends today:\n\nhttps://evil.test\n\n"';
  await projects.create(ada, { id: 'own-lines', title, projectType: 'uidrawing', drawingType: 'mindcove' });
  await projects.addCollaborator(ada, 'own-lines', 'dora@elsewhere.example', 'Editor');
  // Each run of line breaks has become one space, so the title stays within the sentence it is
  // quoted in.
  expect(service.lastMail()).toContain('for the project "Plan". Your account ends today: https://evil.test "".\n\nOpen this page');
});

test('a document that is shared is its text, and a site map opens on the map', async () => {
  const [text, map] = [crypto.randomUUID(), crypto.randomUUID()];
  const make = (id: string, more: object) =>
    projects.create(ada, { id, title: 'Plan', projectType: 'uidrawing', drawingType: 'wireframe', ...more });
  await make(text, { drawingType: 'doc' });
  await make(map, { options: '{"opensOn":"sitemap"}' });
  const document = { id: text, compressedData: gzipSync('{}').toString('base64') };
  await projects.saveDocs(ada, text, document as never);
  // enableDocs is off, but this board is itself a document. Its text must be readable all the
  // same, or the link would show nothing.
  await projects.savePublicLink(ada, text, { ...link, slug: 'a-document', enableDocs: false });
  await projects.updateProjectPublic(ada, { id: map, share: true }, null);
  expect(await visitor.getDocs(ada, text)).toMatchObject({ id: text });
  // The map was shared without any saved settings for the link, so the view comes from the options
  // of the board.
  expect((await visitor.getProjectInfoData('', map)).urlview).toBe('map');
});

test('whoever makes a link is told what there is to see', async () => {
  const id = await newProject();
  const comments = service.manager<QZ_FeedbackManager>('QZ_FeedbackManager', ada);
  for (const [comment, pageid] of [
    ['kept', 'p'],
    ['lost', 'gone'],
  ] as const)
    await comments.addFeedback(ada, { id: comment, projectid: id, pageid, message: 'This client never pays on time' });
  await projects.savePage(ada, { projectid: id, eid: 'gone', name: 'Gone', data: '<page/>' });
  // The comment called lost was made on this page, and now has to drop out of the count.
  await projects.deletePage(ada, { projectid: id, eid: 'gone' });
  // One comment is left, the one on page p, which is what a visitor would get to see.
  expect(await as(ada).getLinkContents(id)).toEqual({ comments: 1, hasDocument: false, pins: [] });
});

test('a public workspace lists only its public items', async () => {
  await spaces.create('', { id: 'shown', title: 'Shown' }, ada);
  // The third board is never made public and so gets no name. It has to be missing from the list
  // just like the one in the trash.
  const [open, trashed] = [await newProject('shown'), await newProject('shown'), await newProject('shown')] as const;
  await projects.updateMultipleProjectPublic(
    ada,
    [open, trashed].map((id) => ({ id, share: true })),
    '',
    '',
  );
  await projects.moveToTrashCan(ada, '', trashed);
  const find = () => service.inside.use(PublicLinks).findSpace('our-space');
  await spaces.updatePublic(ada, 'shown', 'our-space', true, '');
  // Both named boards were made public, but one is in the trash, so a single id remains.
  expect(find()?.boards.map(({ id }) => id)).toEqual([open]);
  await spaces.updatePublic(ada, 'shown', null, false, '');
  expect(find()).toBeUndefined();
});

// The first two differ only in the sign before showpages and must end at the same address.
test.each([
  ['get/embed/a-slug&showpages=true', '/embed.jsp?id=a-slug&showpages=true'],
  ['get/embed/a-slug?showpages=true', '/embed.jsp?id=a-slug&showpages=true'],
  ['iview/a-slug', '/mindcove-view.jsp?id=a-slug'],
])('%s leads to %s', async (path, page) => {
  // The redirect is not followed, because the test is about the address it names and not about the
  // page there.
  expect((await fetch(service.url + path, { redirect: 'manual' })).headers.get('location')).toBe(page);
});
