/*
 * Follows pictures through the editor: dropped, pasted, dragged from the library or found on the
 * web, then edited, zoomed, saved and loaded again. One landscape drawn as SVG, and its PNG
 * version, serve as input for most tests, so their sizes and colours reappear in the expected
 * values. drop brings a file in as the browser would, and shown reads back which size was loaded
 * and how wide it stands. Two tests run small local servers, one that never answers and one that
 * acts as both search service and picture host.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, onTestFinished, test, vi } from 'vitest';
import { boxOf } from './harness/box-of.ts';
import { glimpse } from './harness/glimpse.ts';
import { openProject } from './harness/open-project.ts';
import { save } from './harness/save.ts';
import { shareApplication } from './harness/share-application.ts';
import { startApplication } from './harness/start-application.ts';

const landscape = `<svg xmlns="http://www.w3.org/2000/svg" width="800" height="500"><rect width="800" height="500" fill="#8ecae6"/>
  <circle cx="620" cy="130" r="70" fill="#ffb703"/><path d="M0 500L260 140L460 400L580 290L800 500z" fill="#2a6f57"/></svg>`;
/**
 * The PNG keeps 800 by 500 pixels and merely declares 144 dots per inch. That is twice the usual
 * 72, so the editor is expected to show it 400 wide.
 */
const screenshot = await sharp(Buffer.from(landscape)).withDensity(144).png().toBuffer();

async function drop(editor: Page, name: string, type: string, content: Buffer): Promise<void> {
  // A DataTransfer can't be sent into the page, so it is built there and kept as a handle for the
  // event. The content crosses over as a plain array of numbers, because a Buffer wouldn't arrive
  // as one.
  const dataTransfer = await editor.evaluateHandle(
    ({ name, type, bytes }) => {
      const data = new DataTransfer();
      data.items.add(new File([new Uint8Array(bytes)], name, { type }));
      return data;
    },
    { name, type, bytes: [...content] },
  );
  await editor.locator('#qzPageArea').dispatchEvent('drop', { dataTransfer, clientX: 420, clientY: 200 });
}

const button = (editor: Page, name: string) => editor.getByRole('button', { name, exact: true });
/**
 * Pairs the pixel width of the loaded source with the width in the layout. offsetWidth ignores CSS
 * transforms, so zooming can change the first number and leave the second alone. The locator must
 * match a single picture.
 */
const shown = (editor: Page) =>
  editor.locator('.qzImageCompWrapper > img').evaluate((img: HTMLImageElement) => [img.naturalWidth, img.offsetWidth]);

test('a dropped screenshot lands at half size, is edited as one step, renamed and deleted', async () => {
  const { editor } = await openProject(await shareApplication());
  // Half of the bytes still begin like a PNG, so the file is refused for its damaged content and
  // not for its name or type.
  await drop(editor, 'cut.png', 'image/png', screenshot.subarray(0, screenshot.length / 2));
  await editor.getByText('This file is no picture, or a damaged one.').waitFor();
  await button(editor, 'OK').click();
  await drop(editor, 'hills.png', 'image/png', screenshot);
  await expect.poll(() => shown(editor)).toEqual([800, 400]);

  await button(editor, 'Edit image').click();
  await button(editor, 'Crop').click();
  await editor.getByText('1:1').click();
  await button(editor, 'Apply crop').click();
  await button(editor, 'Sketch').click();
  await button(editor, 'Save').click();
  // The largest square in 800 by 500 is 500 by 500. Crop and sketch were saved together, so the
  // single undo that follows has to take both back.
  await expect.poll(() => shown(editor)).toEqual([500, 500]);
  await editor.keyboard.press('Control+z');
  await expect.poll(() => shown(editor)).toEqual([800, 400]);

  await button(editor, 'Images').click();
  await button(editor, 'hills.png').click({ button: 'right' });
  await editor.getByRole('menuitem', { name: 'Rename' }).click();
  await editor.getByRole('textbox', { name: 'Name' }).fill('Valley');
  await editor.keyboard.press('Enter');
  await button(editor, 'Valley').click({ button: 'right' });
  await editor.getByRole('menuitem', { name: 'Delete' }).click();
  await button(editor, 'Delete').click();
  // After the undo the page uses the original again, so deleting that from the library leaves a
  // placeholder on the page.
  await editor.getByRole('img', { name: 'Missing picture' }).waitFor();
  await save(editor);
  await editor.reload();
  await editor.waitForFunction(() => qz_main.editorController?.pageloaded);
  await editor.evaluate(() => qz_main.editorController?.openNavBarContent('qzNavImagesBtn'));
  // The edited version was stored as a picture of its own. It stays in the library although the
  // edit was undone and the original deleted.
  await expect.poll(() => editor.locator('.images-grid > li').allInnerTexts()).toEqual(['hills edited.png']);
});

test('a photo shows by its smaller sizes from afar, and whole where one looks at it closely', async () => {
  const { editor } = await openProject(await shareApplication());
  const photo = sharp({ create: { width: 3000, height: 2000, channels: 3, background: '#2a6f57' } });
  await drop(editor, 'photo.jpg', 'image/jpeg', await photo.jpeg().toBuffer());
  await expect.poll(() => shown(editor)).toEqual([1280, 900]);
  // Turning the wheel with Control held zooms around the pointer; positive notches zoom out. The
  // layout width stays 900 throughout, and just the chosen source changes: 320 from afar, 3000
  // close up.
  const turn = async (notches: number) => {
    await editor.mouse.move(700, 400);
    await editor.keyboard.down('Control');
    await editor.mouse.wheel(0, notches * 100);
    await editor.keyboard.up('Control');
  };
  await turn(20);
  await expect.poll(() => shown(editor)).toEqual([320, 900]);
  await turn(-40);
  await expect.poll(() => shown(editor)).toEqual([3000, 900]);
  // Without Control the wheel scrolls, which moves the picture far out of view. It then goes back
  // from the full 3000 pixels to the 1280 version.
  await editor.mouse.wheel(0, 20_000);
  await expect.poll(() => shown(editor)).toEqual([1280, 900]);
});

test('a local file keeps its pictures inside', async () => {
  const app = await shareApplication({ signedIn: true });
  const path = join(app.profileFolder, 'plan.wire');
  const [first] = app.pages as [Page];
  // The dialog's answer is prepared before the dialog is asked for, so the path is already there
  // when the call comes.
  await app.answer('showSaveDialog', path);
  await app.ask(first, 'showSaveDialog', {});
  await app.ask(first, 'createProjectFile', path, 'plan', { 'project.xml': project, 'category.xml': '<category></category>' });
  const open = async () => {
    await app.ask(first, 'openWindow', `editor.html?file=${encodeURIComponent(path)}`);
    const editor = await app.page('editor');
    // The new window may not have run its scripts yet, hence the question mark after qz_main: the
    // check then yields undefined and is repeated.
    await editor.waitForFunction(() => globalThis.qz_main?.editorController?.pageloaded);
    return editor;
  };
  const editor = await open();
  await drop(editor, 'hills.svg', 'image/svg+xml', Buffer.from(landscape));
  await drop(editor, 'hills.png', 'image/png', screenshot);
  await editor.locator('.qzImageCompWrapper > img').nth(1).waitFor();
  await button(editor, 'Save Changes').click();
  // The button disappears once the changes are saved. Closing earlier could lose the pictures that
  // the second opening looks for.
  await button(editor, 'Save Changes').waitFor({ state: 'detached' });
  await editor.close();

  const again = await open();
  await button(again, 'Images').click();
  const widths = () =>
    again
      .locator('.images-grid img, .qzImageCompWrapper > img')
      .evaluateAll((all: HTMLImageElement[]) => all.map((img) => img.naturalWidth));
  // Two pictures, each in the library and on the page, make four. A picture that failed to load
  // would report a width of 0.
  await expect.poll(widths).toEqual([320, 800, 800, 800]);
});

test('pictures whose host never answers hold up no call', async () => {
  const [asked, ended] = [vi.fn(), vi.fn()];
  // Takes requests and sends no response, so the connections stay open. asked counts arrivals and
  // ended counts requests that close.
  const host = createServer((request) => {
    asked();
    request.once('close', ended);
  }).listen(0, '127.0.0.1');
  await once(host, 'listening');
  // close alone would wait for the open connections, and these don't end by themselves.
  onTestFinished(() => host.close().closeAllConnections());
  const pictures = Array.from({ length: 12 }, (_, index) => {
    const address = `http://127.0.0.1:${(host.address() as AddressInfo).port}/${index}.png`;
    return `<component type="QZ_ImageComp" eid="i${index}" cid="i${index}" x="${index * 60}" y="20" w="50" h="50"><settings><property name="imageID" type="String">${address}</property></settings></component>`;
  });
  const app = await startApplication({ settings: { QZ_FETCH_PRIVATE: 'true' } });
  const { editor } = await openProject(app, pictures);
  // Six is the number of connections that browsers commonly open to one host over HTTP/1.1. If the
  // waiting pictures used up those to the service, the call below would have to queue behind them.
  await expect.poll(() => asked.mock.calls.length).toBe(6);
  // As the application's calls, with the cookie that pictures show, too.
  const call = (url: string) => fetch(`${url}about`, { credentials: 'include', cache: 'no-store' }).then(({ ok }) => ok);
  // The call must succeed while the pictures still hang. The check after it makes sure that none
  // of their requests had been given up to make way.
  expect(await editor.evaluate(call, await app.serviceUrl())).toBe(true);
  expect(ended).not.toHaveBeenCalled();
});

const project = '<qzproject><page eid="first" pageName="First"></page></qzproject>';

test('a pasted picture lands, tells its colours, is dragged from the library, and lends its link to HTML', async () => {
  const { editor } = await openProject(await shareApplication());
  await editor.locator('#qzclipboard').evaluate(
    (field, bytes) => {
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File([new Uint8Array(bytes)], 'image.png', { type: 'image/png' }));
      // The event has to bubble, so that listeners above the field receive it as they would a real
      // paste.
      field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
    },
    [...screenshot],
  );
  await button(editor, 'Edit image').click();
  await button(editor, 'Read colour').click();
  // The point lies in the upper left corner, which is plain sky, away from sun and hills. Its fill
  // #8ecae6 is what the colour field has to report, in capitals.
  await editor.locator('.image-editor canvas').click({ position: { x: 20, y: 20 } });
  await expect.poll(() => editor.locator('.image-editor output[aria-label=Colour]').innerText()).toBe('#8ECAE6');
  await editor.keyboard.press('Escape');

  await button(editor, 'Images').click();
  const [from, onto] = [await boxOf(button(editor, 'image.png')), await boxOf(editor.locator('#qzEditorHolder'))];
  await editor.mouse.move(from.x + 20, from.y + 20);
  await editor.mouse.down();
  await editor.mouse.move(onto.x + onto.width / 2, onto.y + onto.height / 2, { steps: 8 });
  // The preview exists during the drag, so its box is measured before the button is released. The
  // second picture must then land at exactly that place and size.
  const shown = await boxOf(editor.locator('.editor-placing .qzImageCompWrapper'));
  await editor.mouse.up();
  await editor.locator('.qzImageCompWrapper > img').nth(1).waitFor();
  await expect.poll(() => editor.locator('.qzImageCompWrapper').nth(1).boundingBox()).toEqual(shown);

  // void drops the result, so that evaluate doesn't try to send a component back to the test.
  await editor.evaluate(async () => void (await qz_main.editorController?.invokeComponent('QZ_BYOC', 'new', 40, 40)));
  await button(editor, 'Code editor').click();
  await button(editor, 'Copy the link of an image').click();
  await editor.getByText('Select image to copy its link').waitFor();
  await glimpse(editor, 'Copied to clipboard', () => button(editor, 'image.png').click());
  await editor.getByRole('dialog', { name: 'HTML code' }).waitFor();
});

test('a picture that is found on the web comes into the library; sources that are not set up say so', async () => {
  const server = createServer((request, response) => {
    // One server plays both parts: this path returns the picture, any other path the search
    // results. The links are built from the Host header, because the port is chosen at run time.
    if (request.url === '/hills.png') return void response.setHeader('Content-Type', 'image/png').end(screenshot);
    const here = `http://${request.headers.host}`;
    response.end(JSON.stringify({ results: [{ title: 'Hills', url: `${here}/page`, img_src: `${here}/hills.png` }] }));
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const search = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const app = await shareApplication({ settings: { QZ_AI_SEARCH: search, QZ_FETCH_PRIVATE: 'true' } });
  const { editor } = await openProject(app);
  await button(editor, 'Images').click();
  await button(editor, 'Other sources').click();
  const items = editor.getByRole('menuitem');
  await items.first().waitFor();
  const names = ['Import from DropBox', 'Import from Google Drive', 'Web image search', 'Stock photography', 'Global Image Manager'];
  // Menu entries can have further lines below their name, so the first line alone is compared, in
  // order.
  await expect.poll(async () => (await items.allInnerTexts()).map((text) => text.split('\n')[0])).toEqual([...names, 'Generate with AI']);
  expect(await editor.getByRole('menuitem', { name: 'Stock photography' }).getAttribute('aria-disabled')).toBe('true');
  await editor.getByRole('menuitem', { name: 'Web image search' }).click();
  await editor.getByRole('searchbox', { name: 'Search pictures' }).fill('hills');
  await editor.getByRole('button', { name: 'Hills, by 127.0.0.1' }).waitFor();
  await editor.getByRole('button', { name: 'Hills, by 127.0.0.1' }).click();
  // The library name comes from the result's title, 'Hills', and not from the file hills.png; the
  // exact match is sensitive to case.
  await button(editor, 'Hills.png').waitFor();
});
