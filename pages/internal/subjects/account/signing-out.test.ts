/*
 * Checks in a browser when `mayLoseDrafts` asks before signing out, and that cancelling its
 * question gives false. Work is put in place first, by `keep` or by a message field, and the
 * question is then answered through the page.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { type KeptWork, keep, letGo } from '#common/kept/drawer.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { MessageField } from '#subjects/mentions/MessageField.ts';
import { mayLoseDrafts } from './signing-out.ts';

test.each<[string, Partial<KeptWork>, boolean]>([
  ['a comment that is half written', { words: 'Yes', place: '["Comment"]', isLeft: true }, true],
  ['a message that could not be sent', { place: 'unsent messages', copied: '[{"message":"Hello"}]', isLeft: true }, true],
  ['what a colleague has written here', { words: 'A whole paragraph', user: 'grace@example.com' }, false],
])('signing out asks before it removes %s', async (_, kept, asks) => {
  QZ_UserSession.getUser().username = 'ada@example.com';
  const id = await keep({ name: 'Comment', words: '', ...kept });
  // Takes the entry away again, or the next row would find it and be asked about it.
  onTestFinished(() => letGo(id));
  // Not awaited yet: where a question appears, the promise settles only after the click below.
  const answer = mayLoseDrafts();
  if (asks) await page.getByRole('button', { name: 'Cancel' }).click();
  expect(await answer).toBe(!asks);
});

test('signing out asks before it removes a question or a message that its field keeps by itself', async () => {
  QZ_UserSession.getUser().username = 'ada@example.com';
  const box = new MessageField({ id: 'question', candidates: () => [], send: () => {} });
  box.keepAs('board');
  box.text = 'Half a question';
  const answer = mayLoseDrafts();
  await page.getByRole('button', { name: 'Cancel' }).click();
  expect(await answer).toBe(false);
  // With the field emptied nothing is left to ask about, so this call has to give true without a
  // click.
  box.text = '';
  expect(await mayLoseDrafts()).toBe(true);
});
