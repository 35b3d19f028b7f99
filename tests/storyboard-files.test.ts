/*
 * Takes a storyboard through a shared project with two editors, and through a project kept in a
 * local file, to see that its frames leave as files. Both tests place the same component, whose
 * frames sit encoded in one of its properties, and store one generated picture under the name that
 * the first frame refers to. Both end in checkFiles, which exports through the dialog and reads
 * the results from the downloads folder of the profile. The tools pdftotext and pdfimages must be
 * installed for that.
 */
import { execFileSync } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { unzipSync } from 'fflate';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { ProjectFolder } from '#app/files/ProjectFolder.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { pageXML } from './harness/open-project.ts';
import { openTogether } from './harness/open-together.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';
import type { Application } from './harness/start-application.ts';

/**
 * Only the first frame has a cover, so the export of pictures must pass over the second. The
 * asterisks in the description let the PDF show whether they are read as markup.
 */
const frames = [
  { id: 'a', title: 'The harbor', description: 'Rain on **dark** water.', coverType: 'image', coverFileID: 'harbor' },
  { id: 'b', title: 'The pier' },
];
const story = { scenes: [{ id: 's', title: 'Main Story', frames }], settings: { boardTitle: 'The last ferry' } };
const board = `<component type="QZ_StoryBoard_ID" eid="k" cid="k" x="20" y="60" w="1000" h="480">
  <settings><property name="storyboardData" type="String">${encodeDocument(story)}</property></settings></component>`;
/**
 * Its size is looked for again after the export: 320 wide in the ZIP, 320 by 180 in the PDF.
 */
const picture = await sharp({ create: { width: 320, height: 180, channels: 3, background: '#2a6f97' } })
  .png()
  .toBuffer();

const button = (window: Page, name: string) => window.getByRole('button', { name, exact: true }).first();
const titles = (window: Page) => window.locator('.storyboard h3').allTextContents();

test('a script comes behind the frames in which a co-editor writes, and all leaves as a PDF and as pictures', async () => {
  const { app, ada, grace, user, project } = await openTogether('Editor', [board], { QZ_AI: 'off' });
  const file = { project: project.id, uid: 'harbor', filename: 'harbor.png', mime: 'image/png' };
  await (await app.service()).upload(user, 'upload', file, new Uint8Array(picture));
  await grace.locator('#k').dblclick({ position: { x: 500, y: 20 } });
  await grace.getByText('The pier').click();
  // The title is left half written and unconfirmed, so that the import arrives while the field is
  // open.
  await grace.getByRole('textbox', { name: 'Title' }).fill('The old');

  await ada.locator('#k').click({ position: { x: 500, y: 20 } });
  await button(ada, 'Import script').click();
  await ada.getByRole('tab', { name: 'Samples' }).click();
  await ada.getByRole('button', { name: /^Screenplay/ }).click();
  await ada.getByText('Found 11 frames').waitFor();
  await photograph(ada, 'import');
  await button(ada, 'Import').click();
  // The 2 frames from the start and the 11 found in the sample.
  await expect.poll(() => titles(grace)).toHaveLength(13);
  // Goes on in the same field without filling it anew, so the title only becomes "The old pier" if
  // the import left the words alone.
  await grace.getByRole('textbox', { name: 'Title' }).pressSequentially(' pier');
  await grace.keyboard.press('Enter');
  await expect.poll(() => titles(ada)).toContain('The old pier');
  await photograph(ada, 'imported');
  // One undo by Ada takes back all 11 frames and leaves Grace's title, though it was changed after
  // the import.
  await ada.keyboard.press('Control+z');
  await expect.poll(() => titles(grace)).toEqual(['The harbor', 'The old pier']);
  await checkFiles(app, ada);
});

test('a storyboard in a local file leaves with its pictures too', async () => {
  const app = await shareApplication({ signedIn: true });
  const [dashboard] = app.pages as [Page];
  const path = join(app.profileFolder, 'Ferry.wire');
  const folder = await ProjectFolder.create(app.profileFolder);
  await folder.create('ferry', '<qzproject><page eid="a" pageName="Start"></page></qzproject>');
  // The file is named after the eid of the page, and the picture below after the coverFileID.
  await folder.write('pages/a.xml', pageXML([board]));
  await folder.write('images/harbor', picture);
  await folder.save(path);
  await app.answer('showOpenDialog', [path]);
  await app.ask(dashboard, 'showOpenDialog');
  await app.ask(dashboard, 'openWindow', `editor.html?${new URLSearchParams({ file: path })}`);
  const editor = await app.page('editor');
  await editor.locator('#k').click({ position: { x: 500, y: 20 } });
  await checkFiles(app, editor);
});

async function checkFiles(app: Application, window: Page): Promise<void> {
  const downloaded = (name: string) => join(app.profileFolder, 'downloads', name);
  await window.getByRole('complementary').getByRole('button', { name: 'Export', exact: true }).click();
  await window.getByRole('menuitem', { name: 'More formats…' }).click();
  const dialog = window.getByRole('dialog', { name: 'Export storyboard' });
  await photograph(window, 'export');
  await dialog.getByRole('button', { name: /^Pictures/ }).click();
  await dialog.getByText('Images exported successfully!').waitFor();
  // The message may come before the file does; a failed read counts as undefined, so the poll goes
  // on.
  await expect.poll(() => readFile(downloaded('storyboard_images.zip')).catch(() => undefined)).toBeDefined();
  const pictures = unzipSync(await readFile(downloaded('storyboard_images.zip')));
  expect(Object.keys(pictures)).toEqual(['001 The harbor.png']);
  expect((await sharp(pictures['001 The harbor.png']).metadata()).width).toBe(320);

  await dialog.getByRole('button', { name: /^PDF/ }).click();
  await dialog.getByText('PDF exported successfully!').waitFor();
  const pdf = downloaded('storyboard_export.pdf');
  await expect.poll(() => readFile(pdf).catch(() => undefined)).toBeDefined();
  // The flag s lets the dots run across lines, so only the order counts: board title, frame title,
  // then the description without its asterisks.
  expect(execFileSync('pdftotext', ['-layout', pdf, '-'], { encoding: 'utf8' })).toMatch(/The last ferry.*The harbor.*Rain on dark water/s);
  expect(execFileSync('pdfimages', ['-list', pdf], { encoding: 'utf8' })).toMatch(/ 320 +180 /);
  await window.keyboard.press('Escape');
}
