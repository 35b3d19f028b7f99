/*
 * Tests how the studio has lines read while the video changes under it. open loads a video and
 * replaces askAI with one that holds each request in waiting until the test ends it, so the test
 * decides the order in which answers come. The lists of asked words then show which requests were
 * sent and when.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { designForm } from '#contract/powerups/design.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { OneStep } from '#editor/model/undo/OneStep.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import type { QZ_VideoMaker_ID } from '../QZ_VideoMaker_ID.ts';

/**
 * Spread into a vo, this makes a line that has a recording.
 */
const read = { src: 'https://example.com/read.mp3', dur: 1 };
const scene = (id: string, vo: object) => ({ id, w: 1920, h: 1080, els: [], vo });

async function open(...pages: object[]) {
  const waiting: { words: string; end(error?: string): void }[] = [];
  const askAI = (_cmd: string, { data }: { data: { prompt: string } }) =>
    new Promise((resolve, reject) => {
      const made = { data: { id: 'made.mp3', dur: 2, words: [] } };
      // Called with a message, end makes the request fail; called without one, it answers with the
      // sound.
      waiting.push({ words: data.prompt, end: (error) => (error ? reject(new Error(error)) : resolve(made)) });
    });
  const stored = storedPowerUp('QZ_VideoMaker_ID', 'videoData', designForm.write({ pages }), { w: 640, h: 388 });
  const { editor, powerUp: video } = await openPowerUp<QZ_VideoMaker_ID>(stored);
  const room = { isKept: () => false, checkCredits() {}, imageSync() {}, changeSync() {} };
  Object.assign(qz_main, { rtc: { ...room, askAI, socket: { connected: true } } });
  Object.assign(editor, { use: async () => ({ mayUpload: () => true }) });
  return { video, waiting, asked: () => waiting.map(({ words }) => words) };
}

test('two lines are read at a time, in their order, and one that cannot be read stops no other', async () => {
  const { video, waiting, asked } = await open(
    scene('a', { text: 'One' }),
    scene('b', { text: 'Read', said: 'Read', ...read }),
    scene('c', { text: 'Two, changed', said: 'Two', ...read }),
    scene('d', { text: 'Three' }),
    scene('e', { text: 'Four' }),
    scene('f', { text: 'Five' }),
  );
  const all = video.studio.readAll();
  // 'Read' is left out, as its recording says the same words. 'Two, changed' is asked for, as its
  // recording still says 'Two'.
  await expect.poll(asked).toEqual(['One', 'Two, changed']);
  // Scene a is being read already, so this is refused without a second request.
  expect(await video.studio.readScene('a')).toBe(false);
  // Somebody else has had it read.
  video.changeVideo('setVoice', { id: 'e', said: 'Four', ...read });
  // The failure frees one of the two readers, which goes on to 'Three'.
  waiting[0]?.end('The server is busy.');
  await expect.poll(asked).toHaveLength(3);
  waiting[1]?.end();
  // The reader that is free now skips 'Four', which has its recording by then, and takes 'Five'.
  await expect.poll(asked).toEqual(['One', 'Two, changed', 'Three', 'Five']);
  for (const { end } of waiting.slice(2)) end();
  await all;
  // The line that failed has nothing said, and the one set by hand keeps what it was given.
  expect(video.document?.pages.map(({ vo }) => vo?.said)).toEqual([undefined, 'Read', 'Two, changed', 'Three', 'Four', 'Five']);
});

test('nothing comes to a video that the user has taken back meanwhile', async () => {
  const { video, waiting, asked } = await open(scene('a', { text: 'Old' }));
  video.changeVideo('setScene', { id: 'a', vo: { text: 'New' } });
  // Kept after the change to 'New', for comparison once it is redone.
  const [before, page] = [video.videoData, video.onPage];
  const all = video.studio.followGeneration(new OneStep(page?.undo.at(-1)), 'A waltz');
  await expect.poll(asked).toEqual(['New', 'A waltz']);
  // Undone while both requests are still open, so their answers arrive for a state that is gone.
  QZ_ChangeManager.execUndo();
  for (const { end } of waiting) end();
  await all;
  expect(video.document).toMatchObject({ pages: [{ vo: { text: 'Old' } }] });
  expect(video.document?.video?.music).toBeUndefined();
  QZ_ChangeManager.execRedo();
  // Redoing brings back exactly what was there, without the voice or the music.
  expect(video.videoData).toBe(before);
});
