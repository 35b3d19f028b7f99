/*
 * Tests a video that two people edit at once, and its export as a film and as a GIF. The first
 * test lets Ada and Grace change scenes in turn and reads the result in the window of the one who
 * did nothing, so it checks both that changes arrive and that nobody is moved to another scene.
 * The second puts music into the project, exports from Ada's window, examines the file with
 * ffprobe, and counts the things on Grace's board.
 */
import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { QZ_VideoMaker_ID } from '#editor/powerups/video/QZ_VideoMaker_ID.ts';
import { Hand } from './harness/Hand.ts';
import { openTogether } from './harness/open-together.ts';

const scene = (id: string, fill: string) => ({
  id,
  w: 1000,
  h: 1000,
  dur: 1,
  els: [{ id: `${id}-box`, type: 'shape', x: 100, y: 100, w: 300, h: 300, fill }],
});
const videoData = encodeDocument({ pages: [scene('first', '#ef4444'), scene('last', '#3b82f6')] });
const video = `<component type="QZ_VideoMaker_ID" eid="v" cid="v" x="20" y="20" w="400" h="428"><settings>
  <property name="videoData" type="String">${videoData}</property></settings></component>`;

/** Runs in a window: the colours of the scenes, and which of them shows. */
const seen = () => {
  const { document, page } = (qz_main.editorController?.page?.getComponentByCID('v') ?? {}) as Partial<QZ_VideoMaker_ID>;
  // Lies inside seen because evaluate sends just the function's own source to the window, where
  // helpers of this module do not exist. A scene without elements is called empty, which is how an
  // added scene is recognised.
  const name = ({ els }: { readonly els: readonly object[] }) => Reflect.get(els[0] ?? {}, 'fill') ?? 'empty';
  // For example '#ef4444 empty #3b82f6, #3b82f6': three scenes in order, and after the comma the
  // one on show.
  return `${document?.pages.map(name).join(' ')}, ${page && name(page)}`;
};

test('two people make one video: each stays in their own scene, and takes back only what they did', async () => {
  const { ada, grace } = await openTogether('Editor', [video]);
  const timelineOf = (window: typeof ada) => window.getByRole('region', { name: 'Timeline' });
  for (const window of [ada, grace]) {
    await window.evaluate(() => qz_main.editorController?.showBox({ x: 0, y: 0, width: 440, height: 460 }));
    await new Hand(window).doubleClick([300, 380]);
    await timelineOf(window).waitFor();
  }
  await timelineOf(ada)
    .getByRole('button', { name: /^Scene 2/ })
    .click();
  // Grace is still in the first scene, so hers lands between the two. Ada's scene moves from
  // second to third place and must stay on show, so what she sees cannot hang on its number.
  await timelineOf(grace).getByRole('button', { name: 'Add scene' }).click();
  await expect.poll(() => ada.evaluate(seen)).toBe('#ef4444 empty #3b82f6, #3b82f6');

  await timelineOf(ada).getByRole('button', { name: 'Scene', exact: true }).click();
  await ada.getByRole('menuitem', { name: 'Duplicate scene' }).click();
  await expect.poll(() => grace.evaluate(seen)).toBe('#ef4444 empty #3b82f6 #3b82f6, empty');
  // Grace's new scene is older than the copy but not Ada's doing: just the copy may go. Grace's
  // own undo then takes back hers, though Ada has made changes since.
  await ada.keyboard.press('Control+z');
  await expect.poll(() => grace.evaluate(seen)).toBe('#ef4444 empty #3b82f6, empty');
  await grace.keyboard.press('Control+z');
  await expect.poll(() => ada.evaluate(seen)).toBe('#ef4444 #3b82f6, #3b82f6');

  // Right after a click on a button the keys belong to the stage.
  await ada.keyboard.press('Home');
  await ada.keyboard.press('Space');
  // Neither key may change the scenes or lead to another one.
  await expect.poll(() => ada.evaluate(seen)).toBe('#ef4444 #3b82f6, #3b82f6');
  await timelineOf(ada).getByRole('button', { name: 'Play' }).waitFor();
});

/** A second of silence. */
function sound(): string {
  // At one byte a sample and one channel, 8000 is at once the sample rate, the bytes per second
  // and the length of the data, hence its three places in the header.
  const [rate, head] = [8000, Buffer.alloc(44)];
  head.write('RIFF');
  // RIFF counts what follows this field: 44 + 8000 bytes in all, less the first 8, is 8036.
  head.writeUInt32LE(36 + rate, 4);
  head.write('WAVEfmt ', 8);
  for (const [at, value] of [
    [16, 16],
    [24, rate],
    [28, rate],
    [40, rate],
  ] as const)
    head.writeUInt32LE(value, at);
  for (const [at, value] of [
    [20, 1],
    [22, 1],
    [32, 1],
    [34, 8],
  ] as const)
    head.writeUInt16LE(value, at);
  head.write('data', 36);
  // Samples of 8 bits are unsigned, so silence is 128 and not 0. Base64 makes it a plain string
  // that evaluate can hand to the window.
  return Buffer.concat([head, Buffer.alloc(rate, 128)]).toString('base64');
}

test('a video becomes a film with its music, and a GIF beside it that others see and one undo takes away', async () => {
  const { app, ada, grace } = await openTogether('Editor', [video]);
  // The music lies with the project.
  await ada.evaluate(async (file) => {
    const { editorController: editor } = qz_main;
    const library = await editor?.use('imageController');
    const wave = new File([Uint8Array.fromBase64(file)], 'music.wav', { type: 'audio/wav' });
    // addFiles gives a promise for each file, and the first must be fulfilled before its id can go
    // into the address below.
    const stored = await library?.addFiles([wave], ['file'])[0];
    const { company, id } = editor?.projectObj ?? {};
    const src = `/lattico/company/${company}/projects/${id}/images/${stored?.image.id}`;
    const maker = editor?.page?.getComponentByCID('v') as unknown as QZ_VideoMaker_ID;
    maker.changeVideo('setVideo', { music: { src, dur: 1, vol: 1, duck: false } });
    editor?.selectItems([maker]);
    void maker.openExportDialog();
  }, sound());
  const dialog = ada.getByRole('dialog', { name: 'Export video' });
  const press = (name: string) => dialog.getByRole('button', { name, exact: true }).click();
  await press('480');
  await press('Export');
  await dialog.getByText(/^Saved .*MB\)$/).waitFor();
  const film = join(app.profileFolder, 'downloads', 'Video.mp4');
  await expect.poll(() => existsSync(film)).toBe(true);
  // The frames are really decoded and counted. Without section names each stream is one line, such
  // as h264,60.
  const { stdout } = spawnSync('ffprobe', [
    '-v',
    'error',
    '-count_frames',
    '-show_entries',
    'stream=codec_name,nb_read_frames',
    '-of',
    'csv=p=0',
    film,
  ]);
  // Two scenes of a second each make 60 frames, so 30 a second. The number of sound frames is left
  // open.
  expect(`${stdout}`.trim().split('\n')).toEqual(['h264,60', expect.stringMatching(/^aac,/)]);

  await press('GIF');
  await press('Put on the board');
  await dialog.getByText(/^Placed /).waitFor();
  const things = () => grace.evaluate(() => qz_main.editorController?.page?.childComponents.data.length);
  await expect.poll(things).toBe(2);
  // The dialog has to go first, so that the undo reaches the board.
  await ada.keyboard.press('Escape');
  await ada.keyboard.press('Control+z');
  await expect.poll(things).toBe(1);
});
