/*
 * Checks that the choice of the sketchy kit reaches the components, the saved project and a
 * co-editor. The first test places two components, saves them to a file and restarts the
 * application with that file, comparing the drawn outline before and after. The second lets one
 * person choose the kit and the other save, then reads the stored project.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openTogether } from './harness/open-together.ts';
import { startApplication } from './harness/start-application.ts';

test('the sketchy kit places twins by item and by key, and the project keeps the kit and the wobble', async () => {
  const settings = { QZ_ISMAS: '1' };
  const app = await startApplication({ settings });
  const start = await app.page('files');
  await start.getByRole('button', { name: 'New Project' }).click();
  await start.getByRole('button', { name: 'Regular UI' }).click();
  const editor = await app.page('editor');
  await editor.waitForFunction(() => qz_main.editorController?.pageloaded);
  await editor.evaluate(() => qz_main.editorController?.openNavBarContent('qzNavElementBtn'));
  const item = editor.locator('#qzComponentItem_QZ_Ellipse2');
  const clean = await item.innerHTML();
  await editor.locator('.palette').getByRole('button', { name: 'Sketchy comps' }).click();
  // The palette item is drawn anew when the kit changes. Waiting for other markup than before
  // keeps the steps below from placing a component of the former kit.
  await expect.poll(() => item.innerHTML()).not.toBe(clean);

  await editor.keyboard.press('b');
  await editor.locator('.editor-holder.is-drawing').click({ position: { x: 200, y: 200 } });
  await item.click();
  const kinds = () => editor.evaluate(() => qz_main.editorController?.page?.childComponents.data.map(({ NAME }) => NAME));
  // The button comes from the key and a click on the page, the ellipse from the palette item. The
  // list also checks their order.
  await expect.poll(kinds).toEqual(['QZ_SketchButton', 'QZ_SketchEllipse']);
  await editor.getByLabel('Outline width').fill('3');
  await editor.keyboard.press('Enter');
  // The selector names the width of 3, so it finds nothing until the new outline is drawn. Reading
  // an attribute needs exactly one match, so just one path may have this width.
  const stroke = '.qzWFCompCls .sketch-ink > path[stroke-width="3"]';
  const ink = await editor.locator(stroke).getAttribute('d');

  const path = join(app.profileFolder, 'sketch.wire');
  await app.answer('showSaveDialog', path);
  await editor.evaluate(() => qz_main.editorController?.saveProject());
  // The file's name on the button tells that the save has gone through; restarting sooner could
  // open an unfinished file.
  await editor.getByRole('button', { name: 'sketch.wire' }).waitFor();
  await app.restart({ settings, files: [path] });
  const again = await app.page('editor');
  await expect.poll(() => again.locator(stroke).getAttribute('d')).toBe(ink);
  await expect.poll(() => again.evaluate(() => qz_main.editorController?.fidelityType)).toBe('sketch');
});

test('the kit that one has chosen is not taken back by the save of a co-editor', async () => {
  const { ada, grace, user, project, projects } = await openTogether('Editor', []);
  await ada.locator('.palette').getByRole('button', { name: 'Sketchy comps' }).click();
  // Grace has to have received the choice before she saves, and she never pressed the button
  // herself.
  await grace.locator('.palette').getByRole('button', { name: 'Sketchy comps', pressed: true }).waitFor();
  await grace.evaluate(() => qz_main.editorController?.saveProject());
  await expect
    .poll(async () => (await projects.getProjectInfoData(user.company, project.id)).data)
    .toContain('<fidelity>sketch</fidelity></settings>');
});
