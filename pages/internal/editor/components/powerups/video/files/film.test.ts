/*
 * Draws single frames with the raster that films are made with and compares them with the moving
 * preview at many times, where up to 0.8 percent of the pixels may differ.
 */
import { beforeAll, expect, test } from 'vitest';
import { differencesFrom, h, loadNeeds, video, w } from '../motion/every-motion.ts';
import { QZ_VideoRaster } from './QZ_VideoRaster.ts';

beforeAll(loadNeeds);

test('a frame of a film looks as the preview does at that time', async () => {
  const raster = new QZ_VideoRaster(video, { scale: 1 });
  await raster.prepare();
  const canvas = Object.assign(document.createElement('canvas'), { width: w, height: h });
  const frame = new OffscreenCanvas(w, h);
  const different = await differencesFrom(canvas, 0.008, async (time) => {
    await raster.frame(frame, time);
    const pen = canvas.getContext('2d') as CanvasRenderingContext2D;
    // Without this the frame before would show through wherever the new one is transparent.
    pen.clearRect(0, 0, w, h);
    pen.drawImage(frame, 0, 0);
  });
  raster.release();
  expect(different).toEqual({});
});
