/*
 * Runs withItem against a mocked fetch and checks which way it goes on: open with the item's id,
 * gone, or neither callback and a message in the page.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { encodeValue } from '#contract/remote-call.ts';
import { withItem } from './with-item.ts';

test.each([
  ['is there', [{ id: '0', result: { id: 'a', isdeleted: false } }], 'a'],
  ['lies in the trash', [{ id: '0', result: { id: 'a', isdeleted: true } }], 'gone'],
  ['is not shared', [{ id: '0', error: 'You have no access to this project.' }], 'gone'],
  ['nobody answers for', undefined, ''],
])('a link to an item that %s', async (_name, answer, expected) => {
  const fetching = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => {
    // A rejected fetch takes the path of Unanswered, so findItem rejects and neither callback may
    // run.
    if (!answer) throw new TypeError('Failed to fetch');
    return new Response(encodeValue(answer));
  });
  onTestFinished(() => fetching.mockRestore());
  let led = '';
  await withItem(
    'a',
    ({ id }) => {
      led = id;
    },
    () => {
      led = 'gone';
    },
  );
  // The message must show exactly where no answer came, so the other three cases also check its
  // absence.
  expect([led, document.body.textContent?.includes('The service did not answer.')]).toEqual([expected, !answer]);
});
