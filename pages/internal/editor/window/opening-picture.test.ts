import { expect, onTestFinished, test } from 'vitest';
import '#styles/index.css';
import { beginWithMark, beginWithPicture, endPicture } from './opening-picture.ts';

test('what covers a window until it is whole has the theme that the user chose', () => {
  onTestFinished(() => document.body.removeAttribute('data-theme'));
  beginWithMark();
  beginWithPicture();
  const covers = [...document.querySelectorAll('.qz-starting, .editor-opening')];
  expect(covers).toHaveLength(2);
  for (const theme of ['light', 'dark']) {
    document.body.dataset.theme = theme;
    expect(covers.map((cover) => getComputedStyle(cover).colorScheme)).toEqual([theme, theme]);
  }
  endPicture();
  expect(covers.some((cover) => cover.isConnected)).toBe(false);
});
