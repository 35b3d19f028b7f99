import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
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
  if (name.endsWith('.wire')) await start.getByRole('button', { name: 'Regular UI' }).click();
  const editor = await app.page(page);
  await editor.waitForFunction(() => qz_main.editorController?.pageloaded);
  const path = join(app.profileFolder, name);
  app.answer('showSaveDialog', path);
  await editor.evaluate(async () => {
    const { x = 0, y = 0 } = qz_main.editorController?.areaAround(-200) ?? {};
    await qz_main.editorController?.createComponent('QZ_Rectangle2', x, y);
    await qz_main.editorController?.saveProject();
  });
  await editor.getByRole('button', { name }).waitFor();
  expect(existsSync(join(app.profileFolder, 'service'))).toBe(false);

  await app.restart({ settings, files: [path] });
  await (await app.page(page)).locator('.qzWFCompCls').waitFor();
});
