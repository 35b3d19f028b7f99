import { once } from 'node:events';
import { copyFile } from 'node:fs/promises';
import { createServer } from 'node:net';
import { join } from 'node:path';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { hasWindows } from '../../scripts/test-tools.mjs';
import { closeWindow } from '../harness/close-window.ts';
import { Hand } from '../harness/Hand.ts';
import { soon } from '../harness/patience.ts';
import { type Application, startApplication } from '../harness/start-application.ts';
import { startWindows } from './start-windows.ts';

const why = hasWindows() ? '' : ' (not tried: there is no Wine, compiler or Node for it here)';

test.skipIf(why)(`on Windows a newcomer draws, comes back to it, opens a file and exports, while the service is killed${why}`, async () => {
  const windows = await startWindows();
  const app = await startApplication({ ...windows, isFirstStart: true });
  const first = await startWireframe(app);
  const hand = new Hand(first);
  await hand.draw('b', [60, 100], [200, 150]);
  await hand.press('Enter');
  await first.keyboard.type('Start');
  await hand.press('Escape');
  const ended = once(app.process, 'exit');
  await closeWindow(first);
  expect(await ended).toEqual([0, null]);

  // Windows itself remembers who was signed in.
  await app.restart();
  const editor = await app.page('editor');
  await editor.locator('.qzWFCompCls').getByText('Start').waitFor();

  const url = await app.serviceUrl();
  await windows.killService();
  const stranger = createServer().listen(Number(new URL(url).port), '127.0.0.1');
  expect((await once(stranger, 'error'))[0].code).toBe('EADDRINUSE');
  await soon(() => fetch(url));

  const file = join(app.profileFolder, 'Plan.wire');
  await copyFile('app/files/samples/plain.wire', file);
  expect(await once(app.startAgain([file]), 'exit')).toEqual([0, null]);
  const opened = () => app.pages.find((page) => new URL(page.url()).searchParams.get('file')?.endsWith('\\Plan.wire'));
  await expect.poll(opened).toBeDefined();
  await opened()?.waitForFunction(() => globalThis.qz_main?.editorController?.pageloaded);

  await editor.keyboard.press('Control+e');
  await editor.getByRole('dialog').getByRole('button', { name: 'Download', exact: true }).click();
  const picture = join(app.profileFolder, 'downloads', 'Wireframe.png');
  await soon(async () => expect(await sharp(picture).metadata()).toMatchObject({ format: 'png' }));
});

/** Makes an account, and a screen for a phone on the first project. */
async function startWireframe(app: Application): Promise<Page> {
  const page = await app.page('signup');
  await page.getByLabel('First name').fill('Ada');
  await page.getByLabel('Email').fill('ada@example.com');
  await page.getByLabel('Password').fill('correct horse');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Wireframe Screens that can be played' }).click();
  await page.getByRole('button', { name: 'Phone 390 × 844' }).click();
  await expect.poll(() => page.getByLabel('W', { exact: true }).inputValue()).toBe('390');
  return page;
}
