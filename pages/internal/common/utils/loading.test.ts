/*
 * Checks that pictures open only where the page can load a viewer, and that an empty list loads
 * nothing.
 */
import { expect, test, vi } from 'vitest';
import { canViewPictures, viewPictures } from './loading.ts';

test('pictures open in the viewer of the page that has one', async () => {
  globalThis.qz_main = {} as QZ_Main;
  expect(canViewPictures()).toBe(false);
  await viewPictures([{ src: 'a.png' }]);

  const open = vi.fn();
  const loadPictureViewer = vi.fn().mockRejectedValueOnce(new Error('offline')).mockResolvedValue({ QZ_PictureViewer: { open } });
  qz_main.loadPictureViewer = loadPictureViewer;
  expect(canViewPictures()).toBe(true);
  await viewPictures([]);
  expect(loadPictureViewer).not.toHaveBeenCalled();
  // This load is rejected and opens nothing; the next call loads anew, so `open` is called just
  // once.
  await viewPictures([{ src: 'a.png' }]);
  await viewPictures([{ src: 'a.png' }]);
  expect(open.mock.calls).toEqual([[[{ src: 'a.png' }], 0]]);
});
