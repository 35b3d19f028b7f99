/*
 * Checks the store build, which works on files alone: no sign-in and no service. The first test
 * goes once round for each mode, from the start page to a new project, a saved file and a restart
 * that opens this file. The second makes a copy of the build with its libraries written into it,
 * and places a shape and an icon from them on a board.
 */
import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { cp, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, inject, onTestFinished, test } from 'vitest';
import { startApplication } from './harness/start-application.ts';

test.each([
  { mode: '', heading: 'Draw UI Wireframes', name: 'plan.wire' },
  { mode: 'flow', heading: 'Draw diagrams and flowcharts', name: 'plan.flow' },
  { mode: 'mindcove', heading: 'Draw boards', name: 'plan.board', page: 'mindcove-editorview' },
])('a store build starts without a service or a sign-in, and makes and opens $name', async ({ mode, heading, name, page = 'editor' }) => {
  const settings = { QZ_ISMAS: '1', QZ_MODE: mode };
  const app = await startApplication({ settings });
  const start = await app.page('files');
  await start.getByRole('heading', { name: heading }).waitFor();
  await start.getByRole('button', { name: 'New Project' }).click();
  // Only a wireframe asks which kind of project it should be.
  if (name.endsWith('.wire')) await start.getByRole('button', { name: 'Regular UI' }).click();
  const editor = await app.page(page);
  await editor.waitForFunction(() => qz_main.editorController?.pageloaded);
  const path = join(app.profileFolder, name);
  // The save dialog is answered in advance, since saveProject below opens it for a project without
  // a file.
  await app.answer('showSaveDialog', path);
  await editor.evaluate(async () => {
    const { x = 0, y = 0 } = qz_main.editorController?.areaAround(-200) ?? {};
    await qz_main.editorController?.createComponent('QZ_Rectangle2', x, y);
    await qz_main.editorController?.saveProject();
  });
  await editor.getByRole('button', { name }).waitFor();
  // No folder for a service in the profile means that none was set up behind the user's back.
  expect(existsSync(join(app.profileFolder, 'service'))).toBe(false);

  // Starting again with the path stands for opening the file from outside; the rectangle must be
  // back.
  await app.restart({ settings, files: [path] });
  await (await app.page(page)).locator('.qzWFCompCls').waitFor();
});

test('a store build brings its libraries along: they are listed, searched and placed without a service', async () => {
  // The process id keeps the copies of parallel runs apart.
  const build = `${inject('build')}-store-${process.pid}`;
  onTestFinished(() => rm(build, { recursive: true }));
  // The library is left out of the copy, so what the test finds must come from the script run
  // next.
  await cp(inject('build'), build, { recursive: true, filter: (path) => !path.endsWith('library') });
  await promisify(execFile)(process.execPath, [join(build, 'node', 'write-library.js'), join(build, 'images', 'library')]);
  const app = await startApplication({ build, settings: { QZ_ISMAS: '1', QZ_MODE: 'mindcove' } });
  await (await app.page('files')).getByRole('button', { name: 'New Project' }).click();
  const board = await app.page('mindcove-editorview');
  await board.waitForFunction(() => qz_main.editorController?.pageloaded);
  await board.keyboard.press('Control+4');
  await board.getByRole('button', { name: 'Decision', exact: true }).click();
  // A source that starts with "data:" carries the picture in itself, so nothing has to be fetched
  // to show it.
  await board.locator('.qzImageCompWrapper > img[src^="data:"]').waitFor();
  await board.keyboard.press('Control+4');
  await board.getByRole('tab', { name: 'Vector Icons' }).click();
  await board.getByLabel('Search all packs').click();
  await board.getByLabel('Search icons').fill('rocket takeoff');
  await board.getByRole('button', { name: 'Rocket takeoff', exact: true }).click();
  await board.locator('.qzWFCompCls svg[width="16"] path').first().waitFor();
});
