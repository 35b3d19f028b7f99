/*
 * Exercises the landing, the marks on projects, the private workspace and the choice of layout
 * through the managers. One service and the same two users serve the whole run, and what a test
 * leaves behind is there for the next. So the first test must run before ada has any board, and
 * the one that empties the layouts and restarts the service stands at the end.
 */
import { afterAll, expect, test } from 'vitest';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import type { QZ_DerezManager } from '#contract/managers/QZ_DerezManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { startTestService } from '../../startTestService.ts';

const service = await startTestService();
afterAll(() => service.close());
const derez = service.manager<QZ_DerezManager>('QZ_DerezManager');
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager');
const [ada, bert] = [await service.signUp('ada@example.com'), await service.signUp('bert@example.com')];
/**
 * The id serves as the title too. The type is the one that the landing looks for, and the drawing
 * type comes back as the landing's stamp.
 */
const board = (id: string) => projects.create(ada, { id, title: id, projectType: 'uidrawing', drawingType: 'mindcove' });

test('the landing is on the last board that is still there, or names the private workspace for a first one', async () => {
  // The landing is asked first and creates the workspace; ensurePrivateSpace then has to name the
  // same one instead of making a second.
  expect(await derez.getWorkspaceLanding(ada)).toEqual({ layout: 'new', locked: false, spaceId: await derez.ensurePrivateSpace(ada) });
  await derez.setWorkspaceLayout(ada, 'old');
  expect(await derez.getWorkspaceLanding(ada)).toEqual({ layout: 'old', locked: false });
  await derez.setWorkspaceLayout(ada, 'new');

  for (const id of ['one', 'two', 'three']) await board(id);
  // Three calls leave two marks, with "two" as the newest. "three" was created last but not
  // opened, so the landing must prefer the marks to recent projects.
  for (const id of ['two', 'one', 'two']) await derez.setLastBoard(ada, id);
  expect((await derez.getWorkspaceLanding(ada)).project).toMatchObject({ id: 'two', stamp: 'mindcove' });
  await projects.moveToTrashCan(ada, ada.company, 'two');
  // The mark of "two" is passed over while the project is in the trash, and the next older mark
  // decides.
  expect((await derez.getWorkspaceLanding(ada)).project?.id).toBe('one');
});

test('the last five boards that were opened are listed, each once, the newest first', async () => {
  const ids = ['b1', 'b2', 'b3', 'b4', 'b5', 'b6', 'b7'];
  for (const id of ids) await board(id);
  // "b5" is opened twice and moves to the front instead of appearing twice. The limit of five then
  // cuts off "b2", "b1" and the boards of the test before.
  for (const id of [...ids, 'b5']) await derez.setLastBoard(ada, id);
  expect((await derez.getRecentProjects(ada)).map(({ id }) => id)).toEqual(['b5', 'b7', 'b6', 'b4', 'b3']);
});

test('who was invited before having an account lands on what is shared with them', async () => {
  await board('welcome');
  await projects.addCollaborator(ada, 'welcome', 'newton@example.com', 'Editor');
  const newton = await service.signUp('newton@example.com');
  // Newton has opened nothing, so the board can only come from the recent projects, after the
  // landing has taken up the invitation.
  expect((await derez.getWorkspaceLanding(newton)).project?.id).toBe('welcome');
});

test('the private workspace cannot be shared, published or deleted', async () => {
  const id = await derez.ensurePrivateSpace(ada);
  // Functions, not promises, so that each call starts only when its refusal is awaited.
  const refused = [
    () => service.manager<QZ_AtelionShareManager>('QZ_AtelionShareManager').addCollaborator(ada, id, bert.username, 'Editor'),
    () => spaces.updatePublic(ada, id, 'my-boards', true, ada.company),
    () => spaces.deleteAtelion(ada, id, ada.company),
  ];
  for (const call of refused) await expect(call()).rejects.toThrow('Private boards');
  // For somebody else's private workspace the answer is a plain no, not an error.
  expect([await derez.isPrivateSpace(ada, id), await derez.isPrivateSpace(bert, id)]).toEqual([true, false]);
});

test('a board that becomes private loses its members and its public link, and takes no new ones', async () => {
  const share = () => projects.addCollaborator(ada, 'diary', bert.username, 'Editor');
  const publish = () => projects.updateProjectPublic(ada, { id: 'diary', share: true }, null);
  await board('diary');
  await share();
  await publish();
  // This address has no account, so it stays among the invited instead of becoming a member like
  // bert.
  await projects.addCollaborator(ada, 'diary', 'late@elsewhere.test', 'Editor');
  const { company } = ada;
  // The move into the private workspace is what must cut off the member, the public link and the
  // open invitation, each checked below.
  await spaces.updateProjectSpaceID(ada, 'diary', await derez.ensurePrivateSpace(ada), 'default', company, company, 'uidrawing', company);
  await expect(derez.setLastBoard(bert, 'diary')).rejects.toThrow();
  for (const call of [share, publish]) await expect(call()).rejects.toThrow('Private boards');
  // This manager is bound to ada, because getProjectInfoData is called without a user.
  const hers = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  expect(await hers.getProjectInfoData(company, 'diary')).toMatchObject({ share: false });
  // Whoever is still invited would come in by the link in their mail.
  expect((await projects.getProjectCollaborators(ada, { id: 'diary' })).invited).toEqual([]);
});

test('who leaves a shared project loses it among the favourites too, and its owner cannot leave', async () => {
  await board('shared');
  await projects.addCollaborator(ada, 'shared', bert.username, 'Reviewer');
  await derez.setProjectFavorite(bert, 'shared', true);
  // A star belongs to the one who set it: ada owns the project and still has no favourite.
  expect([await derez.getFavoriteProjects(bert), await derez.getFavoriteProjects(ada)]).toMatchObject([[{ id: 'shared' }], []]);
  // Leaving deletes the membership and not the mark; the favourites lose the project because bert
  // can no longer open it.
  await projects.deleteSharedProject(bert, 'shared');
  expect(await derez.getFavoriteProjects(bert)).toEqual([]);
  await expect(projects.deleteSharedProject(ada, 'shared')).rejects.toThrow('owner');
});

test('who was here before newcomers began in the new layout keeps the classic one', async () => {
  const { database } = service.inside;
  // Makes the database look as it did before the step: its name is forgotten and no layouts are
  // stored. The restart then runs it again for the accounts that exist by now, which it would skip
  // if the name were still there.
  database.run("DELETE FROM steps WHERE name = 'layoutsBefore'");
  database.run('DELETE FROM layouts');
  await service.restart();
  // Signed up after the step has run, so no row is written for her and the default for newcomers
  // applies.
  const newcomer = await service.signUp('grace@example.com');
  const layouts = [ada, newcomer].map(async (user) => (await derez.getWorkspaceLanding(user)).layout);
  expect(await Promise.all(layouts)).toEqual(['old', 'new']);
  // Closing the news chooses no layout.
  await derez.closeWhatsNew(newcomer, '2026-03-05');
  expect((await derez.getWorkspaceLanding(newcomer)).layout).toBe('new');
});
