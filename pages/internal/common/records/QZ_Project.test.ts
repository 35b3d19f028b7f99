/*
 * Checks the labels, icons, names and addresses that an item derives from its own fields and from
 * the state of the dashboard. `project` fills an item, and `open` puts a workspace and a view mode
 * into `qz_main`. The derived fields look there at each reading, so a test can read one item
 * before and after a change. Each test starts with no workspace open and no public view.
 */
import { beforeEach, expect, test } from 'vitest';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { QZ_Atelion } from './QZ_Atelion.ts';
import { QZ_Project } from './QZ_Project.ts';

const project = (fields: Partial<ProjectRecord>) => Object.assign(new QZ_Project(), fields);
const open = (selectedAtelion: QZ_Atelion | null, atelionViewMode: 'grid' | 'list' = 'grid') => {
  qz_main.atelionController = { selectedAtelion, atelionViewMode };
};

beforeEach(() => {
  globalThis.qz_main = { PUBLICID: 'key' };
});

// `is` holds the project type, drawing type and category; `shows` follows the order of the fields
// read below. Unknown values fall back by step: the drawing type "other" to Wireframe, the
// category "zip" to the plain file icon, and a type without a row in `kinds` to an empty label and
// no picture.
test.each([
  { is: ['uidrawing', 'flow'], shows: ['Flow', 'images/dash/dashmenu/flows.png', 'ico-box2', 'ico-box2'] },
  { is: ['uidrawing', 'other'], shows: ['Wireframe', 'images/dash/dashmenu/wireframe.png', 'ico-box2', 'ico-box2'] },
  { is: ['pinpage', 'mindcove'], shows: ['Mindcove', 'images/dash/dashmenu/mindcove.png', 'ico-bookmarkoutline', false] },
  { is: ['designfile', '', 'pdf'], shows: ['File', 'images/dash/importfiles/files.png', 'ico-adobe', 'ico-cloud-upload'] },
  { is: ['designfile', '', 'zip'], shows: ['File', 'images/dash/importfiles/files.png', 'ico-filetype', 'ico-cloud-upload'] },
  { is: ['designembed', '', 'maps'], shows: ['Embed', 'images/dash/importfiles/embeds.png', 'ico-diamond', 'ico-diamond'] },
  { is: ['powerup'], shows: ['Powerup', 'images/dash/pinmodal/thumbs/p1.png', 'ico-gleam', 'ico-gleam'] },
  { is: ['powerupproject'], shows: ['Powerup', 'images/dash/pinmodal/thumbs/p1.png', 'ico-gleam', false] },
  { is: ['app', 'sitemap'], shows: ['Sitemap', 'images/dash/apps/thumbs/sitemap.png', 'ico-box2', false] },
  { is: ['thirdpartyapp'], shows: ['', undefined, false, false] },
])('a project of the kind $is shows itself', ({ is: [projectType = '', drawingType = '', category = ''], shows }) => {
  const item = project({ projectType, drawingType, category, powerupId: 'p1' });
  expect([item.displayProjectType, item.projectIcon, item.thumbnailPlaceholderURL, item.thumbnailListingURL]).toEqual(shows);
});

test('an embed shows its service where a workspace lists its items', () => {
  open(null, 'list');
  // No workspace need be open for this: the view mode alone swaps the common embed picture for
  // that of the service.
  expect(project({ projectType: 'designembed', category: 'maps' }).projectIcon).toBe('images/designembed/maps.png');
});

test('the creator is named as the open workspace knows the person', () => {
  const ann = { id: '1', userid: 'ann@example.com', type: 'Owner' } as const;
  const item = project({ creator: ann.userid, collaborators: [{ ...ann, name: 'Ann in the project' }] });
  const shown = [item.creatorDisplayName];
  // "default" is no real workspace, so its own collaborators are passed over for those of the
  // project. Before any workspace is open, the bare user id is shown.
  for (const id of ['default', 'w1']) {
    open(Object.assign(new QZ_Atelion(), { id, collaborators: [{ ...ann, spaceid: id, name: 'Ann in the workspace' }] }));
    shown.push(item.creatorDisplayName);
  }
  expect(shown).toEqual(['ann@example.com', 'Ann in the project', 'Ann in the workspace']);
});

test('a companion application opens with the key of the window, and never in a public view', () => {
  const item = project({ id: 'p', company: 'c', spaceId: 'w', drawingType: 'sitemap' });
  expect(item.appURL).toMatch(/appaccess\.jsp\?publicid=key&projectid=p&ocid=c&spaceid=w$/);
  // "chart" is not among the companions, so it gets the general address, and the end of the
  // pattern makes sure that no company or workspace follows.
  expect(project({ id: 'p', drawingType: 'chart' }).appURL).toMatch(/apps\/chart\?publicid=key&projectid=p$/);
  qz_main.PUBLIC = true;
  expect(item.appURL).toBe('');
});

test('a pinned page is viewed where its project is, as long as the open workspace has that project', () => {
  const board = Object.assign(new QZ_Project(), { id: 'b', projectType: 'uidrawing', drawingType: 'mindcove', publicURL: 'plan' });
  // The category of a pin is the id of the project it was pinned from, here "b". It is looked up
  // among the items of the open workspace, so the link stays empty until `open` has run.
  const pin = project({ projectType: 'pinpage', category: 'b' });
  expect(pin.viewLink).toBe('');
  open(Object.assign(new QZ_Atelion(), { projects: [board] }));
  expect(pin.viewLink).toBe(board.viewLink);
  // Either form will do, as `urlRewrite` decides between the short address and the page; both
  // belong to the board view, not to that of other "uidrawing" projects.
  expect(board.viewLink).toMatch(/(iview\/|mindcove-view\.jsp\?id=)plan$/);
});

test('showing a date leaves a date in the field', () => {
  const item = Object.assign(new QZ_Project(), { updateDate: '2024-03-05T14:05:00' });
  // The order matters: the text is made first, so the second value shows that the field holds a
  // Date after that, though it was assigned as text.
  expect([item.updateDateStr, item.updateDate]).toEqual(['5 Mar 2024 - 14:05', new Date(2024, 2, 5, 14, 5)]);
});
