/*
 * Follows seats in a company's team through offer, answer and loss, and through the handover of a
 * workspace. The calls go through the managers, while membership is read straight from TeamMembers
 * inside the same service. That one service and its database serve the whole run, so each test
 * signs up people of its own. Within a test the steps build on each other, and moving one changes
 * what the later checks see.
 */
import { afterAll, expect, test } from 'vitest';
import type { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import type { QZ_LicenseManager } from '#contract/managers/QZ_LicenseManager.ts';
import type { QZ_TeamManager } from '#contract/managers/QZ_TeamManager.ts';
import { seatOffer } from '#contract/records/LogRecord.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { startTestService } from '../../startTestService.ts';
import { TeamMembers } from './TeamMembers.ts';

const service = await startTestService();
afterAll(() => service.close());
const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager');
const members = service.manager<QZ_AtelionShareManager>('QZ_AtelionShareManager');
const signUp = (name: string) => service.signUp(`${name}@example.com`, name);
/**
 * Asks the service itself instead of a manager and answers at once, so it can stand beside awaited
 * values in one array.
 */
const isIn = (user: UserRecord, owner: UserRecord) => service.inside.use(TeamMembers).isInTeam(user, owner.company);

/** The companies whose seats wait for an answer in the user's alerts. */
async function offersOf(user: UserRecord): Promise<string[]> {
  // The filter comes first, so only the data of seat offers is parsed as JSON.
  const { logshared } = await service.manager<QZ_AccountManager>('QZ_AccountManager').getDashboardListing(user);
  return logshared.filter(({ logtype }) => logtype === seatOffer).map(({ logdata }) => JSON.parse(logdata).company);
}

/**
 * Of the second person only the company counts: it names the team whose offer is answered.
 */
const answer = (user: UserRecord, { company }: UserRecord, isAccepted = true) =>
  service.manager<QZ_TeamManager>('QZ_TeamManager').answerSeat(user, company, isAccepted);
/**
 * Tries to accept, since that is the default answer. toThrow looks for a part of the message, so
 * the beginning is enough. It returns a promise that has to be awaited, or the check would not
 * count for the test.
 */
const findsNoSeat = (user: UserRecord, owner: UserRecord) => expect(answer(user, owner)).rejects.toThrow('This team has no seat for you');

test('whoever comes to edit in a workspace belongs to its team once they have said yes, until they leave', async () => {
  const [ada, bert, cleo] = [await signUp('ada'), await signUp('bert'), await signUp('cleo')];
  await spaces.create('', { id: 'plans', title: 'Plans' }, ada);
  await members.addCollaborator(ada, 'plans', bert.username, 'Editor');
  await members.addCollaborator(ada, 'plans', cleo.username, 'Reviewer');
  await members.addCollaborator(ada, 'plans', 'new@elsewhere.example', 'Editor');
  // Only the Editor is offered a seat, the Reviewer is not, and an offer alone makes nobody a
  // member.
  expect([await offersOf(bert), await offersOf(cleo), isIn(bert, ada)]).toEqual([[ada.company], [], false]);
  const { userLicenses = [] } = (await service.manager<QZ_LicenseManager>('QZ_LicenseManager').getLicenseData(ada, '', false)) ?? {};
  // Pending people are listed without a name, which leaves two spaces in the line, even for bert,
  // who has an account. Cleo is missing because a Reviewer takes no seat.
  expect(userLicenses.map(({ email, name, status }) => `${email} ${name} ${status}`)).toEqual([
    'ada@example.com ada Byron accepted',
    'bert@example.com  pending',
    'new@elsewhere.example  pending',
  ]);

  await answer(bert, ada, false);
  expect([await offersOf(bert), isIn(bert, ada)]).toEqual([[], false]);
  // After bert's no the owner invites him again. While the workspace is in the trash the seat
  // cannot be accepted; once it is restored, it can.
  await members.sendSpaceInvite(ada, 'plans', '', '', '', { userid: bert.username });
  await spaces.deleteAtelion(ada, 'plans', '');
  await findsNoSeat(bert, ada);
  await spaces.restoreSpaceFromTrash(ada, 'plans', '');
  // In two windows at once.
  await Promise.all([answer(bert, ada), answer(bert, ada)]);
  // A no that comes after the yes is not refused, yet it takes nothing away: bert is still in the
  // team below.
  await answer(bert, ada, false);
  await findsNoSeat(cleo, ada);
  expect([await offersOf(bert), isIn(bert, ada), isIn(cleo, ada)]).toEqual([[], true, false]);
  await service.manager<QZ_AccountManager>('QZ_AccountManager').update2FA(ada, true);
  const signIn = ({ username }: UserRecord) => service.inside.accounts.signIn(username, 'correct horse');
  // The owner's choice of a second factor reaches bert, who is in the team, but not cleo, who only
  // reviews.
  expect([(await signIn(bert))?.auth2fa, (await signIn(cleo))?.auth2fa]).toEqual([true, false]);
  // In the next workspace nobody asks again.
  await spaces.create('', { id: 'more', title: 'More' }, ada);
  await members.addCollaborator(ada, 'more', bert.username, 'Editor');
  // Leaving the first workspace does not end the membership, because bert still edits in the
  // second one.
  await members.removeCollaborator(ada, 'plans', bert.username);
  expect(isIn(bert, ada)).toBe(true);
  // Membership follows the workspaces that are there: the trash suspends it, and restoring brings
  // it back without a new answer.
  await spaces.deleteAtelion(ada, 'more', '');
  expect(isIn(bert, ada)).toBe(false);
  await spaces.restoreSpaceFromTrash(ada, 'more', '');
  expect(isIn(bert, ada)).toBe(true);
  await members.removeCollaborator(ada, 'more', bert.username);
  expect(isIn(bert, ada)).toBe(false);
});

test('the link of an invitation brings into the team as well', async () => {
  const ida = await signUp('ida');
  await spaces.create('', { id: 'hers', title: 'Hers' }, ida);
  await members.addCollaborator(ida, 'hers', 'fresh@elsewhere.example', 'Editor');
  const key = /join\?key=(\S+)/.exec(service.lastMail())?.[1] ?? '';
  expect(await (await fetch(`${service.url}invitation?key=${key}`)).json()).toMatchObject({ hasSeat: true });
  // Joining by the link counts as the yes, so no answerSeat follows.
  const body = new URLSearchParams({ key, firstName: 'Fresh', password: 'correct horse' });
  expect((await fetch(`${service.url}join`, { method: 'POST', body })).ok).toBe(true);
  // Sorted, so that the order of teamOf does not matter; the owner is counted in the team too.
  expect(service.inside.use(TeamMembers).teamOf(ida.company).sort()).toEqual(['fresh@elsewhere.example', ida.username]);
});

test('a workspace goes only to who has accepted a seat, and its members come into no other team with it', async () => {
  const [eve, mate, victim, fourth] = [await signUp('eve'), await signUp('mate'), await signUp('victim'), await signUp('fourth')];
  await spaces.create('', { id: 'gift', title: 'Gift' }, eve);
  for (const { username } of [mate, victim]) await members.addCollaborator(eve, 'gift', username, 'Admin');
  await answer(mate, eve);
  // A function, so that the same handover can be tried before and after the victim has accepted.
  const hand = () => spaces.changeOwner(eve, { id: 'gift' }, victim.username);
  // A handover that comes too early is reported by a returned word, not by an error.
  expect(await hand()).toBe('notaccepted');
  await answer(victim, eve);
  expect(await hand()).toBe(`newclientid_${victim.company}`);

  // Mate's seat was in eve's team. It does not move with the workspace, and no offer from the new
  // owner takes its place.
  await findsNoSeat(mate, victim);
  // Who administers the workspace without a seat has none to give.
  await members.addCollaborator(mate, 'gift', fourth.username, 'Editor');
  await findsNoSeat(fourth, victim);
  expect([mate, fourth, eve].map((user) => isIn(user, victim))).toEqual([false, false, false]);
  // Nor does a Reviewer come in by being promoted there.
  const looker = await signUp('looker');
  await members.addCollaborator(victim, 'gift', looker.username, 'Reviewer');
  await findsNoSeat(looker, victim);
  // Mate still administers the workspace but has no seat in the new owner's team, so this
  // promotion offers looker none.
  await members.updateCollaborator(mate, 'gift', looker.username, 'Editor');
  expect(isIn(looker, victim)).toBe(false);
  // The same kind of change made by the owner does offer a seat, though mate comes in only by
  // accepting it.
  await members.updateCollaborator(victim, 'gift', mate.username, 'Editor');
  expect([isIn(mate, victim), await offersOf(mate)]).toEqual([false, [victim.company]]);
  await answer(mate, victim);
  expect(isIn(mate, victim)).toBe(true);
});
