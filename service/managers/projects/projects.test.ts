import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import type { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import type { QZ_PackManager } from '#contract/managers/QZ_PackManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { startTestService } from '../../startTestService.ts';

let service: Awaited<ReturnType<typeof startTestService>>;
let accounts: QZ_AccountManager;
let projects: QZ_ProjectManager;
let spaces: QZ_AtelionManager;
let ada: UserRecord;
let bert: UserRecord;

beforeAll(async () => {
  service = await startTestService();
  accounts = service.manager('QZ_AccountManager');
  projects = service.manager('QZ_ProjectManager');
  spaces = service.manager('QZ_AtelionManager');
  ada = await service.signUp('ada@example.com');
  bert = await service.signUp('bert@example.com');
});
afterAll(() => service.close());

const projectsOf = (user: UserRecord) => service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);

const drawing = { projectType: 'uidrawing', drawingType: 'wireframe' };

test('a project is made, renamed, saved and opened again with its pages', async () => {
  const [id, company] = ['p1', ada.company];
  await projects.create(ada, { ...drawing, id, title: 'Übersicht <b>' });
  expect(await projects.rename(ada, company, { id, title: ' Overview ' })).toBe('updated');
  await projects.saveNew(ada, { id, data: '<project/>' });
  expect(await projects.getPageData(ada, id, company, 'one', false, null)).toBeNull();
  const saved = await projects.savePage(ada, { projectid: id, eid: 'one', name: 'Page 1', data: '<page/>' });
  expect(await projects.getPageData(ada, id, company, 'one', false, null)).toMatchObject({
    data: '<page/>',
    clientid: company,
    updateDate: saved,
  });
  expect(await projectsOf(ada).getProjectInfoData(company, id)).toMatchObject({
    title: 'Overview',
    data: '<project/>',
    spaceId: 'default',
    permissionType: 'Owner',
    collaborators: [{ userid: ada.username, type: 'Owner', name: 'Ada Byron' }],
  });
});

test('a project opens to the people whom it is shared with', async () => {
  await projects.create(ada, { ...drawing, id: 'shared', title: 'Shared' });
  const cara = await service.signUp('cara@example.com');
  const share = (by: UserRecord, userid: string, role: string) => projects.addCollaborator(by, 'shared', userid, role as 'Editor');
  await expect(share(bert, bert.username, 'Editor')).rejects.toThrow('no access');
  expect(await share(ada, 'BERT@example.com', 'Admin')).toBe('success');
  expect(await projects.listDefaultProjects(bert, 0, 9, 'Shared')).toMatchObject([{ id: 'shared', permissionType: 'Admin' }]);
  for (const { by, userid, role, refusal } of [
    { by: bert, userid: cara.username, role: 'Admin', refusal: 'Your role' },
    { by: ada, userid: cara.username, role: 'Owner', refusal: 'no such role' },
    { by: ada, userid: bert.username, role: 'Reviewer', refusal: 'already shared' },
    { by: ada, userid: 'nobody', role: 'Editor', refusal: 'Invalid E-mail' },
  ])
    await expect(share(by, userid, role)).rejects.toThrow(refusal);

  // Also out of a workspace that they do not see.
  await spaces.create(ada.company, { id: 'inner', title: 'Inner' }, ada);
  await projects.create(ada, { ...drawing, id: 'lent', title: 'Lent', spaceId: 'inner' });
  await projects.addCollaborator(ada, 'lent', cara.username, 'Editor');
  expect(await projects.listDefaultProjects(cara, 0, 9, '')).toMatchObject([{ id: 'lent', spaceId: 'default' }]);
  expect((await accounts.getDashboardListing(cara)).spaces).toMatchObject([{ id: 'default', projectsCount: 1 }, { id: 'trash' }]);
});

test('a project keeps components; a copy of the project has them too', async () => {
  const packs = service.manager<QZ_PackManager>('QZ_PackManager');
  await projects.create(ada, { ...drawing, id: 'kept', title: 'Kept' });
  for (const id of ['header', 'footer']) await packs.saveComponent(ada, 'kept', { id, name: id, data: `<library>${id}</library>` });
  await packs.saveComponent(ada, 'kept', { id: 'header', name: 'Top', data: '<library/>' });
  await projects.duplicateSharedProject(ada, ada.company, { id: 'kept' }, ada.username);
  const [copy] = await projects.listDefaultProjects(ada, 0, 1, 'Copy of Kept');
  await packs.deleteComponent(ada, { n: 'footer' }, 'kept', ada.company);
  expect(await packs.listComponents(ada, 'kept')).toMatchObject([{ n: 'header', l: 'Top', data: '<library/>' }]);
  const masters = await service.manager<QZ_PackManager>('QZ_PackManager', ada).loadSymbols(['header', 'footer'], 'kept', ada.company);
  expect(masters).toEqual([{ id: 'header', data: '<library/>' }]);
  expect((await packs.listComponents(ada, copy?.id ?? '')).map(({ n }) => n)).toEqual(['footer', 'header']);
});

test('a deleted page waits in the trash until it is restored or deleted for good', async () => {
  await projects.create(ada, { ...drawing, id: 'p2', title: 'Trash' });
  for (const eid of ['one', 'two']) await projects.savePage(ada, { projectid: 'p2', eid, name: eid, data: '' });
  await projects.deletePage(ada, { projectid: 'p2', eid: 'one' });
  expect(await projects.listDeletedPages(ada, '', 'p2')).toMatchObject([{ eid: 'one', deletedBy: ada.username }]);
  expect(await projects.getOrphanedPages(ada, 'p2', '', false, [])).toMatchObject([{ eid: 'two' }]);
  await projects.restorePage(ada, { projectid: 'p2', eid: 'one' });
  await projects.emptyPageTrash(ada, [{ eid: 'one' }], 'p2');
  expect(await projects.getOrphanedPages(ada, 'p2', '', false, ['two'])).toMatchObject([{ eid: 'one' }]);
});

test('a workspace holds its projects in the order given', async () => {
  await spaces.create(ada.company, { id: 's1', title: 'Team' }, ada);
  for (const id of ['a', 'b', 'c']) await projects.create(ada, { ...drawing, id, title: id, spaceId: 's1' });
  const order = ['c', 'a', 'b'].map((id, index) => ({ id, sort: index + 1 }));
  await spaces.updateProjectSort(ada, order, 's1', ada.company);
  const opened = await spaces.getAtelionData(ada, 's1', ada.company, ada.username, false, false);
  expect(opened?.projects.map(({ id }) => id)).toEqual(['c', 'a', 'b']);
  expect(await spaces.getAtelionData(bert, 's1', ada.company, ada.username, false, false)).toBeNull();
  await expect(projects.create(bert, { ...drawing, id: 'd', title: 'd', spaceId: 's1' })).rejects.toThrow('no access to this workspace');
});

test('the pin of a page counts as deleted while the page is in the trash, and goes with it for good', async () => {
  await projects.create(ada, { ...drawing, id: 'shop', title: 'Shop', spaceId: 's1', data: '<tree/>' });
  for (const eid of ['home', 'menu']) {
    await projects.savePage(ada, { projectid: 'shop', eid, name: eid, data: '<page/>' });
    await projects.create(ada, {
      projectType: 'pinpage',
      drawingType: 'wireframe',
      category: 'shop',
      id: `${eid}_1`,
      title: eid,
      spaceId: 's1',
    });
  }
  const pins = async (inTrash: boolean) => {
    const opened = await spaces.getAtelionData(ada, 's1', ada.company, ada.username, false, false);
    return opened?.projects.flatMap(({ id, projectType, isdeleted }) => (projectType === 'pinpage' && isdeleted === inTrash ? id : []));
  };
  const page = { eid: 'menu', name: 'menu', projectid: 'shop' };
  const found = async () => (await spaces.searchAtelionProjects(ada, 'menu', false, false)).map(({ id }) => id);
  expect(await found()).toEqual(['menu_1']);
  await projects.deletePage(ada, page);
  expect([await pins(true), await found()]).toEqual([['menu_1'], []]);
  await projects.restorePage(ada, page);
  expect([await pins(true), await found()]).toEqual([[], ['menu_1']]);
  await projects.deletePage(ada, page);
  await projects.deletePageForever(ada, page);
  expect([await pins(true), await pins(false)]).toEqual([[], ['home_1']]);
});

test('a page is found by its present name, hidden ones not by Reviewers', async () => {
  const page = (eid: string, name: string, more = '') => `<page eid="${eid}" pageName="${name}" ${more}></page>`;
  await projects.create(ada, { ...drawing, id: 'paged', title: 'Shop', data: '<tree/>' });
  for (const eid of ['cart', 'draft', 'lost']) await projects.savePage(ada, { projectid: 'paged', eid, name: 'Page', data: '<page/>' });
  await projects.saveNew(ada, { id: 'paged', data: page('cart', 'Überblick') + page('draft', 'Überblick 2', 'navHide="true"') });
  const found = async (user: UserRecord) =>
    (await spaces.searchPages(user, 'über')).map(({ eid, name, project }) => [eid, name, project.title]).sort();
  expect(await found(ada)).toEqual([
    ['cart', 'Überblick', 'Shop'],
    ['draft', 'Überblick 2', 'Shop'],
  ]);
  expect(await found(bert)).toEqual([]);
  await projects.addCollaborator(ada, 'paged', bert.username, 'Reviewer');
  expect(await found(bert)).toEqual([['cart', 'Überblick', 'Shop']]);
});

test('each member has an order of workspaces, the built-in ones among them', async () => {
  const dora = await service.signUp('dora@example.com');
  for (const id of ['d1', 'd2']) await spaces.create(dora.company, { id, title: id }, dora);
  const order = async () =>
    (await accounts.getDashboardListing(dora)).spaces.sort((one, other) => one.sort - other.sort).map(({ id }) => id);
  expect(await order()).toEqual(['d2', 'd1', 'default', 'trash']);
  const sorted = ['d1', 'default', 'd2', 'trash'];
  await spaces.updateAtelionSort(
    dora,
    sorted.map((id, sort) => ({ id, sort })),
  );
  expect(await order()).toEqual(sorted);
  await spaces.create(ada.company, { id: 'a1', title: 'Shared' }, ada);
  const sharing = service.manager<QZ_AtelionShareManager>('QZ_AtelionShareManager');
  await sharing.addCollaborator(ada, 'a1', dora.username, 'Editor');
  expect(await order()).toEqual(['a1', ...sorted]);
});

test('a project moves into another workspace, where only its members find it', async () => {
  await spaces.create(ada.company, { id: 's2', title: 'Archive' }, ada);
  await projects.create(ada, { ...drawing, id: 'm1', title: 'Größen' });
  const move = (user: UserRecord, to: string | null) =>
    spaces.updateProjectSpaceID(user, 'm1', to, 'default', ada.company, ada.company, 'uidrawing', ada.company);
  await expect(move(bert, null)).rejects.toThrow('no access to this project');
  await expect(move(ada, 'elsewhere')).rejects.toThrow('no access to this workspace');
  expect(await move(ada, 's2')).toBe('success');
  expect((await spaces.getAtelionData(ada, 's2', ada.company, ada.username, false, false))?.projects).toMatchObject([
    { id: 'm1', spaceId: 's2' },
  ]);
  expect(await spaces.searchAtelionProjects(ada, 'GRÖ', false, false)).toMatchObject([{ id: 'm1' }]);
  expect(await spaces.searchAtelionProjects(bert, 'GRÖ', false, false)).toEqual([]);
});

test('a search finds all projects of a team, also hundreds', async () => {
  for (let index = 0; index < 250; index++) await projects.create(ada, { ...drawing, id: `plan${index}`, title: `Plan ${index}` });
  expect(await spaces.searchAtelionProjects(ada, 'plan', false, false)).toHaveLength(250);
});

test('the dashboard lists what the user sees', async () => {
  const cleo = await service.signUp('cleo@example.com');
  expect(await accounts.getDashboardListing(cleo)).toMatchObject({
    showDefault: true,
    totalProjectCount: 0,
    spaces: [{ id: 'default' }, { id: 'trash' }],
    recentProjects: [],
  });
  await projects.create(cleo, { ...drawing, id: 'c1', title: 'Äpfel' });
  await projects.create(cleo, { ...drawing, drawingType: 'mindcove', id: 'c2', title: '100%' });
  expect(await accounts.getDashboardListing(cleo)).toMatchObject({ wireframeCount: 1, mindcoveCount: 1 });
  expect(await projects.listDefaultProjects(cleo, 0, 10, 'äpf')).toMatchObject([{ id: 'c1' }]);
  expect(await projects.listDefaultProjects(cleo, 1, 10, '')).toMatchObject([{ id: 'c1' }]);
});

test('the key of a window opens once, and only for the user who has registered it', async () => {
  const authentication = service.manager<QZ_Authentication>('QZ_Authentication');
  await authentication.addSecureKeyHash(ada, 'key', 'private');
  await expect(authentication.checkSecureKeyHash(bert, 'key')).rejects.toThrow('open the project again');
  expect(await authentication.checkSecureKeyHash(ada, 'key')).toBe('');
  await expect(authentication.checkSecureKeyHash(ada, 'key')).rejects.toThrow('open the project again');
});

test('a key that takes the place of another begins its window with the same, also once that is spent', async () => {
  const authentication = service.manager<QZ_Authentication>('QZ_Authentication');
  await authentication.addSecureKeyHashAIStart(ada, 'first', 'private', { words: 'Apps', dialog: 'connectors' });
  await authentication.addSecureKeyHash(ada, 'second', 'private', 'first');
  await authentication.addSecureKeyHash(bert, 'stolen', 'private', 'first');
  const starts = [];
  for (const [user, key] of [
    [ada, 'first'],
    [ada, 'second'],
    [bert, 'stolen'],
  ] as const) {
    starts.push(await authentication.checkSecureKeyHash(user, key));
  }
  expect(starts).toEqual(['opendialog::connectors\nApps', 'opendialog::connectors\nApps', '']);
});

test('the keys of windows that were never used are gone after a while', async () => {
  const authentication = service.manager<QZ_Authentication>('QZ_Authentication');
  const add = (key: string) => authentication.addSecureKeyHash(ada, key, 'private');
  const later = vi.spyOn(Date, 'now');
  try {
    const now = Date.now();
    later.mockReturnValue(now - 31 * 86_400_000);
    await add('old');
    later.mockReturnValue(now);
    await add('new');
    service.inside.tidy();
  } finally {
    later.mockRestore();
  }
  expect(await authentication.checkSecureKeyHash(ada, 'new')).toBe('');
  await expect(authentication.checkSecureKeyHash(ada, 'old')).rejects.toThrow('open the project again');
});
