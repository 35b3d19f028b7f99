import { expect, test, vi } from 'vitest';
import { canViewPictures, loadFramePalette, loadsCSS, loadsScripts, viewPictures } from './loading.ts';

const address = (text: string, type: string) => URL.createObjectURL(new Blob([text], { type }));

test('a script runs once, also when it is asked for while it loads', async () => {
  const script = address('globalThis.runs = (globalThis.runs ?? 0) + 1', 'text/javascript');
  await Promise.all([loadsScripts([script]), loadsScripts([script])]);
  await loadsScripts([script, script]);
  await loadsScripts([]);
  expect(Reflect.get(globalThis, 'runs')).toBe(1);
});

test('a failed script is fetched again, a failed style sheet is not', async () => {
  const missing = 'blob:missing';
  for (const _attempt of [1, 2]) await expect(loadsScripts([missing])).rejects.toThrow('Could not load');
  await expect(loadsCSS([missing])).rejects.toThrow('Could not load');
  await loadsCSS([missing]);
  expect(document.querySelectorAll(`link[href="${missing}"]`)).toHaveLength(1);
});

test('a style sheet applies once it has loaded', async () => {
  await loadsCSS([address('body { color: rgb(1, 2, 3) }', 'text/css').slice('blob:'.length)], 'blob:');
  expect(getComputedStyle(document.body).color).toBe('rgb(1, 2, 3)');
});

test('pictures open in the viewer of the page that has one', async () => {
  globalThis.qz_main = {} as QZ_Main;
  expect(canViewPictures()).toBe(false);
  await viewPictures([{ src: 'a.png' }]);
  await expect(loadFramePalette()).rejects.toThrow();

  const open = vi.fn();
  const loadPictureViewer = vi.fn().mockRejectedValueOnce(new Error('offline')).mockResolvedValue({ QZ_PictureViewer: { open } });
  qz_main.loadPictureViewer = loadPictureViewer;
  expect(canViewPictures()).toBe(true);
  await viewPictures([]);
  expect(loadPictureViewer).not.toHaveBeenCalled();
  await viewPictures([{ src: 'a.png' }]);
  await viewPictures([{ src: 'a.png' }]);
  expect(open.mock.calls).toEqual([[[{ src: 'a.png' }], 0]]);
});
