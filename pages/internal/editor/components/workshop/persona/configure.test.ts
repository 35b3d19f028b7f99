/*
 * Opens the persona dialog in a browser against a stub whose answer about models the test holds
 * back, and checks the name field and the model lists before and after that answer.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { OfferedModels } from '#contract/ai/requests.ts';
import { configurePersona } from './configure.ts';
import { QZ_AIConceptBuilder_ID } from './QZ_AIConceptBuilder_ID.ts';

test('the settings open before the servers have said which models they offer, and keep what is written meanwhile', async () => {
  let answer = (_offered: Partial<OfferedModels>) => {};
  const offeredModels = () =>
    new Promise((resolve) => {
      // Keeps the resolver, so that the test decides when the answer comes. Until offeredModels
      // has been called, answer does nothing.
      answer = resolve;
    });
  vi.stubGlobal('qz_main', { rtc: { offeredModels } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const closed = configurePersona(new QZ_AIConceptBuilder_ID());
  const name = page.getByRole('textbox', { name: 'Name' });
  await name.fill('Ida');
  expect(page.getByLabelText('Text model').query()).toBeNull();
  answer({ modeltype: ['small'] });
  await expect.element(page.getByLabelText('Text model').first()).toBeVisible();
  await expect.element(name).toHaveValue('Ida');
  await page.getByRole('button', { name: 'Cancel' }).click();
  await closed;
});
