/*
 * Checks that keyboard focus ends up on the element `qzBoardStarter` once the clicked button has
 * gone from the panel.
 */
import { render } from 'lit';
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { openTestBoard } from '../../testing/openTestBoard.ts';
import { QZ_BoardStarter } from './QZ_BoardStarter.ts';

test('the panel keeps the keys when it shows all templates, so that nothing is drawn on the board below', async () => {
  const { editor } = await openTestBoard();
  const starter = new QZ_BoardStarter(editor);
  const place = document.body.appendChild(document.createElement('div'));
  onTestFinished(() => place.remove());
  const draw = () => render(starter.draw(), place);
  starter.show();
  draw();
  await page.getByRole('button', { name: 'All templates' }).click();
  // Nothing redraws by itself here, so the state after the click has to be rendered by hand. The
  // button that was clicked leaves the page with it, and focus could fall back to the body.
  draw();
  await expect.element(page.getByRole('button', { name: 'All templates' })).not.toBeInTheDocument();
  expect(document.activeElement?.id).toBe('qzBoardStarter');
});
