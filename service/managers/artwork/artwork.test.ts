/*
 * Tests artwork, themes and fonts against one running test service, through its managers and
 * through plain requests to its addresses. The service is started once and shared by all tests
 * here, so whatever one test stores is there for the next. Only the outside font directory is
 * played by a server of its own, which the test sets up with stubbed environment variables and
 * takes down again.
 */
import { readFile } from 'node:fs/promises';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { type ArtworkKind, artworkPacks, assetPath, placeholderPicture } from '#contract/artwork.ts';
import type { QZ_FontManager } from '#contract/managers/QZ_FontManager.ts';
import type { QZ_ImageManager } from '#contract/managers/QZ_ImageManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { QZ_WireframeStoreManager } from '#contract/managers/QZ_WireframeStoreManager.ts';
import { proofOf } from '#contract/remote-call.ts';
import { directoryPath, facesPath, noFont, type WebFace, type WebFamily } from '#contract/web-fonts.ts';
import { packageFile } from '../../base/packages.ts';
import { startTestServer } from '../../startTestServer.ts';
import { startTestService } from '../../startTestService.ts';
import { OutsideDirectory } from '../fonts/OutsideDirectory.ts';

/**
 * Awaited at the top level, so the address and the managers are there before the tests below are
 * defined.
 */
const service = await startTestService();
afterAll(() => service.close());
const { listArtwork } = service.manager<QZ_ImageManager>('QZ_ImageManager');
/**
 * Paths are given without a leading slash, so that they are resolved below the address of the
 * service.
 */
const get = (path: string, headers = {}) => fetch(new URL(path, service.url), { headers });

/**
 * One entry for each pack of each kind, so that a failing pack is named in the title of its own
 * test.
 */
const packs = Object.entries(artworkPacks).flatMap(([kind, all]) => all.map(({ n, cover }) => [kind as ArtworkKind, n, cover] as const));

test.each(packs)('the %s of "%s" are listed and served', async (kind, pack, cover) => {
  const entries = await listArtwork(pack, kind);
  expect(entries.length).toBeGreaterThan(10);
  // The cover and the last entry stand for the whole pack. An empty list would already have failed
  // above; the '' only satisfies the types.
  for (const file of [cover, entries.at(-1)?.n ?? '']) {
    // The answer has to begin with the svg tag itself, have a viewBox and draw at least one path
    // or rect; an error page or an empty picture fails.
    expect(await (await get(`files/app/lattico${assetPath(kind, pack, file)}`)).text()).toMatch(/^<svg[^>]*viewBox[\s\S]*<(path|rect)/);
  }
});

test('the placeholder of a board is the picture that its name says', async () => {
  const response = await get(`files/app/${placeholderPicture}`);
  // A JPEG file begins with the bytes FF D8, whatever content type the response claims.
  expect([...new Uint8Array(await response.arrayBuffer()).slice(0, 2)]).toEqual([0xff, 0xd8]);
});

test('a search of all packs gives the best of each, and says whose they are', async () => {
  const found = await listArtwork('Arrow left', 'icons', true, 2);
  // The last argument is 2, and phosphor gives exactly two: the exact name first, then some other
  // icon with "left" in its name.
  expect(found.filter(({ setid }) => setid === 'phosphor').map(({ n }) => n)).toEqual(['arrow-left.svg', expect.stringContaining('left')]);
  expect(found[0]).toMatchObject({ setid: 'default', n: 'arrow-left.svg' });
  // Without the third argument the first one names a pack, as in the test above. A name that is no
  // pack of this kind gives an empty list and no error.
  expect(await listArtwork('general', 'icons')).toEqual([]);
});

test('texts find the shape that they name, and no other', async () => {
  // The last four terms must find nothing: two are only the name of the maker, one is empty and
  // one has nothing to do with the pack.
  const terms = ['S3', 'RDS database', 'Route 53', 'SQS', 'Load balancer', 'AWS', 'Amazon-', '', 'Grandmother'];
  const body = JSON.stringify({ setid: 'aws6', terms });
  const found = await fetch(new URL('call/api/shapevectorsearch', service.url), {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body,
  });
  const { matches } = (await found.json()) as { matches: { searchKey: string; l: string; n: string }[] };
  // Nine terms go in and five matches come out, in the order in which they were asked. Terms
  // without a match are left out, not answered with an empty entry.
  expect(matches.map(({ searchKey, l }) => [searchKey, l])).toEqual([
    ['S3', 'Amazon Simple Storage Service'],
    ['RDS database', 'Amazon RDS'],
    ['Route 53', 'Amazon Route 53'],
    ['SQS', 'Amazon Simple Queue Service'],
    ['Load balancer', 'Elastic Load Balancing'],
  ]);
});

// "%2F" is an encoded slash: fetch leaves it alone where it would resolve a plain "../", so the
// step upwards really reaches the service. "constructor" is a name that every plain object
// inherits, and must not pass for a pack.
test.each([
  'files/app/lattico/svg/default/..%2F..%2Fpackage.json',
  'files/app/lattico/svg/constructor/home.svg',
  'webfonts/files/lora/..%2Fpackage.json',
  'webfonts/files/lora/missing.woff2',
])('%s is no file', async (path) => expect((await get(path)).status).toBe(404));

test('a theme is stored as a component of its kind', async () => {
  const store = service.manager<QZ_WireframeStoreManager>('QZ_WireframeStoreManager');
  // The defaults turn an empty list into the id '', so the test then fails at an expectation and
  // not while destructuring.
  const [{ id = '' } = {}] = await store.listThemeComponents('QZ_Button2');
  expect((await store.loadDBComponent(id, null, false, false))?.data).toContain('<component type="QZ_Button2">');
  expect((await get(`files/app/lattico/dbcomponents/thumbnails/${id}.png`)).status).toBe(200);
  expect((await store.loadDBComponent('QZ_HorizontalSlider2-blue', null, false, false))?.data).toContain('name="btnColor"');
  // An id with markup in it that belongs to no theme has to give null.
  expect(await store.loadDBComponent('"><Button-ink', null, false, false)).toBeNull();
});

test('every family of the directory has a face that can be fetched, and a licence', async () => {
  const { items } = (await (await get(directoryPath)).json()) as { items: WebFamily[] };
  const licences = await readFile('LICENSES.md', 'utf8');
  expect(items.find(({ family }) => family === 'Lora')?.variants).toEqual(expect.arrayContaining(['regular', 'italic', '700italic']));
  // Goes through the whole directory, so a family that is added without its files or without a
  // line in LICENSES.md fails here.
  for (const { family } of items) {
    const { faces } = (await (await get(`${facesPath}?family=${family}`)).json()) as { faces: WebFace[] };
    // "wOF2" is the signature at the start of each WOFF2 file. The second argument of expect puts
    // the family into the message, as the loop has no test title of its own.
    expect((await (await get(faces[0]?.url ?? 'none')).text()).slice(0, 4), family).toBe('wOF2');
    expect(licences).toContain(family);
  }
});

test('an outside directory that refuses the first key is asked with the second', async () => {
  const items = [{ family: 'Far', variants: ['700italic'], files: { '700italic': 'https://fonts.example/far.ttf' } }];
  // Plays the directory: only a request with the second key gets the items, any other an empty
  // object.
  const server = await startTestServer(({ url }, response) => response.end(JSON.stringify(url?.includes('key=second') ? { items } : {})));
  // Runs after a failed expectation too, so neither the server nor the stubbed variables reach
  // other tests.
  onTestFinished(() => void [server.close(), vi.unstubAllEnvs()]);
  vi.stubEnv('QZ_FONT_DIRECTORY', server.url);
  vi.stubEnv('QZ_FONT_DIRECTORY_KEY', 'first');
  // With the first key alone, an answer without items has to count as a failure and not as an
  // empty directory.
  await expect(new OutsideDirectory().list()).rejects.toThrow('did not answer');
  vi.stubEnv('QZ_FONT_DIRECTORY_FALLBACK_KEY', 'second');
  // The variant "700italic" is taken apart into the weight "700" and the style "italic".
  expect(await new OutsideDirectory().faces('Far')).toEqual([{ url: 'https://fonts.example/far.ttf', weight: '700', style: 'italic' }]);
});

test('a project keeps an uploaded font until it is deleted, and takes nothing else for one', async () => {
  const ada = await service.signUp('ada@example.com');
  const [project, company] = ['p1', ada.company];
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
  await projects.create(ada, { id: project, title: 'Fonts', projectType: 'uidrawing', drawingType: 'wireframe' });
  // The second value of an upload is the id of the font, or this constant when the content is no
  // font.
  expect((await service.upload(ada, 'uploadfont', { project }, '<html>'))[1]).toBe(noFont);
  const font = await readFile(packageFile('@fontsource/lora/files/lora-latin-400-normal.woff2'));
  const [, id] = await service.upload(ada, 'uploadfont', { project }, new Uint8Array(font));
  // Asks anew at each call, with the proof of the signed-in user, so the same address can be
  // checked before and after the deletion.
  const status = async () => (await get(`files/app/lattico/company/${company}/projects/${project}/fonts/${id}/font`, proofOf(ada))).status;
  expect(await status()).toBe(200);
  await service.manager<QZ_FontManager>('QZ_FontManager').deleteCustomFont(ada, { id, projectid: project });
  expect(await status()).toBe(404);
});
