/*
 * Checks how the studio has the lines of a video read, with an AI call that the test itself
 * answers. Each request waits in a list until the test ends it, with or without an error, so the
 * order and the number of open requests can be seen at any moment.
 */
import '../../../../../styles/index.css';
import { expect, test } from 'vitest';
import { designForm } from '../../../../../../contract/powerups/design.ts';
import { openPowerUp, storedPowerUp } from '../../../testing/open-power-up.ts';
import type { QZ_VideoMaker_ID } from './QZ_VideoMaker_ID.ts';

const read = { src: 'https://example.com/read.mp3', dur: 1 };
/**
 * A line counts as read when it has a recording and its said equals its text. So b is skipped, and
 * c is read again because its text has changed.
 */
const scene = (id: string, vo: object) => ({ id, w: 1920, h: 1080, els: [], vo });

test('two lines are read at a time, in their order, and one that cannot be read stops no other', async () => {
  const waiting: { words: string; end(error?: string): void }[] = [];
  const askAI = (_cmd: string, { data }: { data: { prompt: string } }) =>
    new Promise((resolve, reject) => {
      const made = { data: { id: 'made.mp3', dur: 2, words: [] } };
      waiting.push({ words: data.prompt, end: (error) => (error ? reject(new Error(error)) : resolve(made)) });
    });
  const pages = [
    scene('a', { text: 'One' }),
    scene('b', { text: 'Read', said: 'Read', ...read }),
    scene('c', { text: 'Two, changed', said: 'Two', ...read }),
    scene('d', { text: 'Three' }),
    scene('e', { text: 'Four' }),
  ];
  const stored = storedPowerUp('QZ_VideoMaker_ID', 'videoData', designForm.write({ pages }), { w: 640, h: 388 });
  const { editor, powerUp: video } = await openPowerUp<QZ_VideoMaker_ID>(stored);
  const room = { isKept: () => false, checkCredits() {}, imageSync() {}, changeSync() {} };
  Object.assign(qz_main, { rtc: { ...room, askAI, socket: { connected: true } } });
  Object.assign(editor, { use: async () => ({ mayUpload: () => true }) });
  const asked = () => waiting.map(({ words }) => words);
  const all = video.studio.readAll();
  await expect.poll(asked).toEqual(['One', 'Two, changed']);
  // The line of a is still being read, so a second request for it is refused, and its words do not
  // turn up twice in the list.
  expect(await video.studio.readScene('a')).toBe(false);
  // The failure frees a place and Three is asked for; ending the second request then lets Four in.
  waiting[0]?.end('The server is busy.');
  await expect.poll(asked).toHaveLength(3);
  waiting[1]?.end();
  await expect.poll(asked).toEqual(['One', 'Two, changed', 'Three', 'Four']);
  for (const { end } of waiting.slice(2)) end();
  await all;
  // The scene that failed has no said, and the others hold the words that were read.
  expect(video.document?.pages.map(({ vo }) => vo?.said)).toEqual([undefined, 'Read', 'Two, changed', 'Three', 'Four']);
});
