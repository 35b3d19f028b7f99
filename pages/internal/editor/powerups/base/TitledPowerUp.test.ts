/*
 * Opens a stored component of each of five types in a real browser, titled "First", and checks
 * that a double click on its heading opens a focused field without entering the component.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import type { TitledPowerUp } from './TitledPowerUp.ts';

test.each(['QZ_Artifact_ID', 'QZ_PrototypeLite_ID', 'QZ_Design_ID', 'QZ_Wireframe_ID', 'QZ_FloorPlan_ID'])(
  'a double click on the title of a %s writes another one, and leads nowhere else',
  async (type) => {
    // The third argument becomes `text`, so the heading can be found by it.
    const { powerUp } = await openPowerUp<TitledPowerUp>(storedPowerUp(type, 'text', 'First'));
    await page.getByRole('heading', { name: 'First' }).dblClick({ force: true });
    await expect.element(page.getByRole('textbox', { name: 'Title' })).toHaveFocus();
    await userEvent.keyboard('Second{Enter}');
    expect([powerUp.text, powerUp.presence.isEntered]).toEqual(['Second', false]);
  },
);
