/*
 * Runs one real service against a small web site on this machine and checks pictures from upload
 * to deletion, link previews, and files fetched from elsewhere. The tests share the service, the
 * user ada, the project p1 and the site, so what one test leaves is there for the next, and their
 * order matters. Most requests go over HTTP as a browser's would; some tests reach inside to the
 * database, the files or a class. Fetching from the local site needs QZ_FETCH_PRIVATE, which each
 * such test sets for itself.
 */
import { once } from 'node:events';
import { readdirSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import { syncBuiltinESMExports } from 'node:module';
import type { AddressInfo } from 'node:net';
import os from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { crc32 } from 'node:zlib';
import sharp from 'sharp';
import { afterAll, afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { linkPreviewPath } from '#contract/link-preview.ts';
import type { QZ_ImageManager } from '#contract/managers/QZ_ImageManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { pictureRefusals } from '#contract/records/ImageRecord.ts';
import { proofOf } from '#contract/remote-call.ts';
import { fetchOutside, publicAddressOf } from '../../base/fetch-outside.ts';
import { publicAddress } from '../../base/origins.ts';
import { startTestService } from '../../startTestService.ts';
import { MissingSizes } from './MissingSizes.ts';
import { OutsideFiles } from './OutsideFiles.ts';

const service = await startTestService();
const ada = await service.signUp('ada@example.com');
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
const images = service.manager<QZ_ImageManager>('QZ_ImageManager', ada);
await projects.create(ada, { id: 'p1', title: 'Pictures', projectType: 'uidrawing', drawingType: 'wireframe' });

const blank = (width: number, height: number) => sharp({ create: { width, height, channels: 3, background: 'teal' } });
/**
 * Random pixels hardly compress: the 43,200 bytes of 120 × 120 × 3 stay about as many in a PNG, so
 * that cutting the file in half surely loses pixels.
 */
const noise = () => sharp(crypto.getRandomValues(new Uint8Array(120 * 120 * 3)), { raw: { width: 120, height: 120, channels: 3 } });
/**
 * The uid becomes the id of the picture. Name and type say PNG whatever the content is, so a JPEG
 * or GIF sent this way shows that the service goes by the bytes.
 */
const upload = (uid: string, content: Buffer) =>
  service.upload(ada, 'upload', { project: 'p1', uid, filename: `${uid}.png`, mime: 'image/png' }, new Uint8Array(content));
const read = (path: string) => fetch(`${service.url}files/app/lattico/company/c/projects/p1/images/${path}`, { headers: proofOf(ada) });

/**
 * Several paths are compared by their beginning, so that a test can add a number or a query. Each
 * address has its own entry in OutsideFiles, and a new one is sure to be fetched.
 */
const site = createServer(({ url }, response) => {
  // No answer ever comes, and the connection stays open until the one who asked leaves or the site
  // closes.
  if (url?.startsWith('/slow')) return;
  if (url?.startsWith('/large')) {
    // Buffer.alloc repeats the text over 15 MiB, which stays below the 25 MiB that one file may
    // have. The mark of a PDF is thus within the first 1024 bytes, where typeWithin looks for it.
    response.writeHead(200, { 'content-type': 'application/pdf' }).end(Buffer.alloc(15 * 2 ** 20, '%PDF-'));
    return;
  }
  if (url?.startsWith('/a.gif')) {
    response.writeHead(200, { 'content-type': 'image/gif' }).end('GIF89a');
    return;
  }
  if (url?.startsWith('/broken')) {
    // The headers have to leave before the connection is reset: the fetch then begins well and
    // fails in the middle, when a file for it may already lie on the disk.
    response.writeHead(200, { 'content-type': 'image/png' }).flushHeaders();
    response.socket?.resetAndDestroy();
    return;
  }
  // Neither of them names a type, so it has to be found in the bytes. They differ in whether the
  // host says how long a browser may keep the picture.
  if (url === '/bare' || url === '/hourly') {
    response.writeHead(200, url === '/bare' ? {} : { 'cache-control': 'public, max-age=3600' }).end('GIF89a');
    return;
  }
  if (url === '/both') {
    // The comma keeps this from passing as an image by its header, because a browser would take
    // the last type, text/html. The content is examined instead, and is none.
    response.writeHead(200, { 'content-type': 'image/gif, text/html' }).end('<h1>Sign in</h1>');
    return;
  }
  if (url === '/plan') {
    // The mark of the PDF comes after a line break, at the third byte, so a check of the very
    // beginning would miss it.
    response.writeHead(200, { 'content-type': 'application/octet-stream' }).end('\r\n%PDF-1.7');
    return;
  }
  if (url === '/loop' || url === '/moved') response.writeHead(302, { location: url === '/loop' ? url : '/news/' });
  else if (url === '/file') response.writeHead(302, { location: 'file:///etc/passwd' });
  else response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' });
  // Ends the redirects as well as the page. The page has an entity and a line break in its title,
  // an attribute without quotes and a second title inside a drawing, which must not replace the
  // first.
  response.end(
    '<title>Tea &amp;\n cake</title><meta name=description content="Für alle"><link rel="shortcut icon" href="i.png"><svg><title>x</title>',
  );
}).listen(0, '127.0.0.1');
// Before the site listens, address() gives null and there is no port to read.
await once(site, 'listening');
const { port } = site.address() as AddressInfo;

// Without this, leave to fetch from private addresses would last into tests that expect a refusal.
afterEach(() => vi.unstubAllEnvs());
afterAll(() => {
  // Requests for /slow are never answered, so close() alone would wait for their connections.
  site.close().closeAllConnections();
  return service.close();
});

test('a picture joins the library with its size and a thumbnail, follows a copy, is renamed and deleted', async () => {
  await upload('wide', await blank(1600, 400).png().toBuffer());
  const [image] = await images.list(ada.company, 'p1');
  expect(image).toMatchObject({ id: 'wide', name: 'wide.png', width: 1600, height: 400, type: 'image', creator: ada.username });
  expect(await sharp(await (await read('thumbnails/wide')).arrayBuffer()).metadata()).toMatchObject({ width: 320, height: 80 });

  const entry = { id: 'wide', name: 'Banner', projectid: 'p1' };
  await images.renameImage(ada, ada.company, entry);
  // The copy is made between renaming and deleting. One row named Banner at the end therefore
  // shows that the copy took the new name and that deleting stayed within p1. That query reads the
  // rows of every project, so no earlier test may leave a picture.
  await projects.duplicateSharedProject(ada, ada.company, { id: 'p1' }, ada.username);
  await images.deleteImage(ada, ada.company, entry);
  expect(await images.list(ada.company, 'p1')).toEqual([]);
  expect([(await read('wide')).status, (await read('thumbnails/wide')).status]).toEqual([404, 404]);
  expect(service.inside.database.all('SELECT name FROM images')).toEqual([{ name: 'Banner' }]);
});

test('a photo has a middle size, also one that came without; a copy has it too, and it goes with the photo', async () => {
  const sizeOf = async (path: string) => {
    const { format, width } = await sharp(await (await read(path)).arrayBuffer()).metadata();
    return [format, width];
  };
  await upload('photo', await blank(3000, 2000).jpeg().toBuffer());
  await upload('screen', await blank(1800, 3600).png().toBuffer());
  await upload('small', await blank(1400, 900).png().toBuffer());
  const sizes = () => Promise.all(['middle/photo', 'middle/screen', 'middle/small', 'thumbnails/photo'].map(sizeOf));
  // The longer side comes down to 1280: 3000 × 2000 gets a width of 1280, and 1800 × 3600 gets
  // 1280 / 3600 × 1800 = 640. The small one, 1400 wide, is answered as it came.
  const expected = [
    ['jpeg', 1280],
    ['webp', 640],
    ['png', 1400],
    ['webp', 320],
  ];
  expect(await sizes()).toEqual(expected);

  const { files, database } = service.inside;
  const paths = () => database.all<{ path: string }>("SELECT path FROM files WHERE path LIKE '%/middle/%'").map(({ path }) => path);
  // Puts the pictures back into the state of those that came without sizes: no middle file, and
  // hasSizes at 0. The path of the middle size then answers with the original, 3000 wide.
  for (const path of paths()) files.delete(path);
  database.run('UPDATE images SET hasSizes = 0');
  expect(await sizeOf('middle/photo')).toEqual(['jpeg', 3000]);
  const missing = service.inside.use(MissingSizes);
  // The first write fails, and makeOf passes that on before its transaction, so the row keeps
  // hasSizes = 0. As make() forgets a run that has ended, the second call starts afresh and finds
  // the same picture again.
  const write = vi.spyOn(files, 'write').mockRejectedValueOnce(new Error('The disk is full'));
  await expect(missing.make()).rejects.toThrow('full');
  write.mockRestore();
  await missing.make();
  expect(await sizes()).toEqual(expected);

  await projects.duplicateSharedProject(ada, ada.company, { id: 'p1' }, ada.username);
  // Two pictures, photo and screen, have a middle file, once in p1 and once in the copy. Deleting
  // from p1 must leave those of the copy alone, hence the filter by folder below.
  expect(paths()).toHaveLength(4);
  for (const id of ['photo', 'screen', 'small']) await images.deleteImage(ada, ada.company, { id, name: id, projectid: 'p1' });
  expect(paths().filter((path) => path.includes('/p1/'))).toEqual([]);
});

/**
 * One strip of 900 × 1800 pixels, cut by pageHeight into two frames. The fill starts at byte 900 ×
 * 900 × 3, where the second frame begins, so that the frames differ.
 */
const frames = () =>
  sharp(Buffer.alloc(900 * 1800 * 3, 90).fill(200, 900 * 900 * 3), { raw: { width: 900, height: 1800, channels: 3, pageHeight: 900 } });

test.each([
  [
    'GIF',
    () =>
      frames()
        .gif({ delay: [50, 50] })
        .toBuffer(),
  ],
  [
    'WebP',
    () =>
      frames()
        .webp({ delay: [50, 50] })
        .toBuffer(),
  ],
  ['PNG', async () => withFrames(await blank(900, 900).png().toBuffer())],
])('a %s that moves is shown as it is at every size', async (kind, draw) => {
  const content = await draw();
  await upload(kind, content);
  // Equal bytes prove that nothing was drawn anew, which could have lost the movement. A still
  // picture 900 wide would have got a smaller thumbnail.
  for (const folder of ['thumbnails', 'middle'])
    expect(Buffer.from(await (await read(`${folder}/${kind}`)).arrayBuffer()).equals(content)).toBe(true);
});

/** Says that more frames follow, as a PNG that moves does before its first pixels. */
function withFrames(png: Buffer): Buffer {
  // A chunk of a PNG: four bytes for the length of its data, 8, then the name, two frames, zero
  // for endless repetition, and four bytes kept free for the checksum.
  const part = Buffer.from([0, 0, 0, 8, ...Buffer.from('acTL'), 0, 0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0]);
  // The checksum covers name and data, bytes 4 to 15, but not the length.
  part.writeUInt32BE(crc32(part.subarray(4, 16)), 16);
  // The first 33 bytes are the signature, 8, and the header chunk, 4 + 4 + 13 + 4 = 25. The new
  // chunk has to stand after these and before the pixels.
  return Buffer.concat([png.subarray(0, 33), part, png.subarray(33)]);
}

test('what is no whole picture is refused in a sentence, and nothing of it stays', async () => {
  const half = (whole: Buffer) => whole.subarray(0, whole.length / 2);
  const stored = () => readdirSync(service.inside.files.folder, { recursive: true });
  const before = stored();
  const listed = await images.list(ada.company, 'p1');
  // Two files cut in half, a GIF that ends after its signature, and a PNG that is whole but 30,000
  // wide. That one has just 60,000 pixels, so the length of a side makes it too large, not its
  // area.
  const refused: [Buffer, string][] = [
    [half(await noise().png().toBuffer()), pictureRefusals.damaged],
    [half(await noise().jpeg().toBuffer()), pictureRefusals.damaged],
    [Buffer.from('GIF89a and no more'), pictureRefusals.damaged],
    [await blank(30_000, 2).png().toBuffer(), pictureRefusals.huge],
  ];
  for (const [content, sentence] of refused) expect(await upload('bad', content)).toEqual([422, sentence]);
  expect(stored()).toEqual(before);
  expect(await images.list(ada.company, 'p1')).toEqual(listed);
});

async function preview(url: string): Promise<unknown> {
  const headers = { ...proofOf(ada), 'content-type': 'application/json' };
  return (await fetch(new URL(linkPreviewPath, service.url), { method: 'POST', headers, body: JSON.stringify({ url }) })).json();
}

test.each(['127.0.0.1', 'localhost', '2130706433', '0.0.0.0', '[::1]', '[::ffff:127.0.0.1]'])('%s is not fetched', async (host) => {
  expect(await preview(`http://${host}:${port}/`)).toEqual({ error: 'This address is not public.' });
});

test('of this machine’s own public addresses the web sites are reached alone', async () => {
  const own = { address: '198.51.100.7', family: 'IPv4' } as os.NetworkInterfaceInfo;
  const interfaces = vi.spyOn(os, 'networkInterfaces').mockReturnValue({ eth0: [own] });
  // The spy changes the object of the module, but named imports of node:os see that only after
  // this call. Undoing it takes the same two steps in the same order.
  syncBuiltinESMExports();
  onTestFinished(() => {
    interfaces.mockRestore();
    syncBuiltinESMExports();
  });
  const reaches = (host: string, port: number) => publicAddressOf(host, port).then(Boolean, ({ message }) => message);
  const places = [
    ['198.51.100.7', 443],
    ['198.51.100.7', 5432],
    ['198.51.100.8', 5432],
  ] as const;
  expect(await Promise.all(places.map(([host, port]) => reaches(host, port)))).toEqual([true, 'This address is not public.', true]);
});

test('a calendar’s feed is read for those who are signed in, as plain text, and from no private address', async () => {
  const read = (headers = {}) => fetch(`${service.url}icalproxy.jsp?url=http://127.0.0.1:${port}/moved`, { headers });
  expect(await (await read(proofOf(ada))).text()).toContain('This address is not public.');
  vi.stubEnv('QZ_FETCH_PRIVATE', 'true');
  // Private addresses are permitted by now, so this failure comes from the missing sign-in and not
  // from the address.
  expect((await read()).ok).toBe(false);
  const feed = await read(proofOf(ada));
  expect([feed.status, feed.headers.get('content-type')]).toEqual([200, 'text/plain; charset=utf-8']);
});

test('a preview follows redirects and reads title, description and icon', async () => {
  vi.stubEnv('QZ_FETCH_PRIVATE', 'true');
  // The icon is named relative to the page, so it has to resolve against /news/, where the
  // redirect led, and not against /moved.
  const icon = `http://127.0.0.1:${port}/news/i.png`;
  expect(await preview(`http://127.0.0.1:${port}/moved`)).toEqual({ ogTitle: 'Tea & cake', metaDesc: 'Für alle', icon });
});

test.each([
  ['loop', 'redirects too often'],
  ['file', 'no web address'],
  ['slow', 'takes too long'],
  ['long', 'too large'],
])('fetching /%s ends: %s', async (path, words) => {
  vi.stubEnv('QZ_FETCH_PRIVATE', 'true');
  const patience = path === 'slow' ? 50 : undefined;
  await expect(fetchOutside(`http://127.0.0.1:${port}/${path}`, { largest: 20, patience })).rejects.toThrow(words);
});

test('the pass-through page shows videos only', async () => {
  const pass = (url: string) => fetch(`${service.url}embedpass.jsp?${new URLSearchParams({ url })}`);
  expect(await (await pass('https://www.youtube.com/embed/abc')).text()).toContain('src="https://www.youtube.com/embed/abc"');
  // The first has the known name merely at the start of another host. The second has the right
  // host but runs as a script, where %0a would end the comment that // opens.
  for (const url of ['https://youtube.com.example.com/', 'javascript://youtube.com/%0aalert(1)'])
    expect((await pass(url)).status).toBe(422);
});

test('our pages get a picture or a PDF from elsewhere, and nobody else, nor anything that is none', async () => {
  vi.stubEnv('QZ_FETCH_PRIVATE', 'true');
  const seen = async (path: string, referer: string) =>
    (
      await fetch(`${service.url}files/outside?${new URLSearchParams({ u: `http://127.0.0.1:${port}/${path}` })}`, { headers: { referer } })
    ).text();
  expect(await seen('a.gif', 'http://app.localhost/')).toBe('GIF89a');
  expect(await seen('bare', 'http://app.localhost/')).toBe('GIF89a');
  expect(await seen('plan', 'http://app.localhost/')).toBe('\r\n%PDF-1.7');
  expect(await seen('a.gif', 'https://example.com/')).toContain('no such picture');
  for (const path of ['news', 'both']) expect(await seen(path, 'http://app.localhost/')).toContain('no picture');
});

test('a browser keeps a picture from elsewhere as long as its host says, and none that fails; nothing of that stays on the disk', async () => {
  vi.stubEnv('QZ_FETCH_PRIVATE', 'true');
  const folder = join(service.data, 'files/.incoming');
  const see = async (path: string) => {
    const address = `${service.url}files/outside?${new URLSearchParams({ u: `http://127.0.0.1:${port}/${path}` })}`;
    const answer = await fetch(address, { headers: { referer: 'http://app.localhost/' } });
    await answer.text();
    return [answer.status, answer.headers.get('cache-control')];
  };
  const before = readdirSync(folder);
  const broken = await Promise.all(Array.from({ length: 50 }, (_, index) => see(`broken${index}`)));
  // Fifty different addresses, so that no request shares the fetch of another and each has its own
  // file to clean up. A failure must say no-store, or a browser could go on showing it.
  expect(broken).toEqual(Array(50).fill([422, 'no-store']));
  expect(readdirSync(folder)).toEqual(before);

  expect(await see('a.gif?kept')).toEqual([200, 'private, max-age=86400']);
  const others = readdirSync(folder);
  expect(await see('hourly')).toEqual([200, 'private, max-age=3600']);
  // Removes the file of /hourly behind the back of OutsideFiles, which still lists it for a
  // minute. The next request opens a stream on nothing, and must answer with an error that is not
  // kept for an hour.
  for (const name of readdirSync(folder)) if (!others.includes(name)) rmSync(join(folder, name));
  const report = vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(await see('hourly')).toEqual([500, 'no-store']);
  report.mockRestore();
});

setFlagsFromString('--expose-gc');
/**
 * The flag affects contexts made after it was set, so gc is taken from a new one.
 */
const collect = runInNewContext('gc') as () => void;

/** In megabytes. */
function usedMemory(): number {
  // This test's own requests stay in there.
  performance.clearResourceTimings();
  collect();
  // Buffers lie outside the heap of JavaScript and have to be added to it.
  const { heapUsed, arrayBuffers } = process.memoryUsage();
  return (heapUsed + arrayBuffers) / 2 ** 20;
}

test.runIf(publicAddress)('a picture that is kept for others keeps nothing of the request for it, which may be very long', async () => {
  vi.stubEnv('QZ_FETCH_PRIVATE', 'true');
  const before = usedMemory();
  for (let time = 0; time < 100; time++) {
    // The long part is a parameter of its own, so the picture's address stays short and differs
    // each time. A hundred requests of 700,000 characters are about 67 MB, far above the limit of
    // 30 if each kept file held on to its request.
    const address = `${service.url}files/outside?u=http://127.0.0.1:${port}/a.gif?${time}&x=${'x'.repeat(700_000)}`;
    const answer = await fetch(address, { headers: { referer: 'http://app.localhost/' } });
    expect(await answer.text()).toBe('GIF89a');
  }
  expect(usedMemory() - before).toBeLessThan(30);
});

test.runIf(publicAddress).each(['a stranger', 'a member'])(
  'of the long requests of %s who no longer waits for pictures nothing is left',
  async (who) => {
    vi.stubEnv('QZ_FETCH_PRIVATE', 'true');
    const member = who === 'a member' ? await service.signUp('eve@example.com') : undefined;
    const before = usedMemory();
    for (let time = 0; time < 100; time++) {
      const address = `${service.url}files/outside?u=http://127.0.0.1:${port}/slow?left${who}${time}&x=${'x'.repeat(700_000)}`;
      const headers = { referer: 'http://app.localhost/', 'x-forwarded-for': '192.0.2.30', ...(member && proofOf(member)) };
      // Leaves after 20 milliseconds, while the picture is still being fetched or waits for its
      // turn. The service learns of that a little later, which is why the memory is polled below.
      const signal = AbortSignal.timeout(20);
      await fetch(address, { headers, signal }).catch(() => {});
    }
    await expect.poll(() => usedMemory() - before).toBeLessThan(30);
  },
);

test.runIf(publicAddress)('large PDFs that visitors of one network read slowly take no memory, and come whole', async () => {
  vi.stubEnv('QZ_FETCH_PRIVATE', 'true');
  const open = (_: unknown, index: number) => {
    const address = `${service.url}files/outside?${new URLSearchParams({ u: `http://127.0.0.1:${port}/large?slow${index}` })}`;
    return fetch(address, { headers: { referer: 'http://app.localhost/', 'x-forwarded-for': '192.0.2.40' } });
  };
  const before = usedMemory();
  const answers = await Promise.all(Array.from({ length: 8 }, open));
  // The answers have begun but nobody reads them. Eight files of 15 MiB are 120 MiB, so staying
  // below 20 means that they wait on the disk.
  await expect.poll(() => usedMemory() - before, { timeout: 10_000 }).toBeLessThan(20);
  const sizes = answers.map(async (answer) => (await answer.arrayBuffer()).byteLength);
  expect(await Promise.all(sizes)).toEqual(Array(8).fill(15 * 2 ** 20));
});

test('what is read by nobody makes room on the disk first, and then what somebody has who opens much', async () => {
  vi.stubEnv('QZ_FETCH_PRIVATE', 'true');
  // Each file counts 15 MiB and a block of 4096 bytes, so four fit into 70 MiB and a fifth does
  // not.
  const files = new OutsideFiles(service.inside, 70 * 2 ** 20);
  const open = async (name: string, number: number) => (await files.open(name, `http://127.0.0.1:${port}/large?${number}`)).content;
  const lies = () => readdirSync(join(service.data, 'files/.incoming')).length;
  const before = lies();
  (await open('ada', 1)).destroy();
  const read = await open('ada', 2);
  const opened = [await open('eve', 3), await open('eve', 4), await open('eve', 5), await open('eve', 6)];
  // Number 5 pushes out number 1, which nobody reads any more. At number 6 all four have readers,
  // and eve has 45 MiB against 15 of ada, so eve's oldest, number 3, is cut off and ada's goes on.
  expect([read, ...opened].map(({ destroyed }) => destroyed)).toEqual([false, true, false, false, false]);
  expect((await buffer(read)).length).toBe(15 * 2 ** 20);
  expect(lies() - before).toBe(4);
  for (const content of opened) content.destroy();
});

test.runIf(publicAddress)('visitors of one network see all large PDFs of a board, each of which is fetched once', async () => {
  vi.stubEnv('QZ_FETCH_PRIVATE', 'true');
  const asked = vi.fn();
  site.on('request', asked);
  const see = async (_: unknown, index: number) => {
    // Eight requests for four addresses: whoever comes second joins the fetch under way or gets
    // the file that is kept, so the site is asked four times.
    const address = `${service.url}files/outside?${new URLSearchParams({ u: `http://127.0.0.1:${port}/large?${index % 4}` })}`;
    const answer = await fetch(address, { headers: { referer: 'http://app.localhost/', 'x-forwarded-for': '192.0.2.20' } });
    return (await answer.arrayBuffer()).byteLength;
  };
  expect(await Promise.all(Array.from({ length: 8 }, see))).toEqual(Array(8).fill(15 * 2 ** 20));
  expect(asked).toHaveBeenCalledTimes(4);
});

test.runIf(publicAddress).each(['a stranger', 'a member'])(
  'pictures that never come hold up nobody but %s who asks for them',
  async (who) => {
    vi.stubEnv('QZ_FETCH_PRIVATE', 'true');
    const leaving = new AbortController();
    const member = who === 'a member' ? await service.signUp('grace@example.com') : undefined;
    const see = async (path: string, from: string) => {
      // The member signs in for the slow pictures alone. The request for a.gif comes from a
      // stranger in another network, who must not wait behind them.
      const proof = path !== 'a.gif' && member ? proofOf(member) : {};
      const headers = { referer: 'http://app.localhost/', 'x-forwarded-for': from, ...proof };
      const address = `${service.url}files/outside?${new URLSearchParams({ u: `http://127.0.0.1:${port}/${path}` })}`;
      return (await fetch(address, { headers, signal: leaving.signal })).text();
    };
    const asked = vi.fn();
    site.on('request', asked);
    const never = Array.from({ length: 12 }, (_, index) => see(`slow?${who}${index}`, '192.0.2.9').catch(() => {}));
    // Of twelve requests, as many reach the site as one asker may have at once: 6 for a member, 4
    // for a network. Waiting for this makes sure that those turns are taken before a.gif is asked
    // for.
    await expect.poll(() => asked.mock.calls.length).toBe(member ? 6 : 4);
    // Should one of the slow requests end first, the race gives something other than the picture,
    // and the test fails.
    const came = await Promise.race([see('a.gif', '198.51.100.7'), ...never]);
    leaving.abort();
    expect(came).toBe('GIF89a');
  },
);
