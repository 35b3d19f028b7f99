/*
 * Checks on a test editor that the panel ends for good once something is drawn, and that following
 * the view does not make it redraw itself endlessly.
 */
import { nothing } from 'lit';
import { expect, test, vi } from 'vitest';
import { followers } from '../../model/render-queue.ts';
import { nextFrame } from '../../testing/canvas-at-hand.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { FirstSteps } from './FirstSteps.ts';

test('the panel is over once something is drawn, also when that goes again', async () => {
  const { editor } = await openTestEditor({ a: '' });
  const steps = new FirstSteps(editor);
  steps.start();
  expect(steps.draw()).not.toBe(nothing);
  const component = await editor.createComponent('QZ_Rectangle2', 10, 10);
  // The end comes with a later draw, so the test waits for it. Removing the component sooner could
  // leave nothing for hasBegun to see.
  await expect.poll(() => followers.has(steps)).toBe(false);
  if (component) editor.page?.removeComponent(component.eid);
  expect([editor.page?.childComponents.size(), steps.draw()]).toEqual([0, nothing]);
});

test('while nobody does anything, nothing is drawn anew', async () => {
  const { editor } = await openTestEditor({ a: '' });
  const steps = new FirstSteps(editor);
  // Stands in for the view and calls draw() as the canvas would, so a loop between drawing and
  // following would show in the count.
  const renderNow = vi.fn(() => void steps.draw());
  editor.view = { renderNow };
  steps.start();
  await expect.poll(() => renderNow.mock.calls.length).toBeGreaterThan(0);
  const before = renderNow.mock.calls.length;
  for (let count = 0; count < 5; count++) await nextFrame();
  expect(renderNow.mock.calls.length - before).toBeLessThan(3);
});
