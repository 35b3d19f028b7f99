import { expect, test, vi } from 'vitest';
import { QZ_PictureViewer as viewer } from './QZ_PictureViewer.ts';

const src = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>';
const press = (key: string) => document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
const part = (selector: string) => document.querySelector<HTMLElement>(`.picture-viewer ${selector}`);

test('what has no safe address is left out; the arrow keys step, and the page hears no key', () => {
  viewer.open([null, { src: 'javascript:alert(1)' }]);
  expect(viewer.isOpen()).toBe(false);
  const heard = vi.fn();
  addEventListener('keydown', heard);
  viewer.open([{ src, name: 'One' }, {}, { fallback: src, name: 'Two', href: 'javascript:alert(1)' }], 9);
  expect([part('b')?.textContent, part('a')]).toEqual(['Two', null]);
  press('ArrowLeft');
  expect(part('b')?.textContent).toBe('One');
  part('figcaption')?.click();
  expect(viewer.isOpen()).toBe(true);
  press('Escape');
  expect([viewer.isOpen(), heard.mock.calls.length]).toEqual([false, 0]);
});

test('a picture that fails gives way to its fallback, and an action runs after the viewer has closed', async () => {
  const run = vi.fn(() => viewer.isOpen());
  viewer.open([{ src: 'data:image/png,', fallback: src, action: { label: 'Add to board', run } }]);
  await expect.poll(() => part('img')?.getAttribute('src')).toContain('svg');
  part('.is-main')?.click();
  expect(run).toHaveReturnedWith(false);
});
