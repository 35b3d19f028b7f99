/*
 * Sends notices through a real channel to a real controller and checks what the lists hold
 * afterwards. Each test calls load for a controller and channel of its own, so no case sees the
 * changes of another. The channel delivers what is sent to the followers in the same window, which
 * is why most tests need no socket. A table covers the short cases; the later tests cover size,
 * order, ownership and public links.
 */
import { expect, test } from 'vitest';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { openMenu } from '#common/widgets/menu.ts';
import type { Notice } from '#contract/notices/channel.ts';
import { fakeService } from '#editor/testing/fake-service.ts';
import { QZ_DashboardRTCController } from '#subjects/notices/QZ_DashboardRTCController.ts';
import { AtelionController } from '../AtelionController.ts';
import { getProjectCounts } from '../side-bars/AtelionTrackController.ts';

// Set before any test runs: the receivers for collaborators compare the userid of a notice with
// this user.
QZ_UserSession.setUser({ username: 'ada@example.com' } as never);

/** In bytes: the service ends the line of a window that tells more at once. */
const longestNotice = 4 * 2 ** 20;

/** The workspace "a" holds two projects with a page and a power-up pinned from the first; "b" is empty. */
function load() {
  const { signal: lifetime } = new AbortController();
  const channel = new QZ_DashboardRTCController(lifetime);
  // Only what the receivers reach for: followNotices fetches the dashboard 200 ms after a notice
  // that is not complete, and a final deletion asks for new counts.
  const dashboardController = { recentProjects: [], fetchDashboardData: async () => {}, updateProjectCounts: async () => {} };
  const atelion = new AtelionController({ HOME: true, dashboardRtcController: channel, dashboardController, redraw() {} } as never);
  const items = [
    { id: 'one' },
    { id: 'two' },
    { id: 'page', projectType: 'pinpage' },
    { id: 'poll', projectType: 'powerup', powerupId: 'x' },
  ];
  // The fields of the item come last and win over the defaults. All four have category 'one', even
  // the drawing "two", which therefore shows that only pinned types follow their project.
  const projects = items.map((item) => Object.assign(new QZ_Project(), { projectType: 'uidrawing', spaceId: 'a', category: 'one' }, item));
  atelion.atelionCollection = [
    { id: 'a', projects },
    { id: 'b', projects: [] },
  ].map((space) => Object.assign(new QZ_Atelion(), space, { clientid: 'c' }));
  // From here on the notices reach the lists; without it send would change nothing in them.
  atelion.followNotices();
  return { atelion, channel };
}

const one = { id: 'one', spaceId: 'a', projectType: 'uidrawing' };
const trashed = { cmd: 'atelionproject_delete', project: one };
/**
 * The project already carries its new workspace, so the old one has to be named by fromSpaceId.
 */
const moved = { cmd: 'atelionproject_move', project: { ...one, spaceId: 'b' }, fromSpaceId: 'a' };
const shared = (change: string, userid: string) => ({
  cmd: `ateliondefault_${change}collaborator`,
  project: { id: 'new', spaceId: 'b', projectType: 'uidrawing' },
  userObj: { userid },
});
const pinned = (type: string) => ({ cmd: 'atelionprojectpowerup_pagesync', projects: ['page'], spaceId: 'a', type });

// The last column lists the ids that count, with a comma between items and a bar between
// workspaces. 'two|' means that "a" shows one item and "b" none; the empty text at the end means
// that "b" alone is left. In the first case poll, one and page get 1, 3 and 4, while "two" keeps
// its number and stands in front.
test.each<[string, (Partial<Notice> & { cmd: string })[], string]>([
  [
    'an order keeps what it omits',
    [{ cmd: 'atelionproject_sort', space: { id: 'a', projects: ['poll', 'unknown', { id: 'one' }, 'page'] } }],
    'two,poll,one,page|',
  ],
  ['pinned items go with their project', [trashed], 'two|'],
  ['and come back with it', [trashed, { ...trashed, cmd: 'atelionproject_restore' }], 'one,two,page,poll|'],
  ['a move heard twice moves once', [moved, moved], 'two,page,poll|one'],
  ['a deleted page hides its pin', [pinned('delete')], 'one,two,poll|'],
  ['a restored page shows it', [pinned('delete'), pinned('restore')], 'one,two,page,poll|'],
  ['an uninstalled power-up goes', [{ cmd: 'uninstall_powerup', powerupId: 'x', clientId: 'c' }], 'one,two,page|'],
  ['but not for another company', [{ cmd: 'uninstall_powerup', powerupId: 'x', clientId: 'd' }], 'one,two,page,poll|'],
  ['a workspace is listed once, in any letter case', [{ cmd: 'atelion_add', space: { id: 'A' } }], 'one,two,page,poll|'],
  ['a board that is shared with the user comes', [shared('add', 'ada@example.com')], 'one,two,page,poll|new'],
  [
    'and goes with their share alone',
    [shared('add', 'ada@example.com'), shared('remove', 'eve@example.com'), shared('remove', 'ada@example.com')],
    'one,two,page,poll|',
  ],
  ['a trashed workspace goes', [{ cmd: 'atelion_delete', space: { id: 'a' } }], ''],
])('%s', (_name, notices, counted) => {
  const { atelion, channel } = load();
  for (const notice of notices) channel.send(notice.cmd, notice);
  // Counts instead of reading the lists directly, since a hidden pin stays in projects and is only
  // marked as deleted. A workspace whose items are not loaded counts as empty.
  const ids = atelion.atelionCollection.map(({ projects = [] }) => getProjectCounts(projects).items.map(({ id }) => id));
  expect(ids.join('|')).toBe(counted);
});

test('a large import shows at once in its own window, and others hear of its ids', () => {
  const { atelion, channel } = load();
  const sent: string[] = [];
  // Stands in for a connected socket and keeps as JSON what would go out to the other windows.
  channel.socket = { connected: true, emit: (...given: unknown[]) => sent.push(JSON.stringify(given)) } as never;
  // The options alone make 1000 × 8000 = 8,000,000 characters, well over the 4,194,304 that
  // longestNotice allows, so the notice cannot go out whole.
  const projects = Array.from({ length: 1000 }, (_, index) => ({ ...one, id: `new${index}`, options: 'x'.repeat(8000) }));
  channel.send('atelion_addthirdpartyapp', { space: { id: 'b' }, projects: projects.map((project) => ({ ...project, spaceId: 'b' })) });
  expect(atelion.getAtelion('b')?.projects).toHaveLength(1000);
  // The last id has to be there: a list that was cut to fit would pass the length check too.
  expect(sent.join()).toContain('"new999"');
  expect(sent.join().length).toBeLessThan(longestNotice);
});

test('a board that comes back stands where the service lists it', () => {
  const { atelion, channel } = load();
  const space = atelion.getAtelion('a');
  const order = () => space?.projects?.map(({ id }) => id).join();
  // Numbers the items two 1, one 2, poll 3, page 4.
  channel.send('atelionproject_sort', { space: { id: 'a', projects: ['two', 'one', 'poll', 'page'] } });
  channel.send('atelionproject_move', moved);
  // The record is made anew from the notice, so its place must come with it: 2 puts it between
  // "two" with 1 and "poll" with 3.
  channel.send('atelionproject_move', { project: { ...one, sort: 2 }, fromSpaceId: 'b' });
  expect(order()).toBe('two,one,poll,page');

  // Nobody has put these in order: the latest is in front.
  for (const [day, item] of (space?.projects ?? []).entries()) Object.assign(item, { sort: 0, createDate: new Date(2026, 0, 20 - day) });
  channel.send('atelionproject_move', moved);
  // The loop gave "two" the 20th, "one" the 19th, "poll" the 18th and "page" the 17th. With equal
  // sort numbers the later date goes first, so the 19th is second again.
  channel.send('atelionproject_move', { project: { ...one, createDate: new Date(2026, 0, 19) }, fromSpaceId: 'b' });
  expect(order()).toBe('two,one,poll,page');
});

test('a new order is numbered section after section, as it shows', async () => {
  const calls = fakeService({ updateProjectSort: () => true });
  const { atelion } = load();
  atelion.selectAtelion('a');
  // selectAtelion only notes the workspace; the home view has to be left as well for it to count
  // as open.
  atelion.main.HOME = false;
  const [one, two, page, poll] = atelion.openSpace?.projects ?? [];
  if (!one || !two || !page || !poll) throw new Error('There are no projects');
  // Puts "one" in a section apart from the other three.
  one.projectType = 'designfile';
  await atelion.projectController.sortAtelionProjectHandler([one, poll, two, page], poll);
  expect(calls.map(([name]) => name)).toEqual(['updateProjectSort']);
  // "one" was handed over first but gets 4, because the numbers run through the other section
  // before they reach its own.
  expect(atelion.openSpace?.projects?.map(({ id, sort }) => `${sort} ${id}`)).toEqual(['1 poll', '2 two', '3 page', '4 one']);
});

test('whoever gets a workspace that is open stays in it, as its owner', () => {
  const { atelion, channel } = load();
  atelion.selectAtelion('a');
  atelion.main.HOME = false;
  // The company differs from the 'c' that load gives, so the match below fails unless the new
  // owner is taken over.
  const space = { id: 'a', clientid: 'd', creator: QZ_UserSession.getUser().username, permissionType: 'Owner' as const };
  channel.send('atelion_restore', { space, logcmd: 'ADD-SPACE-OWNER' });
  // Still two workspaces, and the four loaded items are kept: the record was changed in place,
  // neither replaced nor closed.
  expect([atelion.atelionCollection.length, atelion.openSpace]).toMatchObject([2, { ...space, projects: { length: 4 } }]);
});

test('a link that is told of twice stays on', () => {
  const { atelion, channel } = load();
  const notice = { project: { ...one, share: true, publicURL: 'our-plan', enableComments: false } };
  channel.send('atelionproject_share', notice);
  // The second notice sets the same values again. A receiver that switched share over would turn
  // the link off here.
  channel.send('atelionproject_share', notice);
  expect(atelion.getAtelion('a')?.projects?.[0]).toMatchObject({ share: true, publicURL: 'our-plan', enableComments: false });
});

test('a pinned power-up takes the link that its window tells of', () => {
  const { atelion, channel } = load();
  // Looks the item up afresh for each check, so the test does not depend on the record staying the
  // same object.
  const poll = () => atelion.getAtelion('a')?.projects?.find(({ id }) => id === 'poll');
  channel.send('atelionpowerup_updatepubliclink', { projectId: 'poll', publicURL: 'our-poll', spaceId: 'a' });
  expect(poll()).toMatchObject({ share: true, publicURL: 'our-poll' });
  const anchor = document.body.appendChild(document.createElement('button'));
  openMenu(anchor, [{ label: 'Public link…' }]);
  // The menu is closed only if it belongs to the item that the notice names.
  atelion.projectController.atelionProjectMenuId = 'poll';
  channel.send('atelionpowerup_updatepubliclink', { projectId: 'poll', publicURL: '', spaceId: 'a' });
  expect(poll()).toMatchObject({ share: false, publicURL: '' });
  // The open menu had marked its button as expanded; that this is undone shows that it was closed.
  expect(anchor.ariaExpanded).toBe('false');
});
