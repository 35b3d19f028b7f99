/*
 * Tests packs, the store and pasting against one running service that all tests share. The setup
 * signs up four users and fills Ada's project `first` with a picture, two fonts and one saved
 * component. Tests clone that project into packs under names of their own and then check what
 * teammates, strangers and staff can see, change or take along. They call the managers as a client
 * would, and reach into the database or files where a state has to be set up or inspected
 * directly.
 */
import sharp from 'sharp';
import { afterAll, expect, test, vi } from 'vitest';
import type { QZ_ImageManager } from '#contract/managers/QZ_ImageManager.ts';
import type { QZ_PackManager } from '#contract/managers/QZ_PackManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { QZ_WireframeStoreManager } from '#contract/managers/QZ_WireframeStoreManager.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { proofOf } from '#contract/remote-call.ts';
import { storeCategories } from '#contract/store.ts';
import { startTestService } from '../../startTestService.ts';

// Set before the service starts, so that the fourth user counts as staff from the beginning.
vi.stubEnv('QZ_STORE_ADMINISTRATORS', 'staff@example.com');
const service = await startTestService();
afterAll(() => service.close());
/**
 * `mate` joins Ada's team below, while `stranger` stays outside it and has a company of their own.
 */
const [ada, mate, stranger, staff] = (await Promise.all(
  ['ada', 'mate', 'stranger', 'staff'].map((name) => service.signUp(`${name}@example.com`)),
)) as [UserRecord, UserRecord, UserRecord, UserRecord];

const packs = (user: UserRecord) => service.manager<QZ_PackManager>('QZ_PackManager', user);
const store = (user: UserRecord) => service.manager<QZ_WireframeStoreManager>('QZ_WireframeStoreManager', user);
/**
 * Gives only the status, as the tests ask whether a user may fetch a file, not what is in it.
 */
const read = async (user: UserRecord, url = '') => (await fetch(url, { headers: proofOf(user) })).status;
const imagesOf = async (user: UserRecord, project: string) =>
  (await service.manager<QZ_ImageManager>('QZ_ImageManager', user).list(user.company, project))?.map(({ id }) => id);
/**
 * With `approved` false this asks for the entries that still wait for approval.
 */
const offered = async (user: UserRecord, approved: boolean, text: string) =>
  store(user).getTemplatesByOrder('all', 'new', '', approved, 0, 30, true, text, 'uipack');

const picture = await sharp({ create: { width: 8, height: 8, channels: 3, background: 'red' } })
  .png()
  .toBuffer();
/**
 * The second name holds an escaped apostrophe, so it matches `Ada's Hand.ttf` only after the
 * markup is decoded.
 */
const fonts = `<qzfontcollection><qzfont fontFamily="Brand.woff2" iscustomfont="true" customfontid="face"></qzfont>
  <qzfont fontFamily="Ada&#039;s Hand.ttf" iscustomfont="true" customfontid="hand"></qzfont></qzfontcollection>`;
/**
 * Names the picture by its id but the font by its file name, the two kinds of reference that have
 * to be followed.
 */
const data = `<library version="1.0"><component type="QZ_ImageComp"><settings><property name="imageID" type="String">logo</property><property name="fontType" type="String">Brand.woff2</property></settings></component></library>`;
for (const [user, id] of [
  [ada, 'first'],
  [ada, 'second'],
  [ada, 'third'],
  [stranger, 'foreign'],
] as const) {
  // Only `first` has fonts, so a font that turns up in another project must have been brought
  // there.
  const project = { id, title: id, projectType: 'uidrawing', drawingType: 'wireframe', data: id === 'first' ? fonts : '' } as const;
  await service.manager<QZ_ProjectManager>('QZ_ProjectManager').create(user, project);
}
await service.upload(ada, 'upload', { project: 'first', uid: 'logo', filename: 'logo.png' }, picture);
// The fonts are saved straight to the files and hold the bytes of the picture, which is enough, as
// no test reads them as a font.
for (const face of ['face', 'hand']) {
  await service.inside.files.save(`app/lattico/company/${ada.company}/projects/first/fonts/${face}/font`, 'font/woff2', picture);
}
// Being an Editor of `second` is separate from being in Ada's team, which the next line adds.
service.inside.database.run("INSERT INTO projectMembers (projectid, userid, type) VALUES ('second', ?, 'Editor')", mate.username);
service.addToTeam(ada, mate);
// Each clone of `first` starts with this component, whose id stays `header` in the pack.
await packs(ada).saveComponent(ada, 'first', { id: 'header', name: 'Header', data });

/**
 * A separate name for each test gives it a pack of its own, so that changes in one do not disturb
 * another.
 */
async function clone(name: string): Promise<string> {
  const id = `${name}___DBPACK`;
  await packs(ada).cloneUIPack(ada, { id: 'first' }, { id, name, clientid: ada.company });
  return id;
}

test('a teammate finds cloned symbols in another project, which gets their pictures and fonts; a stranger finds nothing', async () => {
  const id = await clone('Team');
  // The exact list holds because no earlier test has cloned a pack. The project's own symbols come
  // first.
  expect((await packs(mate).listPacks(mate, { id: 'second' })).map(({ name }) => name)).toEqual(['Saved components', 'Team']);
  const placed = await packs(mate).loadPackComponent('header', id, { id: 'second' });
  // `second` had no picture before, so `logo` can only have come with the loaded component.
  expect([placed?.data, await imagesOf(ada, 'second')]).toEqual([data, ['logo']]);
  expect(placed?.customFonts).toMatchObject([{ id: 'face', filename: 'Brand.woff2', projectid: 'second' }]);
  expect(await read(mate, placed?.customFonts?.[0]?.url)).toBe(200);

  const [listed] = await packs(mate).listComponents(mate, id);
  // The listing's data points to the copy in the pack's folder. The pattern cuts out that address,
  // up to the next tag, to fetch it directly.
  const preview = `${service.url}files/app/${/lattico\/store[^<]+/.exec(listed?.data ?? '')}`;
  expect([await read(mate, preview), (await read(stranger, preview)) === 200]).toEqual([200, false]);
  await expect(packs(stranger).listComponents(stranger, id)).rejects.toThrow('no access');
  await expect(packs(stranger).sortComponents([], id)).rejects.toThrow('may not change');
  // Belonging to the team is enough to use a pack, but not to delete it.
  await expect(packs(mate).deletePack(mate, id, ada.company)).rejects.toThrow('Only pack creator');
});

test('a picture leaves its pack with the last component that shows it', async () => {
  const id = await clone('Tidy');
  await packs(ada).saveComponent(ada, id, { id: 'footer', name: 'Footer', data });
  const isKept = () => service.inside.files.find(`app/lattico/store/packs/${id}/images/logo`) !== undefined;
  // `footer` still shows the picture after `header` is deleted, so the file stays; once `footer`
  // goes too, nothing needs it. The order of the entries matters here.
  for (const [n, stays] of Object.entries({ header: true, footer: false })) {
    await packs(ada).deleteComponent(ada, { n }, id, ada.company);
    expect(isKept(), n).toBe(stays);
  }
});

test('a paste brings pictures only from projects that the user may read', async () => {
  // The stranger knows the picture's id, but may not read the project that has it. The paste
  // itself succeeds and merely brings no picture.
  expect((await store(stranger).loadCopiedComponents(stranger, data, { id: 'foreign' })).images).toBeUndefined();
  await store(ada).loadCopiedComponents(ada, data, { id: 'third' });
  expect([await imagesOf(stranger, 'foreign'), await imagesOf(ada, 'third')]).toEqual([[], ['logo']]);
});

test('neither a paste nor a pack brings a picture into a project whose owner lets the Editor upload none', async () => {
  const restricted = `INSERT INTO projectMembers (projectid, userid, type, sharePerm) VALUES ('closed', ?, 'Editor', '{"canUploadImage":false}')`;
  const project = { id: 'closed', title: 'Closed', projectType: 'uidrawing', drawingType: 'wireframe' } as const;
  await service.manager<QZ_ProjectManager>('QZ_ProjectManager').create(ada, project);
  // The membership can only be added once the project exists. Its `sharePerm` takes the right to
  // upload images from an Editor.
  service.inside.database.run(restricted, mate.username);
  const paste = (user: UserRecord) => store(user).loadCopiedComponents(user, data, { id: 'closed' });
  await expect(paste(mate)).rejects.toThrow('You may not upload images in this project.');
  const pack = await clone('Closed');
  const load = () => packs(mate).loadPackComponent('header', pack, { id: 'closed' });
  // Unlike the paste, loading from a pack is not refused: the font comes along, the picture is
  // held back, and `lacksPictures` reports it.
  expect(await load()).toMatchObject({ data, images: [], customFonts: [{ id: 'face' }], lacksPictures: true });
  expect(await imagesOf(ada, 'closed')).toEqual([]);
  // Once the owner has brought the picture in, the project has it, so the same two calls by the
  // Editor lack nothing any more.
  await paste(ada);
  expect(await load()).not.toHaveProperty('lacksPictures');
  expect((await paste(mate)).images).toMatchObject([{ id: 'logo' }]);
});

test('a paste brings the font that only one text within a power-up has', async () => {
  // The font's name stands only inside the encoded document, so looking at the markup's properties
  // alone would miss it.
  const document = encodeDocument({ nodes: [{ type: 'text', style: { font: "Ada's Hand.ttf" } }] });
  const copy = `<latticocopy><component><settings><property name="data">${document}</property></settings></component></latticocopy>`;
  const { customFonts } = await store(ada).loadCopiedComponents(ada, copy, { id: 'third' });
  expect(customFonts).toMatchObject([{ id: 'hand', filename: "Ada's Hand.ttf", projectid: 'third' }]);
});

/**
 * Neither the host nor the company matches the test service, so the picture has to be recognised
 * by the project and id in the path.
 */
const address = 'https://old.example/app/lattico/company/x/projects/first/images/logo';
const designWith = (src: string) => encodeDocument({ pages: [{ els: [{ type: 'image', src, prompt: 'A logo' }] }] });
/**
 * A plan is plain JSON within markup, so its quotes are escaped, unlike the encoded documents
 * above.
 */
const planWith = (icon: string) => JSON.stringify({ shapes: [{ type: 'marker', icon, iconType: 'image' }] }).replaceAll('"', '&quot;');

// Each row gives the wording for the title, the field in which the picture's new address is
// expected, and the document.
test.each([
  ['design names by its id', 'src', designWith('logo')],
  ['design names by its address', 'src', designWith(address)],
  ['video names below the address of the service', 'src', designWith(new URL(address).pathname)],
  ['storyboard shows as a character', 'image', encodeDocument({ characters: [{ name: 'Ada', image: address }] })],
  ['storyboard has in a field of its own', 'field_1', encodeDocument({ frames: [{ metadata: { field_1: address } }] })],
  ['plan names by its id', 'icon', planWith('logo')],
  ['plan names by its address', 'icon', planWith(address)],
])('a paste and a pack bring the picture that a %s', async (_, field, document) => {
  const copy = `<latticocopy><component><settings><property name="data">${document}</property></settings></component></latticocopy>`;
  expect((await store(ada).loadCopiedComponents(ada, copy, { id: 'third' })).images).toMatchObject([{ id: 'logo' }]);
  // In the pack it shows before any project has it.
  const id = await clone(`${field}${document.length}`);
  // The copy is saved into the pack directly, so its picture has to be found in the document
  // rather than taken over by the clone.
  await packs(ada).saveComponent(ada, id, { id: 'poster', name: 'Poster', data: copy });
  const listed = (await packs(ada).listComponents(ada, id)).find(({ n }) => n === 'poster');
  // Undoes both ways of writing a document, percent encoding and escaped quotes, so that one check
  // fits designs, storyboards and plans.
  const shown = decodeURIComponent(listed?.data ?? '').replaceAll('&quot;', '"');
  expect(shown).toContain(`"${field}":"lattico/store/packs/${id}/images/logo"`);
});

test('a paste asks the database as often, however many files it names', async () => {
  const questions = vi.spyOn(service.inside.database, 'all');
  const countFor = async (names: number) => {
    const named = (property: string, end: string) =>
      Array.from({ length: names }, (_, index) => `<property name="${property}">${index}${end}</property>`).join('');
    // The spy goes on counting between runs, so each run starts from zero.
    questions.mockClear();
    await store(ada).loadCopiedComponents(ada, `${named('imageID', '')}${named('fontType', '.woff2')}${data}`, null);
    return questions.mock.calls.length;
  };
  const usual = await countFor(1);
  // A thousand pictures and as many fonts must take exactly as many queries as one of each, and
  // fewer than ten. A query for each name would fail at once.
  expect([await countFor(1000), usual < 10]).toEqual([usual, true]);
  // Later tests use the same database object, so the spy must not stay on it.
  questions.mockRestore();
});

test('others see a shared pack only once staff have approved it, and keep it when it is withdrawn', async () => {
  const packId = await clone('Shared');
  const entry = { name: 'Zebra', type: 'websites', modeType: 'wiremode' };
  const id = await store(ada).shareUIPack(ada, packId, entry);
  // Each upload claims the name of the staff, which must not help: what counts is who is signed
  // in.
  const send = async (user: UserRecord, imagecategory: string) =>
    (await service.upload(user, 'uipackimageupload', { id, imagecategory, username: staff.username }, picture))[1] === 'success';
  // A stranger may add no picture, and Ada may add a preview but not the featured one.
  expect([await send(stranger, 'preview'), await send(ada, 'featured'), await send(ada, 'preview')]).toEqual([false, false, true]);

  const [waiting] = await offered(staff, false, 'zebra');
  expect([await offered(stranger, true, 'zebra'), await offered(stranger, false, 'zebra')]).toEqual([[], []]);
  // The picture of a waiting entry answers as if it did not exist, even to somebody who has its
  // address.
  expect(await read(stranger, waiting?.imageURL)).toBe(404);
  await expect(packs(stranger).installPack(stranger, packId, stranger.company)).rejects.toThrow('not in the store');
  // Ada made the pack and offered it, yet may not approve it herself.
  const approval = { id, ...entry, approved: true, featured: false };
  await expect(store(ada).updateTemplate(ada, approval)).rejects.toThrow('Only the staff');

  await store(staff).updateTemplate(staff, approval);
  const [item] = await offered(stranger, true, 'zebra');
  expect(await read(stranger, item?.thumbnailURL)).toBe(200);
  // Installed while the pack is on offer, so that the lines below can show what is left after it
  // is withdrawn.
  await packs(stranger).installPack(stranger, packId, stranger.company);
  expect(await packs(stranger).listPacks(stranger, null)).toMatchObject([{ modeType: 'wiremode' }]);
  await expect(store(stranger).deleteTemplate(stranger, { id })).rejects.toThrow('Only the staff');
  // A teammate's attempt to withdraw gives false instead of an error, and only Ada's succeeds.
  expect([await store(mate).deleteTemplateStore(mate, packId), await store(ada).deleteTemplateStore(ada, packId)]).toEqual([false, true]);
  expect(await offered(stranger, true, 'zebra')).toEqual([]);
  // The withdrawn pack is no longer listed in the store, but the team that installed it still has
  // it and can read its components, without being able to change it.
  expect(await packs(stranger).listPacks(stranger, null)).toMatchObject([{ id: packId, tradeloft: true, modify: false }]);
  expect(await packs(stranger).listComponents(stranger, packId)).toHaveLength(1);
});

test('whoever offers a pack of their team to the store takes nothing of it along when they leave', async () => {
  const packId = await clone('Kept');
  const leaver = await service.signUp('leaver@example.com');
  service.addToTeam(ada, leaver);
  const id = await store(leaver).shareUIPack(leaver, packId, { name: 'Giraffe', type: 'websites', modeType: 'wiremode' });
  // Installs into the leaver's own company. The pack belongs to Ada's and is not approved, so this
  // fails even while the leaver is in the team.
  const install = () => packs(leaver).installPack(leaver, packId, leaver.company);
  await expect(install()).rejects.toThrow('not in the store');
  // Takes away the membership; the attempts that follow show that having offered the pack gives no
  // rights by itself.
  await service.changeRights('DELETE FROM spaceMembers WHERE userid = ?', leaver.username);
  await expect(install()).rejects.toThrow('not in the store');
  await expect(packs(leaver).listComponents(leaver, packId)).rejects.toThrow('no access');
  await expect(store(leaver).deleteTemplate(leaver, { id })).rejects.toThrow('Only the staff');
  expect((await service.upload(leaver, 'uipackimageupload', { id, imagecategory: 'preview' }, picture))[1]).toContain('Only the staff');
  // The entry stays with the team that owns the pack, although the one who offered it has gone.
  expect(await store(ada).getPackEntry(ada, packId)).toMatchObject({ name: 'Giraffe' });
});

test('a filter that is deleted leaves its components in the pack', async () => {
  const id = await clone('Filtered');
  await packs(ada).saveFilter(ada, { id: 'top', name: 'Top', sort: 1 }, id);
  await packs(ada).updateMultipleComponentFilter(ada, [{ n: 'header', filter: 'top' }], id);
  await packs(ada).deleteFilter(ada, 'top', id);
  // The component is still listed, with its filter emptied rather than naming one that no longer
  // exists.
  expect(await packs(ada).listComponents(ada, id)).toMatchObject([{ n: 'header', filter: '' }]);
});

test.each(Object.keys(storeCategories))('the store starts with templates of the category %s', async (category) => {
  const items = await store(stranger).getTemplatesByOrder(category, 'new', '', true, 0, 30, false, '', 'template');
  expect(items.length).toBeGreaterThan(1);
  for (const { id, thumbnailURL } of items) {
    // Each template must load into a project of an ordinary user, and its thumbnail must be
    // readable too, so a listing without content fails here.
    expect((await store(stranger).loadDBComponent(id, { id: 'foreign' }, false))?.data).toContain('<component');
    expect(await read(stranger, thumbnailURL)).toBe(200);
  }
});

test('whoever has very many projects keeps nobody waiting with a paste that names very many pictures, or by turning on many links', async () => {
  const rich = await service.signUp('rich@example.com');
  const { database } = service.inside;
  // Counts from 1 to 20,000 within SQL and is put before each insert below, which makes the many
  // rows in a single statement.
  const many = 'WITH RECURSIVE many(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM many WHERE n < 20000)';
  database.run(
    `${many} INSERT INTO projects (id, company, creator, title, projectType, drawingType, category, powerupId, options, createDate, updateDate)
     SELECT 'many' || n, ?, ?, 'Many', 'uidrawing', 'mindcove', '', '', '', 0, 0 FROM many`,
    rich.company,
    rich.username,
  );
  database.run(`${many} INSERT INTO projectMembers (projectid, userid, type) SELECT 'many' || n, ?, 'Owner' FROM many`, rich.username);
  const library = 'INSERT INTO images (projectid, id, name, createDate, width, height, type)';
  // Gives each project one picture, `own1` to `own20000`, so that the search has a large library
  // to go through.
  database.run(`${many} ${library} SELECT 'many' || n, 'own' || n, '', 0, 1, 1, '' FROM many`);
  // None of the names 0 to 9999 matches a picture of these projects, so the search cannot end
  // early by finding them.
  const names = Array.from({ length: 10_000 }, (_, index) => `<property name="imageID">${index}</property>`).join('');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', rich);
  // Measures the processor time of this process rather than the clock, so waiting for other
  // programs does not count.
  const start = process.cpuUsage();
  await store(rich).loadCopiedComponents(rich, names, { id: 'many1' });
  // Turns on links for `many1` to `many500` in one call, within the same measurement as the paste.
  const links = Array.from({ length: 500 }, (_, index) => ({ id: `many${index + 1}`, share: true }));
  await projects.updateMultipleProjectPublic(rich, links as never, null, '');
  // `cpuUsage` gives microseconds since `start`, so dividing by 1000 makes milliseconds: both
  // calls together may take 2.5 seconds.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(2500);
});
