/*
 * Tests the pictures made of a video: the times at which a scene is looked at, the sheets for an
 * agent, and the picture and film of a template. The first test only compares numbers, while the
 * two after it decode real images and so need a browser. The last one would hang if two waiting
 * calls of `otherWork` blocked each other.
 */
import { expect, test } from 'vitest';
import { otherWork } from '#common/utils/other-work.ts';
import { readVideo } from '#contract/powerups/video.ts';
import { contactSheet, sheetTimes } from './contact-sheet.ts';
import { templateMedia } from './template-media.ts';

/**
 * A page with one element whose entrance ends at `end`, or an empty page for 0. The cast lets this
 * fragment pass as a whole page.
 */
const entrance = (end: number) => ({ els: end ? [{ anim: { in: { fx: 'fade', at: end - 0.5, dur: 0.5 } } }] : [] }) as never;

// The second time is 0.05 s after the entrance or the transition, whichever ends later: 1.2 gives
// 1.25, and a transition of 2 gives 2.05. A scene of 0.2 s caps it at 0.15.
test.each([
  [{ dur: 3 }, 1.2, [0.4, 1.25, 2.9]],
  [{ dur: 3, trans: { fx: 'fade', dur: 0.8 } }, 1.2, [0.4, 1.25, 2.9]],
  [{ dur: 3, trans: { fx: 'fade', dur: 2 } }, 1.2, [1, 2.05, 2.9]],
  [{ dur: 0.2 }, 1, [0.075, 0.15, 0.1]],
  [{ dur: 0.2 }, 0, [0.025, 0.05, 0.1]],
])('a scene of %o whose things have come by %d s is looked at when it arrives, stands and leaves', (scene, end, times) => {
  // The scene starts at 10 s, which shows that the times found count from the start of the video.
  const found = sheetTimes(entrance(end), { t0: 10, ...scene }).map(({ t }) => t - 10);
  for (const [index, time] of times.entries()) expect(found[index]).toBeCloseTo(time);
});

const scene = (fill: string) => ({ w: 640, h: 360, dur: 0.5, bg: fill, els: [] });
const sizeOf = async (base64: string, type: string) => {
  const { width, height } = await createImageBitmap(new Blob([Uint8Array.fromBase64(base64)], { type }));
  return [width, height];
};

test('an agent sees each scene of a video, and is told of those that it does not', async () => {
  const video = readVideo({ pages: Array.from({ length: 18 }, (_, index) => scene(index % 2 ? '#ff0000' : '#0000ff')) });
  const { images, note } = await contactSheet(video, new AbortController().signal);
  expect(note).toMatch(/you meant to make\. Only the first 16 of 18 scenes are shown\.$/);
  expect(await Promise.all(images.map(({ data }) => sizeOf(data, 'image/jpeg')))).toEqual(Array(4).fill([1248, 1040]));
});

test('a template of a video has its picture and a film that plays', async () => {
  const shares: number[] = [];
  const { signal } = new AbortController();
  const media = await templateMedia(readVideo({ pages: [scene('#ff0000')] }), (share) => shares.push(share), signal);
  expect(await sizeOf(media.picture ?? '', 'image/png')).toEqual([640, 360]);
  // An MP4 file has the name of its first box, `ftyp`, in bytes 4 to 7.
  expect(new TextDecoder().decode(Uint8Array.fromBase64(media.preview ?? '').slice(4, 8))).toBe('ftyp');
  // Equal to its own sorted copy, so the progress never went back.
  expect(shares).toEqual(shares.toSorted((one, other) => one - other));
  expect(await templateMedia(undefined, () => {}, signal)).toEqual({ error: 'This video is empty.' });
});

test('two that draw at the same time both go on', async () => {
  await otherWork();
  await Promise.all([otherWork(), otherWork()]);
});
