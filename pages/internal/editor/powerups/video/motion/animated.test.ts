/*
 * Checks that the self-playing SVG and the preview, which is set to a time by hand, show the same
 * picture of one video. Both stand side by side in one holder, so a single screenshot takes them
 * at the same moment and is then cut in half for the pixel comparison. The animations are paused
 * first and then moved to each tested time together with the preview.
 */
import pixelmatch from 'pixelmatch';
import { beforeAll, expect, test } from 'vitest';
import { page as screen } from 'vitest/browser';
import { MovingPicture } from '../MovingPicture.ts';
import { animatedSvg } from './animated.ts';
import { everyMotionVideo, h, loadNeeds, w } from './every-motion.fixture.ts';
import { scenes, total } from './scenes.ts';

beforeAll(loadNeeds);

/** What the two halves of an element show. The window of a test may be drawn smaller than it is. */
async function halvesOf(element: HTMLElement): Promise<[ImageData, ImageData]> {
  const base64 = await screen.screenshot({ element, save: false });
  const picture = Object.assign(new Image(), { src: `data:image/png;base64,${base64}` });
  await picture.decode();
  // The size comes from the screenshot and not from `w` and `h`, so the cut stays in the middle at
  // any scale.
  const [width, height] = [picture.width / 2, picture.height];
  const pen = new OffscreenCanvas(2 * width, height).getContext('2d') as OffscreenCanvasRenderingContext2D;
  pen.drawImage(picture, 0, 0);
  return [pen.getImageData(0, 0, width, height), pen.getImageData(width, 0, width, height)];
}

test('an SVG that plays by itself looks as the preview does at any time', async () => {
  const holder = document.createElement('div');
  holder.style.cssText = `position:fixed;inset:0 auto auto 0;display:flex;width:${2 * w}px;height:${h}px;background:#fff`;
  holder.innerHTML = animatedSvg(everyMotionVideo, { prefix: 'own' });
  const picture = new MovingPicture();
  Object.assign(picture.svg.style, { width: `${w}px`, height: `${h}px` });
  holder.append(picture.svg);
  document.body.append(holder);
  const animations = holder.getAnimations({ subtree: true });
  for (const animation of animations) animation.pause();

  const different: Record<string, number> = {};
  const length = total(everyMotionVideo);
  // Takes the middle of each of 57 equal parts: for 57 seconds that is 0.5, 1.5 and so on up to
  // 56.5, never the very start or end.
  const anyTimes = Array.from({ length: 57 }, (_, index) => ((index + 0.5) * length) / 57);
  const afterTransitions = scenes(everyMotionVideo).flatMap(({ t0, trans }) => (trans ? t0 + trans.dur + 0.005 : []));
  const differenceAt = async (time: number): Promise<number> => {
    // Animations count in milliseconds, the video in seconds.
    for (const animation of animations) animation.currentTime = time * 1000;
    picture.show(everyMotionVideo, time);
    const [own, other] = await halvesOf(holder);
    return pixelmatch(own.data, other.data, undefined, own.width, own.height, { threshold: 0.15 }) / (own.width * own.height);
  };
  for (const time of [...anyTimes, ...afterTransitions]) {
    // Starting at 1 forces the first attempt; the later ones run only while more than 0.8% of the
    // pixels differ.
    let share = 1;
    // Text that lies halfway between two pixels is drawn on either one, and a cut may come half a millisecond late: neither lasts.
    for (const later of [0, 0.003, 0.007]) if (share > 0.008) share = await differenceAt(time + later);
    // In percent with two decimals: a share of 0.01234 is noted as 1.23.
    if (share > 0.008) different[time.toFixed(3)] = Math.round(share * 1e4) / 100;
  }
  holder.remove();
  expect(different).toEqual({});
});
