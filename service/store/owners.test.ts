/*
 * Runs a test service and checks who owns a project as it moves between workspaces, as members
 * leave or lose their role, and as accounts are renamed or deleted. The helpers create workspaces
 * and projects through the managers, then read back the role that each user has in a project. Ada
 * and Bert are shared by the tests, while each test makes its own workspaces and projects, so none
 * depends on what another left behind.
 */
import { afterAll, expect, test } from 'vitest';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { Role } from '#contract/records/ProjectRecord.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { proofOf } from '#contract/remote-call.ts';
import { startTestService } from '../startTestService.ts';
import { AccountChanges } from './AccountChanges.ts';
import type { UserRow } from './Accounts.ts';

const service = await startTestService();
afterAll(() => service.close());
const { database } = service.inside;
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager');
const [ada, bert] = [await service.signUp('ada@example.com'), await service.signUp('bert@example.com')];

async function newSpace(owner: UserRecord, member?: UserRecord, role?: Role): Promise<string> {
  const id = crypto.randomUUID();
  await spaces.create(owner.company, { id, title: 'Space' }, owner);
  // The membership is written straight into the table, without an invitation. A member needs a
  // role along with it, since `type` must not be null.
  if (member) database.run('INSERT INTO spaceMembers (spaceid, userid, type) VALUES (?, ?, ?)', id, member.username, role);
  return id;
}

async function newProject(creator: UserRecord, spaceId?: string): Promise<string> {
  const id = crypto.randomUUID();
  await projects.create(creator, { id, spaceId, title: 'Project', projectType: 'uidrawing', drawingType: 'wireframe' });
  return id;
}

const find = ({ username }: { username: string }, id: string) => service.inside.projects.find({ username } as UserRow, id);
/**
 * Ada's role comes first and Bert's second; undefined means that the project is not found for that
 * user.
 */
const rolesIn = (id: string) => [ada, bert].map((user) => find(user, id)?.permissionType);
/**
 * With null as `to`, the project leaves its workspace and belongs to none.
 */
const move = (user: UserRecord, id: string, to: string | null) => spaces.updateProjectSpaceID(user, id, to, '', '', '', '', '');

test.each([
  ['an administrator', ada],
  ['who made it', bert],
])('%s cannot take a project out of the hands of its workspace', async (_who, creator) => {
  const id = await newProject(creator, await newSpace(ada, bert, 'Admin'));
  // Bert is refused both ways out, into a workspace of his own and into none, even where he made
  // the project himself.
  for (const to of [await newSpace(bert), null]) await expect(move(bert, id, to)).rejects.toThrow('Only the owner');
  expect(await move(bert, id, await newSpace(ada, bert, 'Editor'))).toBe('success');
  // Going to another workspace of Ada's is allowed. Bert stays Owner of what he made, while for
  // Ada's project his role is now that of the new workspace, Editor instead of Admin.
  expect(rolesIn(id)).toEqual(['Owner', creator === bert ? 'Owner' : 'Editor']);
});

test.each([
  ['leaves', 'DELETE FROM spaceMembers', undefined],
  ['may only review', "UPDATE spaceMembers SET type = 'Reviewer'", 'Reviewer'],
])('who made a project in a workspace and %s there owns it no more', async (_what, change, role) => {
  const space = await newSpace(ada, bert, 'Editor');
  const id = await newProject(bert, space);
  // Only the membership in the workspace changes, not the project, so the role that is read
  // afterwards shows that its maker's ownership depends on that membership.
  await service.changeRights(`${change} WHERE spaceid = ? AND userid = ?`, space, bert.username);
  expect(rolesIn(id)).toEqual(['Owner', role]);
});

test('a project that its owner gives to a workspace goes there with its files, and is that owner’s to take out', async () => {
  const id = await newProject(bert);
  await service.upload(bert, 'upload', { project: id, uid: 'i' }, 'content');
  await move(bert, id, await newSpace(ada, bert, 'Editor'));
  await move(ada, id, null);
  // Bert gave the project away by moving it, so once Ada takes it out he has no role left, and it
  // counts as her company's.
  expect([...rolesIn(id), find(ada, id)?.company]).toEqual(['Owner', undefined, ada.company]);
  // The address still names Bert's company, under which the file was uploaded, and must go on
  // working for Ada.
  const formerAddress = `${service.url}files/app/lattico/company/${bert.company}/projects/${id}/images/i`;
  expect(await (await fetch(formerAddress, { headers: proofOf(ada) })).text()).toBe('content');
});

test.each(['projects', 'spaces'])('what is in the trash of %s is read, but not changed', async (table) => {
  const space = await newSpace(ada);
  const id = await newProject(ada, space);
  // Both ids are passed, but only one of them exists in the chosen table, so either the project or
  // its workspace goes to the trash.
  await service.changeRights(`UPDATE ${table} SET deletedon = ? WHERE id IN (?, ?)`, Date.now(), id, space);
  await expect(projects.savePage(ada, { projectid: id, eid: 'one', name: '', data: '' })).rejects.toThrow('in the trash');
  // The page was never saved, so null shows that reading got through instead of being refused.
  expect(await projects.getPageData(ada, id, '', 'one', false, null)).toBeNull();
});

test.each(['renamed', 'deleted'])('nothing stays under the address of an account that is %s', async (fate) => {
  const cleo = await service.signUp(`${fate}@example.com`);
  const theirs = await newSpace(ada, cleo, 'Admin');
  // One project stands alone, one is in Cleo's own workspace and one in Ada's. Which of them
  // outlive the account depends on this order.
  const made = [await newProject(cleo), await newProject(cleo, await newSpace(cleo)), await newProject(cleo, theirs)] as const;
  // The next steps leave the address in further places: a membership, a sort order and a deleted
  // page.
  await projects.addCollaborator(ada, await newProject(ada), cleo.username, 'Editor');
  await spaces.updateAtelionSort(cleo, [{ id: 'trash', sort: 1 }]);
  await projects.savePage(cleo, { projectid: made[2], eid: 'one', name: '', data: '' });
  await projects.deletePage(cleo, { projectid: made[2], eid: 'one' });

  const changes = service.inside.use(AccountChanges);
  if (fate === 'renamed') await service.inside.rooms.changeRights(() => changes.rename(cleo.username, 'new@example.com'));
  else await changes.remove(service.inside.accounts.find(cleo.username) as UserRow);

  // A sign-in remembers under which address it began, and an edit which window made it.
  const tables = database.all<{ name: string }>(
    "SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT IN ('credentials', 'roomEdits', 'roomWriters')",
  );
  // Whole rows are searched as JSON, so the address is also found inside longer texts and in
  // columns added later.
  const naming = tables.filter(({ name }) => JSON.stringify(database.all(`SELECT * FROM ${name}`)).includes(cleo.username));
  expect(naming).toEqual([]);
  const kept = made.filter((id) => database.get('SELECT 1 FROM projects WHERE id = ?', id));
  // Deleting the account takes the first two projects along, while the third belongs to Ada's
  // workspace and stays.
  expect(kept).toEqual(fate === 'renamed' ? made : [made[2]]);
  if (fate === 'renamed')
    expect(made.map((id) => find({ username: 'new@example.com' }, id)?.permissionType)).toEqual(['Owner', 'Owner', 'Owner']);
});

test('every column that names a user follows the account, so that nobody inherits it with the address', () => {
  // An invitation and a contact name an address, as an account does that waits to be confirmed: only who has the mail there takes them up.
  const loose = database.all<{ name: string }>(
    `SELECT tables.name || '.' || columns.name AS name FROM sqlite_schema AS tables, pragma_table_info(tables.name) AS columns
     WHERE tables.type = 'table' AND tables.name NOT IN ('users', 'invitations', 'contacts', 'newcomers')
       AND lower(columns.name) IN ('username', 'userid', 'creator', 'author', 'owner', 'sender', 'receiver', 'uploader', 'deletedby')
       AND columns.name NOT IN (SELECT "from" FROM pragma_foreign_key_list(tables.name) WHERE "table" = 'users' AND on_update = 'CASCADE')
       AND NOT EXISTS (SELECT 1 FROM sqlite_schema WHERE sql LIKE '% ' || tables.name || ' SET ' || columns.name || ' = %new.username%')`,
  );
  expect(loose.map(({ name }) => name)).toEqual([]);
});
