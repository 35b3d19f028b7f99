/*
 * Opens one project in two instances of the application, the second using the first one's service,
 * and checks that icons and fonts chosen in one window show up in the other. Changes are made in
 * one and, apart from a message about a refused file, read in two. They begin only after the
 * connection is shared.
 */
import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { Hand } from './harness/Hand.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { shareApplication } from './harness/share-application.ts';

const button = '<component type="QZ_Button2" eid="a" cid="a" x="60" y="60" w="160" h="40"></component>';

test('a co-editor sees a placed icon, a web font, and an uploaded font until it is deleted', async () => {
  const app = await shareApplication();
  const { editor: one, user, project } = await openProject(app, [button]);
  const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const two = await openEditor(second, user, project);
  await one.waitForFunction(() => qz_main.rtc?.isShared);
  /** The family that the co-editor draws the button in, once a face of it has loaded. */
  const drawnFont = () =>
    two.evaluate(() => {
      // The computed value is a list of families; the first is the wanted one. Quotes are removed
      // on both sides, as either may carry them.
      const family = getComputedStyle(document.querySelector('#a .kind-frame') as Element)
        .fontFamily.split(',')[0]
        ?.replaceAll('"', '');
      // Gives false until a face has loaded, so the poll goes on. The family name alone would show
      // that the style arrived, but not the font.
      return [...document.fonts].some((face) => face.family.replaceAll('"', '') === family && face.status === 'loaded') && family;
    });
  const expectFont = (family: string) => expect.poll(drawnFont).toBe(family);

  await one.getByRole('button', { name: 'Icons', exact: true }).click();
  await one.getByLabel('Search icons').fill('rocket');
  await one.getByRole('button', { name: 'Rocket', exact: true }).click();
  await two.locator('.qzWFCompCls svg[width="24"] path').last().waitFor();

  await new Hand(one).click([100, 80]);
  await one.getByLabel('Font family').click();
  await one.getByRole('tab', { name: 'Web' }).click();
  await one.getByRole('button', { name: 'Oswald' }).click();
  await expectFont('Oswald');

  await one.getByLabel('Font family').click();
  // The wait starts before the click, or the event could be missed.
  const chooser = one.waitForEvent('filechooser');
  await one.getByRole('button', { name: 'Upload font' }).click();
  const buffer = await readFile('node_modules/@fontsource/pacifico/files/pacifico-latin-400-normal.woff2');
  // The second file has the name and type of a font but not its content. It is refused while the
  // first is still accepted.
  await (await chooser).setFiles([
    { name: 'Our brand.woff2', mimeType: 'font/woff2', buffer },
    { name: 'notes.ttf', mimeType: 'font/ttf', buffer: Buffer.from('no font') },
  ]);
  await one.getByText('notes.ttf: This file is no font.').waitFor();
  await one.getByRole('button', { name: 'Our brand.woff2', exact: true }).click();
  await expectFont('Our brand.woff2');

  await one.getByLabel('Font family').click();
  await one.getByRole('button', { name: 'Delete Our brand.woff2' }).click();
  await one.getByRole('button', { name: 'Delete', exact: true }).click();
  await expectFont('Source Sans Pro');
});
