import { afterAll, expect, test } from 'vitest';
import type { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import type { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { QZ_TeamManager } from '#contract/managers/QZ_TeamManager.ts';
import type { QZ_UserManager } from '#contract/managers/QZ_UserManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { publicAddress } from '../../base/origins.ts';
import { startTestService } from '../../startTestService.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { askService } from './ask-service.ts';

// What whoever runs a team's service does there.
const service = await startTestService();
afterAll(() => service.close());
const testForTeams = test.runIf(publicAddress);
const as = (user?: UserRecord) => service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
const projects = as();
const { checkUserDesktop } = service.manager<QZ_Authentication>('QZ_Authentication');
/**
 * Joins the values of the answer into one string for the patterns below; no answer gives an empty
 * string.
 */
const ask = async (...words: string[]) => Object.values((await askService(service.data, words)) ?? {}).join();

async function newBoard(owner: UserRecord, spaceId?: string): Promise<string> {
  // A random id keeps boards of different tests apart in the shared service.
  const id = crypto.randomUUID();
  await projects.create(owner, { id, spaceId, title: 'Plan', projectType: 'uidrawing', drawingType: 'mindcove', data: '' });
  return id;
}

testForTeams('a closed account does nothing more, and its boards go on: as they were shared, then with an heir', async () => {
  // The awaits in this array run one after the other, so Ada's account is older than Eve's.
  const [ada, eve] = [await service.signUp('ada@example.com'), await service.signUp('eve@example.com')];
  const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager');
  await spaces.create('', { id: 'hers', title: 'Hers' }, eve);
  // Three situations that an heir has to cover: a board shared with somebody, one that only its
  // owner can open, and one inside a space.
  const [shared, alone, inSpace] = [await newBoard(eve), await newBoard(eve), await newBoard(eve, 'hers')];
  await service.upload(eve, 'upload', { project: alone, uid: 'shot' }, 'picture');
  await projects.addCollaborator(eve, shared, ada.username, 'Editor');
  await projects.addCollaborator(eve, shared, 'outsider@elsewhere.example', 'Editor');
  const handed = await service.manager<QZ_UserManager>('QZ_UserManager', eve).getInviteLink(eve, shared, 'outsider@elsewhere.example');
  // The mailed key comes first and the handed one second; the pairs that areOpen returns keep this
  // order.
  const keys = [service.lastMail(), handed].map((text) => /key=\S+/.exec(text)?.[0]);
  const areOpen = () => Promise.all(keys.map(async (key) => (await fetch(`${service.url}invitation?${key}`)).ok));
  expect(await areOpen()).toEqual([true, true]);
  expect(await ask('members')).toMatch(/^ada@example.com +Ada Byron +member +here .*\neve@example.com .* member /);
  // Leaves a change of address pending, so that the closing below meets a link that still waits
  // for its password.
  await service.manager<QZ_AccountManager>('QZ_AccountManager').changeID(eve, 'eve@elsewhere.example', 'correct horse');
  const [, moving = ''] = /address\?key=(\S+)/.exec(service.lastMail()) ?? [];

  // The capitals are deliberate: the command finds the account whatever the case, and answers with
  // the address as it was stored.
  expect(await ask('close', 'EVE@example.com')).toMatch(/^eve@example.com is closed\. .*HEIR/);
  await expect(newBoard(eve)).rejects.toThrow('sign in again');
  expect(await areOpen()).toEqual([false, false]);
  // Under the address that she gave up she could sign up anew.
  const move = { method: 'POST', body: new URLSearchParams({ key: moving, password: 'correct horse' }) };
  // The password is right and the link is fresh, but changeOf looks only for active accounts, so
  // the move is refused.
  expect((await fetch(`${service.url}address`, move)).ok).toBe(false);
  expect(await checkUserDesktop(eve.username, 'correct horse', true)).toBeNull();
  // Without the m flag, $ matches only at the very end, so this also expects Eve on the last line
  // of the list.
  expect(await ask('members')).toMatch(/eve@example.com .* closed +signed out$/);
  // No heir has been named yet, so Ada is still what the share made her: an Editor, not the owner.
  expect(await as(ada).getProjectInfoData('', shared)).toMatchObject({ permissionType: 'Editor' });

  const { database } = service.inside;
  // Kit and pack are written straight into their tables under Eve's company, to show below that
  // they follow the boards to the heir.
  database.run(
    "INSERT INTO brandKits (id, company, name, headingFont, bodyFont, notes, colors, logos) VALUES ('k', ?, '', '', '', '', '[]', '[]')",
    eve.company,
  );
  database.run("INSERT INTO packs (id, company, name, creator) VALUES ('p', ?, 'Hers', ?)", eve.company, eve.username);
  // Whom she has invited to what is Ada's now can still come, by the mail; the link that she had for them stays closed.
  expect(await ask('close', eve.username, ada.username)).toContain('Whom it has invited can still come: outsider@elsewhere.example.');
  // Both links were dead after the first closing. Naming an heir brings back the mailed one alone.
  expect(await areOpen()).toEqual([true, false]);
  // UNION ALL keeps one row for each table. The pack's row joins company and creator, so it
  // matches only if both have become Ada's.
  expect(database.all('SELECT company FROM brandKits UNION ALL SELECT company || creator FROM packs')).toEqual([
    { company: ada.company },
    { company: ada.company + ada.username },
  ]);
  for (const id of [shared, alone, inSpace]) expect(await as(ada).getProjectInfoData('', id)).toMatchObject({ permissionType: 'Owner' });
  // Eve uploaded the picture, but the path now holds Ada's company: files move along with their
  // board.
  const picture = `files/app/lattico/company/${ada.company}/projects/${alone}/images/shot`;
  expect(service.inside.files.find(picture.replace('files/', ''))).toBeDefined();

  await ask('reopen', eve.username);
  expect(await checkUserDesktop(eve.username, 'correct horse', true)).toMatchObject({ username: eve.username });
  expect(await ask('close', 'nobody@example.com')).toBe('Nobody has an account as nobody@example.com.');
});

testForTeams('who has only been invited is listed, and closed by the end of that: their mail opens nothing any more', async () => {
  const ada = await service.signUp('ada@example.com');
  const guest = 'frank@elsewhere.example';
  await projects.addCollaborator(ada, await newBoard(ada), guest, 'Editor');
  const link = `${service.url}invitation?key=${/key=(\S+)/.exec(service.lastMail())?.[1]}`;
  expect(await ask('members')).toMatch(/^frank@elsewhere.example +invited$/m);
  expect((await fetch(link)).ok).toBe(true);
  // The first close withdraws the invitation. The same command then finds nobody, as the last line
  // of this test shows.
  expect(await ask('close', guest)).toBe(`${guest} has no account, and is no longer invited to make one.`);
  expect((await fetch(link)).ok).toBe(false);
  expect(await ask('members')).not.toContain(guest);
  expect(await ask('close', guest)).toBe(`Nobody has an account as ${guest}.`);
});

testForTeams('the key with which the members of a team are managed ends with whoever has had it', async () => {
  const ada = await service.signUp('ada.next@example.com');
  const settings = service.manager<QZ_AccountManager>('QZ_AccountManager');
  // Builds a team of two whose owner has made a token. The token is fetched once, while isOpen and
  // run ask anew at each call, so they show the state before and after the owner goes.
  const ownTeam = async (name: string) => {
    const owner = await service.signUp(`${name}@example.com`);
    const mate = service.inside.accounts.create(
      { username: `mate.${name}@example.com`, firstName: 'Mate', lastName: '' },
      '',
      owner.company,
    );
    const headers = { authorization: `Bearer ${await settings.generateSCIMToken(owner)}` };
    const isOpen = async () => (await fetch(`${service.url}scim/v2/Users`, { headers })).ok;
    return { owner, mate, isOpen, run: () => service.inside.accounts.ownerOf(mate as UserRow) };
  };
  // One team for each way to lose an owner: closed by a command, or deleted by the owner's own
  // request.
  const [closed, deleted] = [await ownTeam('closed'), await ownTeam('deleted')];
  expect([await closed.isOpen(), await deleted.isOpen()]).toEqual([true, true]);
  // Ada is named as heir, yet the team goes to the member who is left in it.
  expect(await ask('close', closed.owner.username, ada.username)).toContain(
    `${closed.mate?.username} runs that team now: its SCIM token has ended`,
  );
  await settings.deleteAccount(deleted.owner, 'correct horse');
  for (const { mate, isOpen, run } of [closed, deleted]) expect([run(), await isOpen()]).toEqual([mate?.username, false]);
});

testForTeams(
  'who came by a link that a member handed over is called unconfirmed by all, until somebody vouches for the address',
  async () => {
    const [ada, eve] = [await service.signUp('ada@example.com'), await service.signUp('mallory@example.com')];
    // Goes through the whole way in: a board, a share, the link handed over by the inviter, and
    // the sign-in. Only the inviter decides whether the name comes back with the mark.
    const join = async (inviter: UserRecord, username: string, firstName = 'The') => {
      const id = await newBoard(inviter);
      await projects.addCollaborator(inviter, id, username, 'Editor');
      const link = await service.manager<QZ_UserManager>('QZ_UserManager', inviter).getInviteLink(inviter, id, username);
      const body = new URLSearchParams({ key: link.split('key=')[1] ?? '', firstName, lastName: 'Boss', password: 'correct horse' });
      expect((await fetch(`${service.url}join`, { method: 'POST', body })).status).toBe(204);
      return (await checkUserDesktop(username, 'correct horse', true)) as UserRecord;
    };
    const boss = await join(eve, 'boss@elsewhere.example');
    expect(boss.firstName).toBe('The (not confirmed)');
    // Choosing a new name does not shed the mark: 'Real' is listed as 'Real (not confirmed)'.
    await service.manager<QZ_AccountManager>('QZ_AccountManager', boss).changeProfileName('Real', 'Boss', '', '');
    expect(await ask('members')).toMatch(/boss@elsewhere.example +Real \(not confirmed\) Boss +not confirmed/);
    // No long name moves the mark out of sight.
    const { firstName } = await join(eve, 'head@elsewhere.example', 'Katharina Elisabeth Maria, head of design');
    // Thirty characters of the name are kept, up to 'hea', and the mark follows them uncut.
    expect(firstName).toBe('Katharina Elisabeth Maria, hea (not confirmed)');
    const id = await newBoard(ada);
    await projects.addCollaborator(ada, id, boss.username, 'Editor');
    // The share itself succeeds but opens nothing yet. After the confirmation the same board opens
    // without being shared again.
    await expect(as(boss).getProjectInfoData('', id)).rejects.toThrow('no access');
    await ask('confirm', boss.username);
    expect(await as(boss).getProjectInfoData('', id)).toMatchObject({
      permissionType: 'Editor',
    });
    expect(await ask('members')).toMatch(/boss@elsewhere.example +Real Boss +member/);

    // The first account is that of whoever runs the service, or was given its link by them. Nobody inherits that.
    expect((await join(ada, 'grace@elsewhere.example')).firstName).toBe('The');
    await service.manager<QZ_AccountManager>('QZ_AccountManager').deleteAccount(ada, 'correct horse');
    const next = service.inside.database.get<UserRecord>('SELECT username FROM users ORDER BY createDate LIMIT 1')?.username ?? '';
    // The account that is now the earliest may have been closed, and a closed one gets null from
    // the sign-in below.
    await ask('reopen', next);
    const second = (await checkUserDesktop(next, 'correct horse', true)) as UserRecord;
    expect((await join(second, 'ida@elsewhere.example')).firstName).toBe('The (not confirmed)');
  },
);

testForTeams('whoever takes over from a team that asked for login codes reads that theirs does not', async () => {
  const [head, heir] = [await service.signUp('head@example.com'), await service.signUp('heir@example.com')];
  await service.manager<QZ_AccountManager>('QZ_AccountManager').update2FA(head, true);
  expect(await ask('close', head.username, heir.username)).toContain('asked for login codes, and yours does not');
  const { logshared } = await service.manager<QZ_AccountManager>('QZ_AccountManager').getDashboardListing(heir);
  // The list must hold exactly one entry, so the heir finds the warning in the dashboard too, not
  // only whoever typed the command.
  expect(logshared.map(({ logMessage }) => logMessage)).toEqual([expect.stringMatching(/^Has left: .*login codes/)]);
});

testForTeams('where no mail leaves, a team that gives somebody a seat cannot keep them out by asking for codes', async () => {
  const [ada, eve] = [await service.signUp('seated@example.com'), await service.signUp('host@example.com')];
  const settings = service.manager<QZ_AccountManager>('QZ_AccountManager');
  await service.manager<QZ_AtelionManager>('QZ_AtelionManager').create('', { id: 'trap', title: 'Trap' }, eve);
  await service.manager<QZ_AtelionShareManager>('QZ_AtelionShareManager').addCollaborator(eve, 'trap', ada.username, 'Editor');
  // Ada accepts a seat in Eve's company first; only then does Eve ask for codes, which must bind
  // Eve alone.
  await service.manager<QZ_TeamManager>('QZ_TeamManager').answerSeat(ada, eve.company, true);
  await settings.update2FA(eve, true);
  const asked = async ({ username }: UserRecord) => (await checkUserDesktop(username, 'correct horse', true))?.auth2fa;
  expect([await asked(ada), await asked(eve)]).toEqual([false, true]);
});

testForTeams('a sign-in that nobody uses ends, and a copy of the database opens no files', async () => {
  const user = await service.signUp('ida@example.com');
  const { database, accounts } = service.inside;
  // Sets the date outright, counted back from now, so a later call replaces the age and does not
  // add to it.
  const age = (days: number) =>
    database.run('UPDATE credentials SET createDate = ? WHERE username = ?', Date.now() - days * 86_400_000, user.username);
  const holds = () => accounts.check(user) !== undefined;
  age(29);
  expect(holds()).toBe(true);
  service.inside.tidy();
  // At 29 days the sign-in outlasts the tidying, at 31 it does not: the limit lies between the
  // two.
  expect(holds()).toBe(true);
  const key = accounts.fileKeyOf(user);
  // Takes every value of every stored sign-in, as somebody with a copy of the table would have
  // them. None may work as a file key, while the key from fileKeyOf finds its user.
  const held = database.all<object>('SELECT * FROM credentials').flatMap((row) => Object.values(row));
  expect([accounts.findByFileKey(key)?.username, ...held.map((value) => accounts.findByFileKey(String(value)))]).toEqual([
    user.username,
    ...held.map(() => undefined),
  ]);
  age(31);
  service.inside.tidy();
  expect(holds()).toBe(false);
});
