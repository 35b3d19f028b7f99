/*
 * Runs the clip box end to end against one started service: the browser extension's side goes
 * through plain HTTP paths with a key, the user's side through the managers. The tests share that
 * service, its two users and ada's key, so each removes the clips it adds. Between them they
 * follow a clip from its first part to its removal, the holds that windows place on clips, and the
 * ways a key or an origin is turned away.
 */
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import type { NewClip } from '#contract/clips.ts';
import type { QZ_ClipManager } from '#contract/managers/QZ_ClipManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { startTestService } from '../../startTestService.ts';

const service = await startTestService();
afterAll(() => service.close());
const [ada, grace] = [await service.signUp('ada@example.com'), await service.signUp('grace@example.com')];
const boxOf = (user: typeof ada) => service.manager<QZ_ClipManager>('QZ_ClipManager', user);
/**
 * The secret is what follows the # in the text that connectBrowser answers. Each call registers
 * one more browser, which the last test relies on.
 */
const secretOf = async (user: typeof ada) => (await boxOf(user).connectBrowser(user)).split('#')[1] as string;
const key = await secretOf(ada);

const extension = { Origin: 'chrome-extension://abcdef' };
const clip: NewClip = {
  uid: 'fern',
  kind: 'clip:page',
  label: 'Fern',
  host: 'fern.co',
  url: 'https://fern.co/',
  thumb: '',
  prompt: '',
  durationMs: 0,
  w: 1280,
  h: 2000,
};
const ask = async (path: string, fields: object, headers: Record<string, string> = extension) => {
  const response = await fetch(service.url + path, { method: 'POST', headers, body: JSON.stringify(fields) });
  return [response.status, await response.text()] as const;
};
const sendPart = (key: string, uid: string, content: string, part = 'paint') =>
  service.upload(undefined, 'clips/part', { key, uid, part }, content);

test('a clip shows once it is whole, to its owner alone, and leaves nothing behind', async () => {
  // Ada's browser is registered by now but has not yet come with its key, so its version is still
  // empty and does not count as installed.
  expect(await boxOf(ada).detect(ada)).toEqual({ installed: false, v: '', count: 0 });
  expect(await ask('clips/state', { key, version: '1.2.0' })).toEqual([200, JSON.stringify({ count: 0, board: null })]);
  expect((await ask('clips/add', { key, clip }))[1]).toBe('This clip is empty.');
  expect((await sendPart(key, 'fern', '["Überall grün"]'))[0]).toBe(200);
  // The part is stored, but the list is read from the clip rows, and only clips/add writes one.
  expect(await boxOf(ada).listClips(ada)).toEqual([]);
  await ask('clips/add', { key, clip });
  expect(await boxOf(ada).listClips(ada)).toMatchObject([{ label: 'Fern', parts: { paint: 'fern/paint' } }]);
  expect(await boxOf(ada).detect(ada)).toEqual({ installed: true, v: '1.2.0', count: 1 });

  const read = (user: typeof ada) => service.manager<QZ_ProjectManager>('QZ_ProjectManager', user).getChromeData('fern/paint');
  // The answer is base64 over zlib data. atob gives one character per byte, so the bytes are
  // rebuilt before unpacking; the Ü shows whether UTF-8 survives the way.
  const bytes = new Blob([Uint8Array.from(atob((await read(ada)) ?? ''), (letter) => letter.charCodeAt(0))]);
  expect(await new Response(bytes.stream().pipeThrough(new DecompressionStream('deflate'))).text()).toBe('["Überall grün"]');
  expect(await read(grace)).toBeNull();
  expect(await boxOf(grace).listClips(grace)).toEqual([]);
  expect((await sendPart(await secretOf(grace), 'fern', 'hers', 'image'))[1]).toBe('This clip is already in the box.');
  // Removal matches on the owner too, so grace's call deletes no row and therefore leaves ada's
  // files in place.
  await boxOf(grace).removeClips(grace, ['fern']);
  expect(await boxOf(ada).listClips(ada)).toHaveLength(1);

  await boxOf(ada).removeClips(ada, ['fern']);
  expect([await boxOf(ada).listClips(ada), service.inside.files.list('clips')]).toEqual([[], []]);
});

test('a clip is taken by one window alone, until that lets it go or has been silent for long', async () => {
  const box = boxOf(ada);
  for (const uid of ['moss', 'ivy']) {
    await sendPart(key, uid, '[]');
    await ask('clips/add', { key, clip: { ...clip, uid } });
  }
  expect(await boxOf(grace).holdClips(grace, 'hers', ['moss'])).toEqual([]);
  expect(await box.holdClips(ada, 'one', ['moss', 'gone'])).toEqual(['moss']);
  expect(await box.holdClips(ada, 'two', ['moss', 'ivy'])).toEqual(['ivy']);
  // A window that asks again first loses what it held, so its own earlier hold on moss does not
  // stand in its way.
  expect(await box.holdClips(ada, 'one', ['moss'])).toEqual(['moss']);
  await box.holdClips(ada, 'two', []);
  expect(await box.holdClips(ada, 'one', ['moss', 'ivy'])).toEqual(['moss', 'ivy']);
  // Ten minutes ahead is well past the 180,000 ms a hold lasts. Only Date is faked, so real timers
  // go on running.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 600_000 });
  onTestFinished(() => void vi.useRealTimers());
  expect(await box.holdClips(ada, 'two', ['moss', 'ivy'])).toEqual(['moss', 'ivy']);
  await box.removeClips(ada, ['moss', 'ivy']);
});

test('a browser that was disconnected gives nothing more, and a page of the web never could', async () => {
  const lost = await secretOf(ada);
  // Browsers come ordered by id, so the second is the one just connected; the first belongs to the
  // shared key.
  const [, last] = await boxOf(ada).listBrowsers(ada);
  // The id is right but the user is not, so nothing is deleted and the key still works below.
  await boxOf(grace).disconnectBrowser(grace, last?.id ?? 0);
  expect((await ask('clips/state', { key: lost }))[0]).toBe(200);
  await boxOf(ada).disconnectBrowser(ada, last?.id ?? 0);
  expect((await ask('clips/state', { key: lost }))[0]).toBe(401);
  expect((await sendPart(lost, 'moss', 'x'))[0]).toBe(401);
  expect((await ask('clips/state', { key }, { Origin: 'https://fern.co' }))[0]).toBe(403);
  expect((await ask('icalproxy.jsp', { key }))[0]).toBe(403);
});
