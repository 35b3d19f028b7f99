/*
 * Starts one service and uses it as two users, over HTTP and through its managers, to check
 * covers, picture searches, labels, imports and the template gallery. The tests share its database
 * and the workspace `team`, so what one leaves behind is there for the next. Their order matters:
 * the label test counts the projects that grace can reach, and the imports further down put more
 * of them into `team`. Several tests look into the tables or the folder of files directly, to see
 * what was stored and not only what was answered.
 */
import { once } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { gunzipSync, gzipSync } from 'node:zlib';
import sharp from 'sharp';
import { afterAll, afterEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { plainCover } from '#contract/covers.ts';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import type { QZ_DashboardTemplateManager } from '#contract/managers/QZ_DashboardTemplateManager.ts';
import type { QZ_LabelManager } from '#contract/managers/QZ_LabelManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { folderMark } from '#contract/picture-addresses.ts';
import type { ImportedProject } from '#contract/project-import.ts';
import { mostListed } from '#contract/records/LabelRecord.ts';
import { proofOf } from '#contract/remote-call.ts';
import { startTestService } from '../../startTestService.ts';
import { longestPlain } from '../../store/Pages.ts';
import { Store } from '../packs/Store.ts';

const service = await startTestService();
afterAll(() => service.close());
// Without this, the addresses and keys that the search tests set would still hold in later tests.
afterEach(() => vi.unstubAllEnvs());
const [ada, grace] = [await service.signUp('ada@example.com'), await service.signUp('grace@example.com')];
const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager', ada);
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
await spaces.create(ada.company, { id: 'team', title: 'Team' }, ada);
// Through this role grace reaches the projects that ada puts into `team`; the label test counts on
// it.
await service.manager<QZ_AtelionShareManager>('QZ_AtelionShareManager').addCollaborator(ada, 'team', grace.username, 'Editor');

/**
 * The width and height come back as `800,600` in the stored cover, and half of these bytes serve
 * as a broken picture.
 */
const picture = new Uint8Array(
  await sharp({ create: { width: 800, height: 600, channels: 3, background: 'teal' } })
    .png()
    .toBuffer(),
);
/**
 * Each request made with this is ada's. Uploads name their caller themselves.
 */
const get = (path: string) => fetch(service.url + path, { headers: proofOf(ada) });
/**
 * Asks the service anew each time, so a comparison before and after an upload sees what is stored.
 */
const team = () => spaces.getAtelionData(ada, 'team', ada.company, ada.username, false, false);

describe('covers and icons', () => {
  const statusOf = async (path: string) => (await get(`files/app/lattico/company/c/space/team/${path}`)).status;
  const uploadCover = (imgid: string, content = picture) => service.upload(ada, 'spacecoverupload', { id: 'team', imgid }, content);

  test('every cover of the catalogue is drawn at the size that is stored for it', async () => {
    // The path is relative to the working directory, so the tests have to run from the folder that
    // holds `pages`.
    const { coverArt } = JSON.parse(readFileSync('pages/public/images/data/atelion.json', 'utf8'));
    // The id is given as the message, so that a failure names the cover that is missing.
    for (const { id } of coverArt) expect((await get(`files/app/lattico/coverarts/thumbs/${id}.jpg`)).status, id).toBe(200);
    const full = await (await get('files/app/lattico/coverarts/images/qzcoverart1.jpg')).arrayBuffer();
    expect(await sharp(full).metadata()).toMatchObject({ format: 'jpeg', width: 2000, height: 898 });
  });

  test('an upload is measured, replaces the one before, and goes with its cover', async () => {
    await uploadCover('first');
    await uploadCover('second');
    // The upload sent no size: `800,600` was measured by the service. The id between the marks is
    // that of the second upload.
    expect((await team())?.coverArt).toBe('custom#--__--#second#--__--#800,600');
    // The first picture is gone as soon as the second has taken its place, and the small form of
    // the second is there without an upload of its own.
    expect([await statusOf('cover/first'), await statusOf('cover/second'), await statusOf('cover/thumb/second')]).toEqual([404, 200, 200]);
    // A window may still offer the picture that was replaced. Choosing it must fail, or the
    // workspace would point to a file that is gone.
    await expect(spaces.updateAtelionArt(ada, 'team', 'custom#--__--#first#--__--#800,600#--__--#-20', '')).rejects.toThrow('no longer');
    await spaces.deleteAtelionCover(ada, 'team', 'second', '');
    // Deleting the picture in use also sets the workspace back to the plain cover, so no address
    // is left that answers 404.
    expect([(await team())?.coverArt, await statusOf('cover/second')]).toEqual([plainCover, 404]);
  });

  test.each([
    ['only a user name', undefined, picture],
    ['an editor', grace, picture],
    ['a vector picture', ada, '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>'],
    ['half a picture', ada, picture.slice(0, 200)],
  ])('with %s neither changes', async (_what, caller, content) => {
    const before = await team();
    for (const path of ['spacecoverupload', 'spaceiconupload']) {
      // The fields name ada in every case, also where the caller is nobody or grace: a name in the
      // form must not stand in for a login.
      const [status] = await service.upload(caller, path, { id: 'team', imgid: 'x', username: ada.username }, content);
      expect(status).toBeGreaterThanOrEqual(400);
    }
    // A refusal alone would not do: an upload could fail after it had changed the workspace.
    expect(await team()).toEqual(before);
  });
});

test('the photo search needs its key, and gives it to no other host', async () => {
  // Collects what the service really asks of the search server, key included, for the comparison
  // at the end.
  const asked: string[] = [];
  const server = createServer((request, response) => {
    asked.push(request.url ?? '');
    response.end(JSON.stringify(request.url?.includes('download') ? { url: 'https://photos.example/a?x=1' } : { total: 0, results: [] }));
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  // The port is chosen by the system, and `server.address()` knows it only once the server
  // listens.
  await once(server, 'listening');
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const search = async () => (await get('powerups/unsplash/searchSpacePhotos?query=sea&page=2&per_page=24&order_by=relevant')).text();
  const download = (downloadUrl: string) => get(`powerups/unsplash/download?${new URLSearchParams({ downloadUrl })}`);
  vi.stubEnv('QZ_PHOTO_SEARCH', address);
  // Here the address is set but the key is not. The list at the end has no entry for this search,
  // so it was refused before anything was sent.
  expect(await search()).toContain('no key');
  vi.stubEnv('QZ_PHOTO_SEARCH_KEY', 'secret');
  expect(await search()).toBe('{"total":0,"results":[]}');
  expect(await (await download(`${address}/photos/a/download?ixid=7`)).json()).toEqual({ url: 'https://photos.example/a?x=1' });
  for (const foreign of [`${address}@evil.example/photos/a/download`, `${address}/me`, `${address}//evil.example/photos/a/download`])
    expect((await download(foreign)).ok).toBe(false);
  // Two entries for six calls: neither the search without a key nor one of the three foreign
  // addresses led to a request.
  expect(asked).toEqual([
    '/search/photos?query=sea&page=2&per_page=24&order_by=relevant&client_id=secret',
    '/photos/a/download?ixid=7&client_id=secret',
  ]);
});

test('pictures of the web are found by the search server, if there is one', async () => {
  const asked: string[] = [];
  const picture = { title: 'Sea', url: 'https://sea.example/page', img_src: 'https://sea.example/a.jpg', thumbnail_src: '/small' };
  const server = createServer((request, response) => {
    asked.push(request.url ?? '');
    // The second result differs only in its `javascript:` address, and must not reach the window:
    // the answer below has a total of 1.
    response.end(JSON.stringify({ results: [picture, { ...picture, img_src: 'javascript:alert(1)' }] }));
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const search = () => get('powerups/pictures/web?query=sea&page=2');
  vi.stubEnv('QZ_AI_SEARCH', '');
  // As long as no search server is set, the search answers 404, and `searches` tells the window
  // not to offer it.
  expect([(await search()).status, await (await get('powerups/pictures/searches')).json()]).toMatchObject([404, { web: false }]);
  vi.stubEnv('QZ_AI_SEARCH', `http://127.0.0.1:${(server.address() as AddressInfo).port}`);
  const { img_src: address } = picture;
  // The address of the picture serves as id, thumbnail and download; the relative `/small` is not
  // passed on. The photographer is the host of the page on which it was found.
  expect(await (await search()).json()).toEqual({
    total: 1,
    results: [{ id: address, description: 'Sea', photographer: 'sea.example', thumbnailURL: address, downloadUrl: address }],
  });
  expect(asked).toEqual(['/search?q=sea&categories=images&format=json&pageno=2']);
});

test("labels count and list the user's projects of all places, and are nobody else's", async () => {
  const [hers, his] = [grace, ada].map((user) => service.manager<QZ_LabelManager>('QZ_LabelManager', user)) as [
    QZ_LabelManager,
    QZ_LabelManager,
  ];
  const make = (user: typeof ada, id: string, spaceId?: string) =>
    projects.create(user, { id, title: id, projectType: 'uidrawing', drawingType: 'wireframe', spaceId });
  await Promise.all([make(grace, 'own'), make(grace, 'binned'), make(ada, 'shared', 'team'), make(ada, 'private')]);
  // This project becomes read-only and then goes to the trash. Below it counts as one of each, but
  // not among the total of 2, which is `own` and `shared`.
  await projects.updateReadonlyProject(grace, { id: 'binned' });
  await projects.moveToTrashCan(grace, grace.company, 'binned');
  // `private` is ada's and out of reach for grace, so the label comes back as `,shared,binned`.
  // Its count is 1, since what is in the trash is not counted.
  const label = { id: 'l', name: 'Q1', color: '', projects: 'shared,binned,private', createDate: new Date() };
  await hers.add(label);
  // Both labels would otherwise have the same date. Five seconds more put `l` first, and a change
  // that names only the date leaves name and projects as they were.
  await hers.updateLabels([{ id: 'l', createDate: new Date(Date.now() + 5000) }]);
  await hers.add({ ...label, id: 'later', projects: '' });
  // Ada deletes a label with the same id. That of grace must stay, as the list below shows.
  await his.deleteLabel(label);

  expect(await hers.list(grace)).toMatchObject({
    totalProjectsCount: 2,
    ownedProjectsCount: 1,
    sharedProjectsCount: 1,
    trashProjectsCount: 1,
    readonlyProjectsCount: 1,
    labels: [
      { projects: ',shared,binned', count: 1 },
      { id: 'later', count: 0 },
    ],
  });
  expect((await hers.listProjects(grace, 'l')).map(({ id }) => id)).toEqual(['shared']);
  expect(await projects.listDefaultProjects(grace, 0, 10, '', 'shared')).toEqual([]);
  expect((await his.list(ada)).labels).toEqual([]);
});

test('a window that was left open since yesterday takes away nothing that its user has put under a label elsewhere', async () => {
  const labels = service.manager<QZ_LabelManager>('QZ_LabelManager', ada);
  const [yesterday, createDate] = [{ name: 'Q1', projects: ',one,two' }, new Date()];
  const label = { id: 'quarter', color: '', createDate };
  await labels.add({ ...label, ...yesterday });
  // Another window renames the label and adds `three`.
  await labels.update({ ...label, name: 'Q2', projects: ',one,two,three', former: yesterday });
  // The old window still starts from `one,two`: it takes away `one` and adds `four`, and its name
  // is the former one, so it has not renamed anything.
  await labels.update({ ...label, name: 'Q1', projects: ',two,four', former: yesterday });
  const sql = 'SELECT name, projects FROM labels WHERE id = ?';
  // Only the differences to `former` are applied to what is stored: `one,two,three` without `one`
  // and with `four`. The name stays `Q2`.
  expect(service.inside.database.get(sql, 'quarter')).toEqual({ name: 'Q2', projects: ',two,three,four' });
  await labels.deleteLabel(label);
});

test('whoever has more projects under a label than one answer lists gets the rest by the next question', async () => {
  const linus = await service.signUp('linus@example.com');
  const { database } = service.inside;
  // Counts from 1 to three more than one answer lists, so that a second question has something
  // left to bring.
  const many = `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${mostListed + 3})`;
  // SQLite divides whole numbers without a rest, so `i / 100` gives up to a hundred projects the
  // same `updateDate`: 100 to 199 all have 1. Paging by date alone could repeat or skip some of
  // them.
  database.run(
    `INSERT INTO projects (id, company, creator, title, projectType, drawingType, category, powerupId, options, createDate, updateDate)
     ${many} SELECT 'many' || i, ?, ?, '', 'uidrawing', 'wireframe', '', '', '', 0, i / 100 FROM n`,
    linus.company,
    linus.username,
  );
  database.run(`INSERT INTO projectMembers (projectid, userid, type) ${many} SELECT 'many' || i, ?, 'Owner' FROM n`, linus.username);
  const labels = service.manager<QZ_LabelManager>('QZ_LabelManager', linus);
  // The last argument is the number of projects to pass over.
  const parts = [await labels.listProjects(linus, 'all'), await labels.listProjects(linus, 'all', mostListed)];
  expect(parts.map(({ length }) => length)).toEqual([mostListed, 3]);
  // A project listed twice would make the set smaller than the total, and so would one left out.
  expect(new Set(parts.flat().map(({ id }) => id)).size).toBe((await labels.list(linus)).totalProjectsCount);
});

describe('an import', () => {
  const content: ImportedProject = {
    data: '<qzproject/>',
    category: '',
    packOrder: '',
    trash: [],
    revisions: [],
    images: [],
    pages: [{ eid: 'p', name: 'P', data: '<component/>' }],
    files: [{ name: 'images/a', size: picture.length }],
  };
  // The body is the JSON with the bytes of the files right behind it. `length` tells where the one
  // ends and the other begins, and is counted in bytes, as `Blob.size` is, not in characters.
  const send = (pid: string, change: Partial<ImportedProject>, bytes = picture) => {
    const json = new Blob([JSON.stringify({ ...content, ...change })]);
    const fields = { pid, dtype: 'wireframe', title: 'Plan', spaceId: 'team', length: String(json.size) };
    return service.upload(ada, 'projectimport', fields, new Blob([json, bytes]));
  };
  // Rows alone would not show a file that a failed import had left on the disk, so the files are
  // counted as well.
  const stored = () => [
    ['projects', 'pages', 'files'].map((table) => service.inside.database.all(`SELECT * FROM ${table}`)),
    readdirSync(join(service.data, 'files'), { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile()).length,
  ];

  test('that fails leaves nothing behind, and takes nothing away', async () => {
    // This one has to succeed first: it is the project that the failing imports could damage.
    expect(await send('whole', {})).toEqual([200, 'success']);
    const before = stored();
    // One has a byte less than its file announces, one takes an id that is in use, and one names a
    // file that would land in the folder of `whole`.
    const answers = [
      await send('cut', {}, picture.slice(1)),
      await send('whole', {}),
      await send('astray', { files: [{ name: 'images/../../whole/images/a', size: picture.length }] }),
    ];
    expect(answers.filter(([status]) => status === 200)).toEqual([]);
    expect(stored()).toEqual(before);
  });

  test('keeps nobody waiting with a text that was written for that', async () => {
    const bring = (words: string, count: number) => send('long', { pages: [{ eid: 'p', name: 'P', data: words.repeat(count) }] });
    // Refused, so the id `long` is still free for the next import.
    expect(await bring(folderMark, 200_000)).toEqual([422, 'This project names too many pictures.']);
    // Not by the clock: other programs may be at work.
    const start = process.cpuUsage();
    // These are 56 million characters, each seventh of which begins something like an address. A
    // search that looked far ahead from each beginning would take very long.
    expect(await bring('http://', 8_000_000)).toEqual([200, 'success']);
    // `cpuUsage` counts microseconds, so the limit is three seconds of computing.
    expect(process.cpuUsage(start).user / 1000).toBeLessThan(3000);
  });

  test('takes long texts packed, and keeps them so', async () => {
    // `JSON.stringify` leaves out a field that is undefined, so only `compressedData` is sent.
    const pack = (text: string) => ({ data: undefined, compressedData: gzipSync(text, { level: 1 }).toString('base64') });
    // The run of `x` alone has the length `longestPlain`, so with the rest the text is beyond it.
    // The two characters of several bytes would show a text that was cut or decoded wrongly.
    const text = (folder: string) => `${folder}設計${'x'.repeat(longestPlain)}`;
    const revision = { id: 'r', pageid: 'p', note: '', auto: false, createDate: 1, ...pack('Earlier') };
    const change = { pages: [{ eid: 'p', name: 'P', ...pack(text(folderMark)) }], revisions: [revision] } as never;
    expect(await send('packed', change)).toEqual([200, 'success']);
    // The page may come packed or plain; either way this gives its text.
    const read = async (revision: string | null) => {
      const page = await projects.getPageData(ada, 'packed', '', 'p', false, revision, true);
      return page?.compressedData ? String(gunzipSync(Buffer.from(page.compressedData, 'base64'))) : page?.data;
    };
    const { company = '' } = service.inside.projects.find(ada as never, 'packed') ?? {};
    // The mark has become the address of the project's folder, although the text came packed.
    // Compared by `===`, a failure prints `false` and not the whole text.
    expect((await read(null)) === text(`${service.inside.url}files/app/lattico/company/${company}/projects/packed`)).toBe(true);
    expect(await read('r')).toBe('Earlier');
    const sql = "SELECT length(data) AS plain FROM pages WHERE projectid = 'packed'";
    // Nothing lies in the plain column, so the long page is kept in its packed form.
    expect(service.inside.database.get(sql)).toEqual({ plain: 0 });
  });

  test('brings the recorded comments of the file to where they are heard', async () => {
    // In `latin1` each character is one byte: this is the beginning of a WAV file, 16 bytes long,
    // under a name that ends in `.webm`.
    const sound = Buffer.from('RIFF\0\0\0\0WAVEfmt ', 'latin1');
    await send('said', { files: [{ name: 'images/spoken-audio.webm', size: sound.length }] }, sound);
    // The id and type of the comment lead to `spoken-audio.webm`, the name under which the import
    // brought it.
    const query = new URLSearchParams({ projectid: 'said', commentid: 'spoken', type: 'audio' });
    expect(await (await get(`media-url?${query}`)).json()).toMatchObject({ status: 'success' });
  });
});

test('the gallery has the templates of both editors, and a session pages on whatever is added', async () => {
  const gallery = service.manager<QZ_DashboardTemplateManager>('QZ_DashboardTemplateManager', ada);
  // The prefix `zz` is what the search below asks for, so other templates of the gallery do not
  // get into the lists.
  const add = (name: string, modeType: string) => {
    const entry = { name: `zz ${name}`, description: '', type: 'other', itemType: 'template', modeType, packId: null } as const;
    service.inside.use(Store).add({ username: ada.username } as never, entry);
    service.inside.database.run('UPDATE storeItems SET approved = 1');
  };
  const list = async (start: number) =>
    (await gallery.listTemplates(ada, 's', { tag: 'all', category: 'all', searchText: 'zz' }, start, 2)).map(({ name }) => name.slice(3));
  for (const name of ['a', 'b']) add(name, '');
  add('retro', 'ideamode');
  // With two to a page, `retro` of the one editor comes between `a` and `b` of the other.
  expect(await list(0)).toEqual(['a', 'retro']);
  add('c', '');
  // `c` is there by now, but the session goes on with the list it began with.
  expect(await list(2)).toEqual(['b']);
  await gallery.clearSession('s');
  // Once the session is cleared the list is made anew: `a`, `retro`, `b`, `c`, of which the first
  // two are passed over.
  expect(await list(2)).toEqual(['b', 'c']);
});
