/*
 * Tests what the application offers its pages beyond a plain browser: windows, pictures and PDF
 * files, shared values, message boxes, file dialogs, downloads and outside links. Most requests go
 * through app.ask in the name of a page, and app.page finds the window that a request opens. A
 * request that waits for a person is therefore kept as a promise, answered in its window, and
 * awaited last. Two tests start an application of their own, because they need special settings or
 * a system browser.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import type { PaintObject } from '#contract/paint-object.ts';
import { pressToClose } from './harness/close-window.ts';
import { shareApplication } from './harness/share-application.ts';
import { startApplication } from './harness/start-application.ts';
import { startSystemBrowser } from './harness/system-browser.ts';

/** An answer ends the box at once. */
const press = (box: Page, name: string) => pressToClose(box.getByRole('button', { name }));

test('pages open, describe, place and close windows', async () => {
  const app = await shareApplication();
  const first = await app.page('signin');
  const id = await app.ask(first, 'openWindow', 'signup.html?from=test', { left: 40, top: 30, width: 700, height: 500 });
  await app.page('signup');
  expect(await app.ask(first, 'getWindowBounds', id)).toEqual({ left: 40, top: 30, width: 700, height: 500, state: 'normal' });
  // Sorted, as the order of the windows is not what is tested.
  expect((await app.ask(first, 'listWindows')).map(({ page }) => page).sort()).toEqual(['signin.html', 'signup.html?from=test']);
  await app.ask(first, 'closeWindow', id);
  // The id must be out of use before the next line asks for it.
  await expect.poll(() => app.pages.length).toBe(1);
  await expect(app.ask(first, 'focusWindow', id)).rejects.toThrow('The window has closed');
});

test('a hidden window paints a picture and a PDF file', async () => {
  const app = await shareApplication();
  const first = await app.page('signin');
  const id = await app.ask(first, 'openWindow', 'signup.html', { hidden: true });
  await app.page('signup');
  const [{ bytes: picture }, pdf] = [await app.ask(first, 'takePicture', id), await app.ask(first, 'printToPdf', {}, id)];
  // A PNG file starts with a byte that is no letter, so its name is in bytes 1 to 3. A PDF file
  // starts with its sign at once.
  expect(Buffer.from(picture).subarray(1, 4).toString()).toBe('PNG');
  expect(Buffer.from(pdf).subarray(0, 4).toString()).toBe('%PDF');
});

test('a page is measured in the fonts that boards have, though nothing else of this machine comes into it', async () => {
  const app = await shareApplication({ signedIn: true });
  // A font that is not found falls back to monospace, which the made-up name brings about on
  // purpose. If Inter or Source Sans Pro were missing too, its width would equal that one and the
  // set would hold fewer than three.
  const widthIn = async (font: string) => {
    const html = `<p style="font: 20px '${font}', monospace">Which boat would you like?</p>`;
    const [, words] = JSON.parse(await app.ask(await app.page('dashboard'), 'htmlToPaintObjectsJson', html, 800)) as PaintObject[];
    return Math.round(words?.container.textNodes?.[0]?.textBounds[0]?.bounds.width ?? 0);
  };
  const widths = [await widthIn('Inter'), await widthIn('Source Sans Pro'), await widthIn('No such font')];
  expect(new Set(widths).size, String(widths)).toBe(3);
});

test('a shared value reaches every window', async () => {
  const app = await shareApplication();
  const first = await app.page('signin');
  await app.ask(first, 'openWindow', 'message-box.html?{"message":"Hello"}');
  const other = await app.page('message-box');
  await app.ask(first, 'setOffline', true);
  // The other window hears of the change a little later, hence the poll.
  await expect.poll(() => other.evaluate(() => Reflect.get(globalThis, 'shared').offline.prop)).toBe(true);
  // The value belongs to the whole application, so it is put back.
  await app.ask(first, 'setOffline', false);
});

test('a message box answers with the pressed button, the Escape key, or in advance', async () => {
  const app = await shareApplication();
  const first = await app.page('signin');
  // The answer is the place of the button in this list: 0 for Cancel, 1 for Don't Save, 2 for
  // Save. Each call opens a new question.
  const ask = () => app.ask(first, 'showMessageBox', { message: 'Save the changes?', buttons: ['Cancel', "Don't Save", 'Save'] });

  const pressed = ask();
  await press(await app.page('message-box'), "Don't Save");
  expect(await pressed).toBe(1);
  // The old box must be gone, or the next search for a message box could find it again.
  await expect.poll(() => app.pages).toEqual([first]);

  const escaped = ask();
  // The box closes before the key is up again.
  await (await app.page('message-box')).keyboard.press('Escape').catch(() => {});
  expect(await escaped).toBe(0);
  await expect.poll(() => app.pages).toEqual([first]);

  // The answer is laid ready before the question, so nothing has to be pressed.
  await app.answer('showMessageBox', 2);
  expect(await ask()).toBe(2);

  // Without a list of buttons there is a single OK, whose place is 0.
  const read = app.ask(first, 'showMessageBox', {
    message: 'Your data was damaged.',
    detail: 'All that could be read is back. '.repeat(12),
  });
  const long = await app.page('message-box');
  // The detail is 384 characters long. The box has to grow until nothing is left to scroll, which
  // may take a moment.
  await expect.poll(() => long.locator('main').evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight)).toBe(0);
  await press(long, 'OK');
  expect(await read).toBe(0);
});

test('the open and the save dialog answer real paths', async () => {
  const app = await shareApplication();
  const first = await app.page('signin');
  const file = join(app.profileFolder, 'plan.wire');
  await writeFile(file, 'plan');

  const browser = await first.context().newCDPSession(first);
  await browser.send('Page.enable');
  await browser.send('Page.setInterceptFileChooserDialog', { enabled: true });
  // Must listen before the dialog is asked for. The file is put straight into the page's input, so
  // no chooser of the system appears.
  browser.once('Page.fileChooserOpened', ({ backendNodeId }) => browser.send('DOM.setFileInputFiles', { files: [file], backendNodeId }));
  expect(await app.ask(first, 'showOpenDialog', { filters: [{ name: 'Quazel', extensions: ['wire'] }] })).toEqual([file]);

  const saved = app.ask(first, 'showSaveDialog', { defaultPath: file });
  const dialog = await app.page('save-dialog');
  // A folder that does not exist must leave the dialog open with a complaint, so that another can
  // be entered.
  await dialog.getByRole('textbox', { name: 'Folder' }).fill('/no/such/folder');
  await dialog.getByRole('button', { name: 'Save' }).click();
  await dialog.getByRole('alert').getByText('There is no folder /no/such/folder.').waitFor();
  await dialog.getByRole('textbox', { name: 'Folder' }).fill(join(app.profileFolder, 'service'));
  await dialog.keyboard.press('Enter');
  // The complaint has gone with the first letter; the list changes once the folder has been read.
  await dialog.getByRole('button', { name: 'plan.wire' }).waitFor({ state: 'detached' });
  // Up leads from service to the profile folder, where plan.wire was written at the start.
  // Choosing it gives the same path that the dialog was offered.
  await dialog.getByRole('button', { name: 'Up', exact: true }).click();
  await dialog.getByRole('button', { name: 'plan.wire' }).click();
  await dialog.getByRole('button', { name: 'Save' }).click();
  // The file exists already, so saving asks first.
  await press(await app.page('message-box'), 'Replace');
  expect(await saved).toBe(file);
});

test('downloads with the same name lie beside each other, in any letters and whatever the locale', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quazel-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const downloads = join(folder, 'Téléchargements 下载');
  // The locale and the folder are settings of the process, so they must be given at its start. The
  // folder's name has letters outside ASCII, which the C locale does not cover.
  const app = await startApplication({ settings: { LC_ALL: 'C', XDG_DOWNLOAD_DIR: downloads } });
  const first = await app.page('signin');
  for (const text of ['one', 'two']) {
    await first.evaluate((text) => {
      const address = URL.createObjectURL(new Blob([text]));
      Object.assign(document.createElement('a'), { href: address, download: 'Müller.txt' }).click();
    }, text);
    const name = text === 'one' ? 'Müller.txt' : 'Müller (1).txt';
    // Reading fails until the file is there, and the poll tries again. The first must have its
    // plain name before the second starts, or the two could change places.
    await expect.poll(() => readFile(join(downloads, name), 'utf8')).toBe(text);
  }
});

test('links out of the application open in the system browser, and our page stays', async () => {
  const browser = await startSystemBrowser();
  const app = await startApplication(browser);
  const first = await app.page('signin');
  // Tries both ways out: a new window, and the page's own address. The second would replace the
  // sign-in page if it were not stopped.
  await first.evaluate(() => {
    open('https://example.com/new-window');
    location.href = 'https://example.com/same-window';
  });
  const addresses = ['https://example.com/new-window', 'https://example.com/same-window'];
  // The two may arrive in either order.
  expect([await browser.next(), await browser.next()].sort()).toEqual(addresses);
  await expect.poll(() => app.pages.map((page) => page.url())).toEqual(['http://app.localhost/signin.html']);
});

test('a page cannot speak as the window of its own save dialog', async () => {
  const app = await shareApplication();
  const first = await app.page('signin');
  const saved = app.ask(first, 'showSaveDialog', { defaultPath: 'plan.wire' });
  const dialog = await app.page('save-dialog');
  // The dialog's own id is the most that the other page could know of it, and the attempts below
  // show that it is not enough.
  const id = await dialog.evaluate(() => shellWindowId);
  const connects = (query: string) =>
    new Promise((resolve) =>
      Object.assign(new WebSocket(`/shell/bridge?${query}`), { onopen: () => resolve(true), onerror: () => resolve(false) }),
    );
  // The id is tried as window, as key, and left out. An opened socket would give true.
  for (const query of [`window=${id}`, `key=${id}`, '']) expect(await first.evaluate(connects, query)).toBe(false);
  await expect(app.ask(first, 'listDialogFolder', app.profileFolder)).rejects.toThrow('no save dialog');
  await expect(app.ask(first, 'takePicture', id)).rejects.toThrow('for the user alone');
  // This call does not fail, but it must have no effect: had it answered the dialog, saved would
  // hold a path. Cancel is pressed afterwards and gives undefined.
  await app.ask(first, 'answerDialog', { folder: app.profileFolder, name: 'stolen.wire' });
  await press(dialog, 'Cancel');
  expect(await saved).toBeUndefined();
});
