/*
 * Sets the animations of a self-playing SVG to given times and compares the picture with the
 * preview.
 */
import { beforeAll, expect, test } from 'vitest';
import { animatedSvg } from './animated.ts';
import { differencesFrom, loadNeeds, video } from './every-motion.ts';

beforeAll(loadNeeds);

test('an SVG that plays by itself looks as the preview does at any time', async () => {
  const holder = document.createElement('div');
  holder.innerHTML = animatedSvg(video, { prefix: 'own' });
  const svg = holder.firstElementChild as SVGSVGElement;
  const different = await differencesFrom(svg, 0.008, (time) => {
    for (const animation of svg.getAnimations({ subtree: true })) {
      // Paused first, so the picture stands still while it is captured; the time is in
      // milliseconds, so 1.5 seconds becomes 1500.
      animation.pause();
      animation.currentTime = time * 1000;
    }
  });
  expect(different).toEqual({});
});
