/*
 * Drives the trash through the managers as signed-up users, then looks at what is left in lists,
 * tables and files. Each test starts a service and closes it when finished. What they share is the
 * clock, which some move to let days pass or to tell two deletions apart. Several query the
 * database through `service.inside`, as a list may leave out rows that still exist.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { startTestService } from '../startTestService.ts';
import type { UserRow } from './Accounts.ts';
import { projectFolder } from './Files.ts';
import { Trash } from './Trash.ts';

// Setting the system time without fake timers replaces Date for whatever runs later in this
// process, so the real clock has to come back even after a failed test.
afterEach(() => vi.useRealTimers());

// Days count as rows of `serviceDays`, one for each distinct day on which `limit` was read. Until
// more than `trashDays` rows exist, `last` falls back to 0 and the limit is 86,400,000, a moment
// in January 1970, before any deletion here.
test('the trash is emptied after thirty days on which the service ran, whatever the clock says at one of them', async () => {
  const service = await startTestService();
  onTestFinished(service.close);
  const ada = await service.signUp('ada@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  await projects.create(ada, { id: 'plan', title: 'Plan', projectType: 'uidrawing', drawingType: 'wireframe' });
  await projects.moveToTrashCan(ada, ada.company, 'plan');
  const now = Date.now();
  const isLeftAfter = (days: number) => {
    vi.setSystemTime(now + days * 86_400_000);
    service.inside.use(Trash).deleteExpired();
    return service.inside.database.get('SELECT 1 FROM projects') !== undefined;
  };
  // By date alone the project would have expired, but a leap of a year adds just one row, and
  // `Math.min` takes the smaller limit.
  expect(isLeftAfter(365)).toBe(true);
  for (let day = 1; day < 28; day++) expect(isLeftAfter(day)).toBe(true);
  // The order matters, as each call adds its day: 365, 1 to 27 and 60 make 29, and 61 is the
  // thirtieth. Only then is a row found far enough back, and the end of its day lies after the
  // deletion.
  expect([isLeftAfter(60), isLeftAfter(61)]).toEqual([true, false]);
});

test('what was pinned from a project goes to the trash, comes back and loses its link with it', async () => {
  const service = await startTestService();
  onTestFinished(service.close);
  const ada = await service.signUp('ada@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  await service.manager<QZ_AtelionManager>('QZ_AtelionManager').create('', { id: 'space', title: 'Space' }, ada);
  const item = { spaceId: 'space', drawingType: 'wireframe' };
  await projects.create(ada, { ...item, id: 'plan', title: 'Plan', projectType: 'uidrawing' });
  // `category` holds the id of the project that an item was pinned from, which ties both to the
  // plan.
  for (const id of ['poll', 'old']) await projects.create(ada, { ...item, id, title: id, projectType: 'powerup', category: 'plan' });
  const shown = () => service.inside.projects.listOfSpace(service.inside.accounts.find(ada.username) as UserRow, 'space');
  const ids = () => shown().map(({ id }) => id);
  const trashed = async () =>
    (await service.manager<QZ_AtelionManager>('QZ_AtelionManager').getDesignProjectTrashList(ada, false, '')).map(({ id }) => id);

  await expect(projects.updateProjectPublic(ada, { id: 'poll', share: true }, null)).rejects.toThrow('UI drawing project - Plan');
  for (const id of ['plan', 'poll']) await projects.updateProjectPublic(ada, { id, share: true }, null);
  // Only the plan is named, yet the link of the poll must end too.
  await projects.updateProjectPublic(ada, { id: 'plan', share: false }, null);
  expect(shown().some(({ share }) => share)).toBe(false);

  await projects.moveToTrashCan(ada, ada.company, 'old');
  expect(await trashed()).toEqual(['old']);
  // `mark` brings back just those pins whose `deletedon` equals that of the project. Deleted
  // within the same millisecond, "old" would return together with the plan.
  vi.setSystemTime(Date.now() + 1000);
  await projects.moveToTrashCan(ada, ada.company, 'plan');
  // Both pins are in the trash as well, but the list leaves out what goes with a drawing. "old"
  // shows up again once the plan is restored.
  expect([ids(), (await trashed()).sort()]).toEqual([[], ['plan']]);
  await projects.restoreFromTrashCan(ada, ada.company, 'plan', 'uidrawing', 'space', 'wireframe');
  expect([ids().sort(), await trashed()]).toEqual([['plan', 'poll'], ['old']]);
  await projects.moveToTrashCan(ada, ada.company, 'plan');
  // One id takes three rows: the plan, the poll that went with it, and "old", which was deleted
  // separately.
  await projects.deleteProjectOnly(ada, ada.company, 'plan', 'space');
  expect(service.inside.database.all('SELECT id FROM projects')).toEqual([]);
});

test('nobody makes anything new under the id of what was deleted, where automations of others may still write', async () => {
  const service = await startTestService();
  onTestFinished(service.close);
  const [ada, eve] = [await service.signUp('ada@example.com'), await service.signUp('eve@example.com')];
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
  const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager');
  const make = (user: typeof ada) =>
    projects.create(user, { id: 'plan', title: 'Plan', projectType: 'uidrawing', drawingType: 'mindcove' });
  await make(ada);
  await spaces.create('', { id: 'space', title: 'Space' }, ada);
  await projects.moveToTrashCan(ada, '', 'plan');
  await projects.deleteProjectOnly(ada, '', 'plan', '');
  await spaces.deleteAtelion(ada, 'space', '');
  await spaces.deleteSpacefromTrash(ada, 'space', '');
  // The same call succeeded for Ada, and her row is gone by now, so it is the memory of the
  // deletion that refuses the id.
  await expect(make(eve)).rejects.toThrow('was deleted');
  await expect(spaces.create('', { id: 'space', title: 'Mine' }, eve)).rejects.toThrow('was deleted');
});

test('a workspace with very many items is deleted before anybody misses the service', async () => {
  const service = await startTestService();
  onTestFinished(() => service.close());
  const ada = await service.signUp('ada@example.com');
  const { database } = service.inside;
  const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager', ada);
  await spaces.create('', { id: 'large', title: 'Large' }, ada);
  // One statement makes the rows many1 to many20000, without files. They carry no `deletedon`: the
  // workspace is what goes to the trash, and `deleteSpace` finds them by `spaceId`.
  database.run(
    `WITH RECURSIVE many(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM many WHERE n < 20000)
     INSERT INTO projects (id, company, spaceId, creator, title, projectType, drawingType, category, powerupId, options, createDate, updateDate)
     SELECT 'many' || n, ?, 'large', ?, 'Many', 'uidrawing', 'mindcove', '', '', '', 0, 0 FROM many`,
    ada.company,
    ada.username,
  );
  await spaces.deleteAtelion(ada, 'large', '');
  // CPU time in microseconds rather than time on the clock, so waiting for a busy machine hardly
  // counts. Divided by 1000, the bound is two seconds.
  const start = process.cpuUsage();
  await spaces.deleteSpacefromTrash(ada, 'large', '');
  const { user, system } = process.cpuUsage(start);
  expect((user + system) / 1000).toBeLessThan(2000);
  expect(database.all('SELECT 1 FROM projects')).toEqual([]);
});

test('with a workspace go its items, their files and what was pinned from them elsewhere, and nothing of others', async () => {
  const service = await startTestService();
  onTestFinished(() => service.close());
  const { database, files } = service.inside;
  const ada = await service.signUp('ada@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager', ada);
  for (const id of ['gone', 'kept']) await spaces.create('', { id, title: id }, ada);
  // With `pinnedFrom` it makes a pin, otherwise a drawing. Each gets one file, so that rows and
  // folders can be compared afterwards.
  const make = async (id: string, spaceId: string, pinnedFrom = '') => {
    const projectType = pinnedFrom ? 'powerup' : 'uidrawing';
    await projects.create(ada, { id, title: id, projectType, drawingType: 'wireframe', category: pinnedFrom, spaceId });
    await files.save(`${projectFolder({ id, company: ada.company })}/picture`, 'image/png', new Uint8Array(1));
  };
  await make('plan', 'gone');
  // Its folder begins with the same letters.
  await make('plan2', 'kept');
  // The first pin goes because its origin does, though its own workspace stays. The second goes
  // with its workspace, though its origin stays. The third has both in what is kept.
  await make('poll-of-plan', 'kept', 'plan');
  await make('poll-of-plan2', 'gone', 'plan2');
  await make('vote-of-plan2', 'kept', 'plan2');
  await spaces.deleteAtelion(ada, 'gone', '');
  await spaces.deleteSpacefromTrash(ada, 'gone', '');
  expect(database.all<{ id: string }>('SELECT id FROM projects ORDER BY id').map(({ id }) => id)).toEqual(['plan2', 'vote-of-plan2']);
  // The last part but one of a path is the folder of the project, which is named by its id.
  expect(files.list('app').map((path) => path.split('/').at(-2))).toEqual(['plan2', 'vote-of-plan2']);
});
