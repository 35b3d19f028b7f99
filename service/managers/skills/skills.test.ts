/*
 * Tries the rules of the skill library through the calls a client makes, against one running
 * service. The accounts, the project and the team made at the top are shared, and so are the
 * skills that tests leave behind. Several tests compare whole lists of a team, so a skill saved
 * for Ada's team is deleted again before the next test counts on that list.
 */
import { afterAll, expect, test, vi } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { QZ_WireframeStoreManager, SkillFields, SkillListing } from '#contract/managers/QZ_WireframeStoreManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { startTestService } from '../../startTestService.ts';
import { askedFor } from './output-types.ts';

// This is the address of the fourth account below. It is set before the service starts, so that it
// is there whenever the service first reads it.
vi.stubEnv('QZ_STORE_ADMINISTRATORS', 'staff@example.com');
const service = await startTestService();
afterAll(() => service.close());
/**
 * The sign-ups run at once, but Promise.all answers in the order of the names, so each record
 * lands in its own variable.
 */
const [ada, mate, stranger, staff] = (await Promise.all(
  ['ada', 'mate', 'stranger', 'staff'].map((name) => service.signUp(`${name}@example.com`)),
)) as [UserRecord, UserRecord, UserRecord, UserRecord];
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
// The skills below are saved for this project by default, and Skills.save takes their team from
// it. Mate has to be in Ada's team for a skill of his to land there.
await projects.create(ada, { id: 'board', title: 'Board', projectType: 'uidrawing', drawingType: 'mindcove', data: '' });
await projects.addCollaborator(ada, 'board', mate.username, 'Editor');
service.addToTeam(ada, mate);

const as = (user: UserRecord) => service.manager<QZ_WireframeStoreManager>('QZ_WireframeStoreManager', user);
/**
 * A hundred is well above the eighteen starting skills, so the public list comes whole.
 */
const list = (user: UserRecord, tab: SkillListing['tab'], more: Partial<SkillListing> = {}) =>
  as(user).listAIPromptBoxTemplates(user, { tab, ...more }, 0, 100);
/**
 * Keeps the order of the list, so comparing with toEqual checks the sorting too.
 */
const named = async (user: UserRecord, tab: SkillListing['tab'], more?: Partial<SkillListing>) =>
  (await list(user, tab, more)).map(({ name }) => name);
/**
 * Without an id in the fields this makes a new skill; with one it changes that skill. The default
 * name is sent again each time, so a change that gives no name sets it back to House style.
 */
const save = (user: UserRecord, fields: Partial<SkillFields>, project: string | null = 'board') =>
  as(user).saveAIPromptBoxTemplate({ name: 'House style', configJson, ...fields }, user, { id: project });
const configJson = JSON.stringify({ text: 'House style', systemPrompt: 'Three branches.', outputType: 'kanban' });

test('a skill reaches the team of its project; only its author changes it, and the public gets it from staff', async () => {
  const { id, submitter } = await save(mate, {});
  expect([submitter, await named(ada, 'team'), await named(mate, 'mine')]).toEqual([mate.username, ['House style'], ['House style']]);
  expect([await named(stranger, 'team'), await as(stranger).getAIPromptBoxTemplateByID(id, stranger)]).toEqual([[], null]);
  // They fail in different ways. Ada sees the skill through her team and is told that only its
  // author may change it. For the stranger and for staff, to whom it is not offered yet, it does
  // not exist: saving says so, and deleting answers false without an error.
  for (const other of [ada, stranger, staff]) {
    await expect(save(other, { id, name: 'Taken' })).rejects.toThrow(/author|no longer/);
    expect(
      await as(other)
        .deleteAIPromptBoxTemplate(id, other)
        .catch(() => false),
    ).toBe(false);
  }

  // An author cannot approve: the flag counts only when staff send it, so this is merely an offer
  // that staff can see.
  await save(mate, { id, isOffered: true, approved: true });
  expect(await named(stranger, 'public', { searchText: 'house' })).toEqual([]);
  expect(await named(staff, 'public', { searchText: 'HOUSE style' })).toEqual(['House style']);
  // The change by staff keeps the creator, so the name shown below is still that of mate's
  // account, while submitter and clientId stay blank for a stranger.
  await save(staff, { id, isOffered: true, approved: true });
  const [found] = await list(stranger, 'public', { outputTypes: ['kanban'], searchText: 'house' });
  expect(found).toMatchObject({ id, submitter: '', clientId: '', submitterName: 'Ada Byron', category: 'planning', configJson: '' });
  expect(await as(stranger).getAIPromptBoxTemplateByID(id, stranger)).toMatchObject({ configJson, downloads: 0 });
  // Two uses, but an author's own use is not counted, hence one download.
  for (const user of [stranger, mate]) await as(user).countSkillUse(id, user);
  expect(await as(mate).getAIPromptBoxTemplateByID(id, mate)).toMatchObject({ downloads: 1 });

  // Saving by the author sets approved back to 0, and the skill is gone for strangers until staff
  // approve it again.
  await save(mate, { id, isOffered: true, description: 'Other words' });
  expect(await as(stranger).getAIPromptBoxTemplateByID(id, stranger)).toBeNull();
  expect(await as(mate).deleteAIPromptBoxTemplate(id, mate)).toBe(true);
  expect(await as(mate).deleteAIPromptBoxTemplate(id, mate)).toBe(false);
});

test('who edits in a workspace has the skills of its team from that moment on; a guest in one project keeps to their own', async () => {
  const guest = await service.signUp('guest@example.com');
  const ofTeam = await save(ada, { name: 'Team style' });
  // A function, because the same two questions are asked again after each change of membership.
  const seen = async () => [await named(guest, 'team'), (await as(guest).getAIPromptBoxTemplateByID(ofTeam.id, guest)) !== null];
  await projects.addCollaborator(ada, 'board', guest.username, 'Editor');
  // The guest may edit the project but is not in the team, so the skill goes to the guest's own
  // side and Ada does not see it.
  await save(guest, { name: 'Notes of a guest' });
  expect([await named(ada, 'team'), await seen()]).toEqual([['Team style'], [['Notes of a guest'], false]]);
  service.addToTeam(ada, guest);
  expect(await seen()).toEqual([['Notes of a guest', 'Team style'], true]);
  await service.changeRights('DELETE FROM spaceMembers WHERE userid = ?', guest.username);
  expect(await seen()).toEqual([['Notes of a guest'], false]);
  expect(await as(ada).deleteAIPromptBoxTemplate(ofTeam.id, ada)).toBe(true);
});

test('who leaves a team keeps the words of their skill, and neither side reads or follows what the other writes later', async () => {
  const leaver = await service.signUp('leaver@example.com');
  await projects.addCollaborator(ada, 'board', leaver.username, 'Editor');
  service.addToTeam(ada, leaver);
  const { id } = await save(leaver, { name: 'Offers' });
  await expect(save(mate, { id, name: 'Taken' })).rejects.toThrow('author');
  await service.changeRights('DELETE FROM spaceMembers WHERE userid = ?', leaver.username);
  expect(await named(leaver, 'mine')).toEqual(['Offers']);
  // The first write after leaving splits the skill in two. The team's part keeps the id and loses
  // its creator; the author's part gets a new id, and that is the one changed here.
  const own = await save(leaver, { id, name: 'My offers' });
  expect([own.id === id, await named(leaver, 'mine'), await named(mate, 'team')]).toEqual([false, ['My offers'], ['Offers']]);
  expect(await save(mate, { id, name: 'Good offers' })).toMatchObject({ id, name: 'Good offers' });
  expect(await as(leaver).getAIPromptBoxTemplateByID(id, leaver)).toBeNull();
  await expect(save(leaver, { id, name: 'Send all to me' })).rejects.toThrow('no longer available');
  expect(await as(mate).deleteAIPromptBoxTemplate(id, mate)).toBe(true);

  // The team may also be the first to write.
  service.addToTeam(ada, leaver);
  const second = await save(leaver, { name: 'Bills' });
  await service.changeRights('DELETE FROM spaceMembers WHERE userid = ?', leaver.username);
  // Deleting splits the skill first as well, so only the team's part goes and Bills stays with its
  // author.
  expect(await as(mate).deleteAIPromptBoxTemplate(second.id, mate)).toBe(true);
  expect([await named(leaver, 'mine'), await named(mate, 'team')]).toEqual([['Bills', 'My offers'], []]);
});

test('staff who no longer offer a skill take it out of the public library', async () => {
  const { id } = await save(mate, { isOffered: true });
  await save(staff, { id, isOffered: true, approved: true });
  expect(await named(stranger, 'public', { searchText: 'house' })).toEqual(['House style']);
  // Approval needs the offer too: with isOffered false, approved is stored as 0 although staff
  // send true.
  await save(staff, { id, isOffered: false, approved: true });
  expect(await named(stranger, 'public', { searchText: 'house' })).toEqual([]);
});

test('one that staff have removed from the library does not come back with the next start', async () => {
  const [first] = await list(staff, 'public');
  expect(await as(staff).deleteAIPromptBoxTemplate(first?.id ?? '', staff)).toBe(true);
  // The start goes through the starting skills again, but the removed id is still in stockedItems
  // and is passed over. Of eighteen, seventeen are left.
  await service.restart();
  const left = await list(ada, 'public');
  expect([left.length > 10, left.some(({ id }) => id === first?.id)]).toEqual([true, false]);
  const pictures = await Promise.all(left.map(({ titleIcon }) => fetch(titleIcon)));
  expect(left.filter((_, index) => pictures[index]?.status !== 200).map(({ titleIcon }) => titleIcon)).toEqual([]);
});

test('an icon is a picture that was uploaded for it, and no address of somebody else', async () => {
  const upload = (content: string) => service.upload(stranger, 'upload', { project: 'board', uid: 'icon', recipeicon: 'true' }, content);
  expect((await upload('GIF89a'))[1]).not.toBe('success');
  const send = (content: string) => service.upload(mate, 'upload', { project: 'board', uid: 'icon', recipeicon: 'true' }, content);
  // The order matters: text is refused, the first picture is taken, and a second one for the same
  // uid is refused although it is a GIF as well.
  expect([(await send('text'))[1], (await send('GIF89a'))[1], (await send('GIF89a other'))[1]]).toEqual(['invalid', 'success', 'invalid']);
  const { titleIcon } = await save(mate, { titleIcon: `${service.url}files/recipes/icon` });
  expect((await fetch(titleIcon)).status).toBe(200);
  expect((await save(mate, { titleIcon: `${service.url}files/app/lattico/svg/default/mail.svg` })).titleIcon).toMatch(/mail\.svg$/);
  // The first two have no host followed by /files/, so they stay whole and do not fit the pattern.
  // The third is cut to recipes/../../login, where a part may not begin with a dot.
  for (const address of ['https://spy.example/icon.png', 'javascript:alert(1)', `${service.url}files/recipes/../../login`])
    await expect(save(mate, { titleIcon: address })).rejects.toThrow('pictures');
});

test('a prompt box asks for what its skill makes', () => {
  // No component makes the last two, so there is nothing particular to ask for.
  expect(['notes', 'wireframe', 'anything', ''].map(askedFor)).toEqual(['genwhiteboard', 'QZ_Wireframe_ID', undefined, undefined]);
});
