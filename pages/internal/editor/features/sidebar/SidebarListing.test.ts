/*
 * Checks the rights, move targets, search results, cache and order of recent projects that
 * `SidebarListing` works out for one user of the company `own`. The tests fill `listing.state` by
 * hand instead of asking the service, and start from four spaces that differ in role or company.
 */
import { beforeEach, expect, test } from 'vitest';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { SlimProject, SlimSpace } from './records.ts';
import { SidebarListing } from './SidebarListing.ts';

const row = (title: string, more: Partial<SlimProject> = {}) =>
  ({ id: title, title, company: 'own', projectType: 'uidrawing', spaceId: null, ...more }) as SlimProject;
const space = (id: string, role: SlimSpace['role'], company: string) =>
  ({ id, title: id, role, company, canCreate: role !== 'Reviewer' }) as SlimSpace;
let listing: SidebarListing;

beforeEach(() => {
  localStorage.clear();
  QZ_UserSession.setUser({ username: 'ada@example.com', company: 'own' } as never);
  // The listing reads its user and cache key from the session while it is built, so the user has
  // to be set before.
  listing = new SidebarListing();
  const spaces = [
    space('Mine', '', 'own'),
    space('Led', 'Admin', 'other'),
    space('Edited', 'Editor', 'other'),
    space('Read', 'Reviewer', 'other'),
  ];
  Object.assign(listing.state, { spaces, privateId: 'secret' });
});

// The rights stand in the order of the fields that `rowContext` returns. An empty space role
// counts as Owner; a row whose space is unknown gets no rights, whatever its `permissionType`.
test.each([
  ['private', { spaceId: 'secret' }, 'isAdmin canEdit canRename canMove canSort'],
  ['space:Mine', { readonly: true }, 'isAdmin canEdit canMove canSort'],
  ['space:Edited', { company: 'other' }, 'canEdit canRename canSort'],
  ['space:Read', { company: 'other' }, ''],
  ['recents', { spaceId: 'Edited', company: 'other' }, 'canEdit canRename'],
  ['recents', { spaceId: 'unknown', permissionType: 'Owner' }, ''],
  ['default', {}, 'isAdmin canEdit canRename canMove'],
  ['default', { company: 'other', permissionType: 'Admin' }, 'isAdmin canEdit canRename canLeave'],
  ['default', { company: 'own', permissionType: 'Editor' }, 'canEdit canRename canLeave'],
] as const)('in %s a row of %o has: %s', (gid, fields, rights) => {
  const granted = Object.entries(listing.rowContext(gid, row('Board', fields))).filter(([, value]) => value === true);
  expect(granted.map(([name]) => name).join(' ')).toBe(rights);
});

test("a project of another company moves only within that company's spaces", () => {
  const targets = (gid: string, company: string) =>
    listing.moveTargets(listing.rowContext(gid, row('Board', { company }))).map(({ title }) => title);
  // `Read` is missing from both lists because a Reviewer cannot create there, and the group that
  // the row is in is left out too.
  expect([targets('space:Mine', 'own'), targets('space:Led', 'other')]).toEqual([['Private boards', 'Led', 'Edited'], ['Edited']]);
});

test('a search finds rows of folded groups, and all rows of a group whose title matches', () => {
  listing.state.items = {
    'space:Mine': [row('Plan'), row('Map')],
    'space:Led': [row('Mine shaft'), row('Other')],
    'space:Read': [row('Notes')],
  };
  const found = listing.spaceGroups.map((gid) => listing.groupContext(gid, 'mine')?.items.map(({ title }) => title));
  expect(found).toEqual([['Plan', 'Map'], ['Mine shaft'], undefined, undefined]);
});

test('the next page has the rows of what was unfolded, without pinned pages, and survives a broken cache', () => {
  listing.state.expanded = { 'space:Mine': true };
  listing.state.items = {
    'space:Mine': [row('Plan'), row('Pin', { projectType: 'pinpage' })],
    'space:Led': [row('Map')],
    favorites: [row('Map')],
  };
  listing.writeCache();
  const next = new SidebarListing();
  next.readCache();
  // `space:Led` was never unfolded, so `writeCache` drops it; `favorites` is kept regardless. The
  // pinned page is written, and goes when `readCache` filters the rows.
  expect(next.state.items).toEqual({ 'space:Mine': [row('Plan')], favorites: [row('Map')] });

  // The text is valid JSON, but 4 has no `filter`: the error comes before the state is assigned,
  // so `privateId` is not taken over either.
  localStorage.setItem(localStorage.key(0) as string, '{"items": {"private": 4}, "privateId": "x"}');
  const broken = new SidebarListing();
  broken.readCache();
  expect(broken.state).toEqual(new SidebarListing().state);
});

test('a board that joins the recent ones takes the place of the one that was opened longest ago, and not of the one just left', () => {
  listing.state.items.recents = ['a', 'b', 'c', 'd', 'e'].map((title) => row(title));
  // After `e` and `a` the order of opening is a, e, b, c, d, while the rows stay in place. `new`
  // pushes out `d`, then `next` pushes out `c`; `e` stays, though it is the last row.
  for (const title of ['e', 'a', 'new', 'next']) listing.noteOpened(row(title));
  expect(listing.state.items.recents.map(({ id }) => id)).toEqual(['next', 'new', 'a', 'b', 'e']);
});
