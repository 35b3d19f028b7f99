/*
 * Applies one theme to two boxes in turn, with the service replaced by fixed answers. It checks
 * the look, what must stay, the undo steps and the number of requests.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { page as screen } from 'vitest/browser';
import type { QZ_Rectangle2 } from '../../components/shapes/QZ_Rectangle2.ts';
import { canvasAtHand } from '../../testing/canvas-at-hand.ts';
import { fakeService } from '../../testing/fake-service.ts';
import { themes } from './feature.ts';

test('a theme gives its look and nothing else, in one step, and is fetched once', async () => {
  // The text here, and the x of 900 below, are there to be ignored: the box must keep "Mine" and
  // 0.
  const properties = '<property name="fillColor" type="String">#2563EB</property><property name="text" type="String">Theirs</property>';
  const data = `<library><component type="QZ_Rectangle2" x="900"><settings>${properties}</settings></component></library>`;
  const calls = fakeService({ listThemeComponents: () => [{ id: 'blue', name: 'Blue' }], loadDBComponent: () => ({ data }) });
  const { editor, page, add } = await canvasAtHand(themes);
  // The second round uses a new box but the same controller, so it has to be served from what was
  // kept.
  for (const steps of [1, 2]) {
    const box = await add<QZ_Rectangle2>('QZ_Rectangle2', { text: 'Mine', fontSize: 20 });
    editor.selectItems([box]);
    await screen.getByRole('button', { name: 'Choose a theme' }).click();
    await screen.getByRole('button', { name: 'Blue' }).click();
    // Polled, as the theme is applied after a wait.
    await expect.poll(() => box.fillColors[0]).toBe('#2563EB');
    expect([box.text, box.fontSize, box.x, page.undo.length]).toEqual(['Mine', 20, 0, steps]);
  }
  expect(calls.map(([method]) => method)).toEqual(['listThemeComponents', 'loadDBComponent']);
});
