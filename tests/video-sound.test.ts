/*
 * Gives the second scene of a video a voice and the whole video music, checks that the other
 * person's window has both, then exports the film and measures its sound. A test service stands in
 * for the media service, so its settings must be there before the windows open. What Grace's
 * window says about the voice also tells where to listen in the file: ffmpeg compares the loudness
 * of filtered stretches before and during the line.
 */
import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { QZ_VideoMaker_ID } from '#editor/powerups/video/QZ_VideoMaker_ID.ts';
import { startTestMedia, tone } from '#service/ai/media/startTestMedia.ts';
import { Hand } from './harness/Hand.ts';
import { openTogether } from './harness/open-together.ts';

/**
 * What is in more replaces the 3 seconds, as it is spread after them, but cannot replace els,
 * which come later. The last scene thus lasts 4 seconds.
 */
const scene = (id: string, fill: string, more = {}) => ({
  id,
  w: 1000,
  h: 1000,
  dur: 3,
  ...more,
  els: [{ id: `${id}-box`, type: 'shape', x: 100, y: 100, w: 300, h: 300, fill }],
});
const videoData = encodeDocument({ pages: [scene('first', '#ef4444'), scene('last', '#3b82f6', { dur: 4 })] });
const video = `<component type="QZ_VideoMaker_ID" eid="v" cid="v" x="20" y="20" w="400" h="428"><settings>
  <property name="videoData" type="String">${videoData}</property></settings></component>`;

/** Runs in a window: what the video has to be heard. */
const heard = () => {
  const { document } = (qz_main.editorController?.page?.getComponentByCID('v') ?? {}) as Partial<QZ_VideoMaker_ID>;
  return { voice: document?.pages[1]?.vo, music: document?.video?.music, captions: document?.video?.captions };
};

/** How loud a part of a film is after a filter, in decibels. */
function loudness(film: string, from: number, seconds: number, filter: string): number {
  // The result of volumedetect goes to stderr as information, so ffmpeg must not be told to be
  // quiet here. If no mean_volume is found the result is NaN, and the comparisons below fail
  // rather than pass by accident.
  const options = ['-ss', `${from}`, '-t', `${seconds}`, '-i', film, '-af', `${filter},volumedetect`, '-f', 'null', '-'];
  const { stderr } = spawnSync('ffmpeg', options);
  return Number(/mean_volume: (-?[\d.]+)/.exec(`${stderr}`)?.[1]);
}

test('a line is read aloud for everybody, and in the film it is heard where it was written, over lower music', async () => {
  const media = await startTestMedia();
  onTestFinished(() => media.close());
  const { app, ada, grace } = await openTogether('Editor', [video], media.settings);
  // The box holds the whole component, which reaches from 20 to 420 across and from 20 to 448
  // down.
  await ada.evaluate(() => qz_main.editorController?.showBox({ x: 0, y: 0, width: 440, height: 460 }));
  await new Hand(ada).doubleClick([300, 380]);
  const timeline = ada.getByRole('region', { name: 'Timeline' });
  await timeline.getByRole('button', { name: /^Scene 2/ }).click();
  await ada.getByRole('toolbar', { name: 'Video tools' }).getByRole('button', { name: 'Background' }).click();
  const line = ada.getByRole('textbox', { name: 'Voiceover' });
  await line.fill('Good morning everybody, and welcome to our fair.');
  await ada.getByRole('button', { name: 'Read it', exact: true }).click();
  await ada.getByText(/^Read in [\d.]+ s/).waitFor();
  await ada.getByRole('textbox', { name: 'Music' }).fill('A high note');
  await ada.getByRole('button', { name: 'Make it with AI' }).click();
  await ada.getByRole('button', { name: 'Remove music' }).waitFor();
  await ada.getByRole('button', { name: 'Music from a file…' }).click();
  // Listening starts before the click that opens the chooser; started afterwards, it could miss
  // the event.
  const choosing = ada.waitForEvent('filechooser');
  const library = ada.getByRole('dialog', { name: 'Choose music' });
  await library.getByRole('button', { name: 'Upload', exact: true }).click();
  await (await choosing).setFiles({ name: 'song.mp3', mimeType: 'audio/mpeg', buffer: tone(2000, 5) });
  await library.waitFor({ state: 'hidden' });
  await ada.getByRole('switch', { name: 'Captions' }).click();
  await expect
    .poll(() => grace.evaluate(heard))
    .toMatchObject({ voice: { said: expect.stringMatching(/^Good/) }, music: { name: 'song.mp3', vol: 0.5 }, captions: true });

  // Other words than those read must bring the notice. The old words are then put back, so the
  // film is exported with a script that fits its voice.
  await line.fill('Good evening.');
  await ada.getByText('The script changed since it was read.').waitFor();
  await line.fill('Good morning everybody, and welcome to our fair.');
  await ada.getByRole('button', { name: 'Read again' }).waitFor();
  await line.blur();

  await ada.evaluate(() => {
    const maker = qz_main.editorController?.page?.getComponentByCID('v') as unknown as QZ_VideoMaker_ID;
    // The promise is not awaited, so that evaluate returns and the test can go on to press buttons
    // in the dialog.
    void maker.openExportDialog();
  });
  const dialog = ada.getByRole('dialog', { name: 'Export video' });
  await dialog.getByRole('button', { name: '480', exact: true }).click();
  await dialog.getByRole('button', { name: 'Export', exact: true }).click();
  await dialog.getByText(/^Saved .*MB\)$/).waitFor();
  const film = join(app.profileFolder, 'downloads', 'Video.mp4');
  // The dialog's message alone does not prove that the file lies in the folder.
  await expect.poll(() => existsSync(film)).toBe(true);
  const { at = 0 } = (await grace.evaluate(heard)).voice ?? {};
  // The voice belongs to the second scene, and the first lasts 3 seconds. With at 0 the line
  // starts at 3 s, and the stretches compared are 2.5 to 3 s and 3 to 5 s.
  const start = 3 + at;
  // The note is at 2000 Hz, and most of a voice below 900.
  const [voice, note] = ['lowpass=f=900', 'bandpass=f=2000:width_type=h:w=30'].map((filter) => `${filter},${filter}`) as [string, string];
  // Each filter is applied twice to cut more steeply. Before the line there is just the note,
  // which the low pass mostly removes, so the difference comes from the voice.
  expect(loudness(film, start, 2, voice) - loudness(film, start - 0.5, 0.5, voice)).toBeGreaterThan(15);
  // The note from 1 to 2.5 s, where nobody speaks, against the note under the voice. A drop of 9
  // to 14 dB leaves roughly a third to a fifth of its amplitude: clearly lower, but not silent.
  const lower = loudness(film, 1, 1.5, note) - loudness(film, start, 2, note);
  expect(lower).toBeGreaterThan(9);
  expect(lower).toBeLessThan(14);
});
