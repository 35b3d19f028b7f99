import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import type { QZ_ClipManager } from '#contract/managers/QZ_ClipManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { giveClip } from './harness/give-clip.ts';
import { glimpse } from './harness/glimpse.ts';
import { openBrowser } from './harness/open-browser.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { soon } from './harness/patience.ts';
import { shareApplication } from './harness/share-application.ts';

const site = `<!doctype html><meta charset="utf-8"><title>Fern &amp; Co</title><style>
  body { margin: 0; font: 16px/1.5 "DejaVu Sans", sans-serif; background: #f4f1ea; color: #26312b }
  header { display: flex; justify-content: space-between; padding: 20px 40px; background: #1f4d3a; color: white }
  h1 { margin: 40px; font-size: 44px } p { margin: 16px 40px; width: 560px }
  button { margin: 0 40px; padding: 12px 24px; border: 0; border-radius: 8px; background: #c2562d; color: white; font: inherit }
  </style><header><img id="logo" src="/logo.svg" width="120" height="40" alt="Fern"><span>Plants · Care · About</span></header>
  <main><h1>Green rooms, calm days</h1><p>We choose plants that forgive: they take a dry week, a dark corner and a curious cat, and go on growing.</p>
  <button>Find your plant</button></main>`;
const logo = '<svg xmlns="http://www.w3.org/2000/svg" width="120" height="40"><rect width="120" height="40" rx="8" fill="#9bd3a6"/></svg>';

async function openSite(): Promise<string> {
  const server = createServer(({ url }, response) =>
    url === '/logo.svg'
      ? response.setHeader('Content-Type', 'image/svg+xml').end(logo)
      : response.setHeader('Content-Type', 'text/html').end(site),
  );
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
}

test('a page and its logo go from the browser onto a board', async () => {
  const app = await shareApplication();
  const { editor, user } = await openProject(app, [], 'mindcove');
  const clips = (await app.service()).manager<QZ_ClipManager>('QZ_ClipManager', user);
  const { browser, popup, take } = await openBrowser();
  const address = await openSite();
  await popup.getByRole('textbox', { name: 'Key' }).fill(await clips.connectBrowser(user));
  await popup.getByRole('button', { name: 'Connect' }).click();
  await popup.getByText('0 clips wait').waitFor();
  const page = await browser.newPage();
  await page.goto(address);
  expect(await take('page', address, 'The mood of this one')).toMatchObject({ result: { box: { count: 1 } } });
  const taking = take('part', address);
  await page.locator('html > div').waitFor();
  await page.mouse.click(100, 40);
  expect(await taking).toMatchObject({ result: { box: { count: 2 } } });
  // The popup has closed by the time that a part is chosen: the button says how it went.
  const badge = () => popup.evaluate(() => Reflect.get(globalThis, 'chrome').action.getBadgeText({}));
  expect(await badge()).toBe('✓');
  const takeFromClosedTab = () => Reflect.get(globalThis, 'chrome').runtime.sendMessage({ take: 'part', tabId: 0, words: '' });
  expect(await popup.evaluate(takeFromClosedTab)).toHaveProperty('problem');
  expect(await badge()).toBe('!');

  expect(await take('recording', address)).toMatchObject({ result: { isRecording: true } });
  const move = () =>
    document
      .querySelector('h1')
      ?.animate({ translate: ['0', '40px'] }, { duration: 300, iterations: 5 })
      .finished.then(() => true);
  expect(await page.evaluate(move)).toBe(true);
  await popup.reload();
  await popup.getByRole('button', { name: 'Stop and keep the recording' }).click();
  await popup.getByText('3 clips wait').waitFor();

  await editor.getByRole('button', { name: '3 clips' }).click();
  await editor.getByRole('checkbox', { name: 'Import Fern & Co' }).first().uncheck();
  await editor.getByRole('button', { name: 'Import 2 clips into this board' }).click();
  await editor.getByRole('button', { name: '1 clip', exact: true }).waitFor();
  await expect.poll(() => clips.listClips(user)).toMatchObject([{ kind: 'clip:video', host: new URL(address).host }]);
  const onPage = await page.evaluate(textPlaces, '');
  expect(Object.keys(onPage).length).toBeGreaterThan(4);
  await soon(async () => {
    const onBoard = await editor.evaluate(textPlaces, 'QZ_Wireframe_ID');
    for (const [text, place] of Object.entries(onPage)) {
      expect(onBoard, text).toHaveProperty([text]);
      for (const [side, value] of place.entries())
        expect(Math.abs((onBoard[text]?.[side] ?? 0) - value), `${text} ${side}`).toBeLessThan(2);
    }
  });

  const kinds = () => editor.evaluate(() => qz_main.editorController?.page?.childComponents.data.map(({ NAME }) => NAME));
  // What was written to the page stands on a note beside it.
  await expect.poll(kinds).toEqual(['QZ_ImageComp', 'QZ_Wireframe_ID', 'QZ_Note2']);
  await editor.keyboard.press('Control+z');
  await expect.poll(kinds).toEqual(['QZ_ImageComp']);
  await editor.keyboard.press('Control+z');
  await expect.poll(kinds).toEqual([]);

  await popup.getByRole('button', { name: 'Edit the recording in “Checkout redesign”' }).click();
  await expect.poll(kinds).toEqual(['QZ_VideoMaker_ID']);
  const clip = () => {
    const [made] = qz_main.editorController?.page?.childComponents.data ?? [];
    type Video = { pages: { els: { type: string; src: string; vdur: number }[] }[] };
    const [{ type = '', src = '', vdur = 0 } = {}] = (Reflect.get(made ?? {}, 'document') as Video | undefined)?.pages[0]?.els ?? [];
    return { type, src, isLong: vdur > 1 };
  };
  await expect.poll(() => editor.evaluate(clip)).toEqual({ type: 'clip', src: expect.stringMatching(/\.webm$/), isLong: true });
  await editor.keyboard.press('Control+z');
  await expect.poll(kinds).toEqual([]);
});

test('clips are carried from the dashboard to a board; one that cannot be read stays, and who may only look has no tray', async () => {
  const app = await shareApplication();
  const { editor, user, project } = await openProject(app, [], 'mindcove');
  const service = await app.service();
  const grace = await service.signUp('grace@example.com');
  await service.manager<QZ_ProjectManager>('QZ_ProjectManager', user).addCollaborator(user, project.id, grace.username, 'Reviewer');
  for (const owner of [user, grace]) {
    const clips = service.manager<QZ_ClipManager>('QZ_ClipManager', owner);
    const key = await clips.connectBrowser(owner);
    await giveClip(key, 'Logo', 'clip:image', { image: logo });
    await giveClip(key, 'Half a page', 'clip:page', { html: '{}', paint: '[{' });
  }
  await app.ask(editor, 'openWindow', 'dashboard.html');
  const dashboard = await app.page('dashboard');
  await dashboard.getByRole('button', { name: '2 clips' }).click();
  await dashboard.getByRole('dialog', { name: 'Clips' }).getByRole('button', { name: project.title }).click();
  await editor.getByRole('button', { name: 'Import 2 clips into this board' }).click();
  await editor.getByText('“Half a page”: This page cannot be read.').waitFor();
  await editor.getByRole('button', { name: '1 clip', exact: true }).waitFor();

  const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const hers = await openEditor(second, grace, project, 'mindcove-editorview');
  await hers.waitForFunction(() => qz_main.clipBox?.rows.length === 2);
  await expect.poll(() => hers.getByRole('button', { name: '2 clips' }).count()).toBe(0);
});

test('two windows that take the same clips at once share them, and the extension leads to a board without a window', async () => {
  const app = await shareApplication();
  const { editor, user, project } = await openProject(app, [], 'mindcove');
  const service = await app.service();
  const clips = service.manager<QZ_ClipManager>('QZ_ClipManager', user);
  const key = await clips.connectBrowser(user);
  for (const name of ['One', 'Two', 'Three']) await giveClip(key, name, 'clip:image', { image: logo });
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  const id = crypto.randomUUID();
  await projects.create(user, { id, title: 'Screens', projectType: 'uidrawing', drawingType: 'wireframe', data: '' });
  const other = await openEditor(app, user, { ...project, id });
  const windows = [editor, other];
  for (const window of windows) await window.getByRole('button', { name: '3 clips' }).click();
  // Each gets its answer when both have pressed. A fast one would empty the box before the other's press.
  let [pressed, open] = [0, () => {}];
  const bothPressed = new Promise<void>((resolve) => (open = resolve));
  await editor.context().route('**/remote/**', async (route) => {
    if (route.request().postData()?.includes('holdClips')) {
      if (++pressed === windows.length) open();
      await bothPressed;
    }
    await route.continue();
  });
  const take = (window: Page) => () => window.getByRole('button', { name: 'Import 3 clips' }).click();
  await Promise.any(windows.map((window) => glimpse(window, 'Already taken in another window: 3 clips', take(window))));
  await expect.poll(() => clips.listClips(user)).toEqual([]);
  const count = () => qz_main.editorController?.page?.childComponents.data.filter(({ NAME }) => NAME === 'QZ_ImageComp').length;
  await expect.poll(() => Promise.all(windows.map((window) => window.evaluate(count)))).toEqual(expect.arrayContaining([0, 3]));

  await app.ask(editor, 'openWindow', 'dashboard.html');
  const dashboard = await app.page('dashboard');
  await giveClip(key, 'Four', 'clip:image', { image: logo });
  await dashboard.getByRole('button', { name: '1 clip' }).waitFor();
  await other.close();
  const [address, secret] = key.split('#');
  await fetch(`${address}clips/open`, { method: 'POST', body: JSON.stringify({ key: secret }) });
  await (await app.page('editor')).getByRole('dialog', { name: 'Clips' }).getByText('Four').waitFor();
});

/** The beginning of each word, from the corner of the page, or of the wireframe that shows it in any scale. */
function textPlaces(kind: string): Record<string, [number, number]> {
  const { editorController: editor } = globalThis.qz_main ?? {};
  const wireframe = editor?.page?.childComponents.data.find(({ NAME }) => NAME === kind) as
    | { getClipRect(): DOMRect; element: HTMLElement }
    | undefined;
  const corner = wireframe ? editor?.canvas.toWindow(wireframe.getClipRect(), editor.SCALE) : undefined;
  const [left, top] = corner ? [Reflect.get(corner, 'clientX') as number, Reflect.get(corner, 'clientY') as number] : [-scrollX, -scrollY];
  const scale = (wireframe && editor?.SCALE) || 1;
  const places: Record<string, [number, number]> = {};
  const walker = document.createTreeWalker(wireframe?.element.querySelector('svg') ?? document.body, NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const range = document.createRange();
    for (const { 0: word, index } of (node.nodeValue ?? '').matchAll(/\S+/g)) {
      range.setStart(node, index);
      range.setEnd(node, index + word.length);
      const box = range.getBoundingClientRect();
      if (box.width > 0) places[word] ??= [(box.left - left) / scale, (box.top - top) / scale];
    }
  }
  return places;
}
