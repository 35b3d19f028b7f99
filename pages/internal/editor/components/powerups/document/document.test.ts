/*
 * Checks in a real browser that a text document is changed only by writing in it. The test enters
 * and leaves the editor twice, first without typing, then with typed words, and compares what is
 * stored and drawn after each leaving.
 */
import '../../../../../styles/index.css';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Op } from '../../../../../../contract/powerups/rich-text.ts';
import { openPowerUp, storedPowerUp } from '../../../testing/open-power-up.ts';
import type { QZ_Document_ID } from './QZ_Document_ID.ts';

/**
 * The ops are encoded twice: as a JSON string inside the JSON of the document.
 */
const storedText = (ops: readonly Op[], more: object = {}) =>
  JSON.stringify({ ...more, blocks: [{ quilljs_editor: JSON.stringify({ ops }) }] });

async function open(ops: readonly Op[], role: 'Owner' | 'Reviewer' = 'Owner') {
  const text = storedText(ops, { aitone: 'casual' }).replaceAll('<', '&lt;');
  const { editor, powerUp, inside, all } = await openPowerUp<QZ_Document_ID>(storedPowerUp('QZ_Document_ID', 'doctext', text), role);
  const enter = async () => {
    powerUp.openEditor();
    // The surface appears some time after openEditor, so the view is read only once its element is
    // in the page.
    await expect.poll(() => powerUp.surface?.element.isConnected).toBe(true);
    return powerUp.view?.editor as NonNullable<QZ_Document_ID['view']>['editor'];
  };
  return { editor, powerUp, inside, all, enter };
}

test('what is written is stored beside what else the document holds', async () => {
  const { powerUp, enter } = await open([{ insert: 'Plan' }, { insert: '\n', attributes: { header: 1 } }]);
  const before = powerUp.doctext;
  await enter();
  powerUp.presence.leave();
  // Opening and leaving alone must keep the stored string identical, character by character.
  expect(powerUp.doctext).toBe(before);
  const text = await enter();
  text.commands.focus('end');
  await userEvent.keyboard(' for spring{Enter}We begin.');
  powerUp.presence.leave();
  // The tone was not touched by the editor and has to survive the new text.
  expect(powerUp.document).toMatchObject({ aitone: 'casual' });
  expect(powerUp.ops.map(({ insert }) => insert).join('')).toBe('Plan for spring\nWe begin.\n');
  expect(powerUp.ground.querySelector('h1')?.textContent).toBe('Plan for spring');
});
