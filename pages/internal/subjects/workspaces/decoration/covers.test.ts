/*
 * Checks that a failed read of the cover list costs only that one offer: the next call fetches
 * again.
 */
import { expect, test, vi } from 'vitest';
import { offerCover } from './covers.ts';

test('new workspaces are offered one cover after the other, also when their list could not be read at first', async () => {
  const fetch = vi.spyOn(window, 'fetch').mockRejectedValueOnce(new Error('Offline'));
  fetch.mockImplementation(async () => Response.json({ coverArt: [{ id: 'one' }, { id: 'two' }] }));
  // With two ids the random start is always 0, so the second call moves to index 1, 'two', and
  // later calls wrap round.
  const offered = [await offerCover(), await offerCover(), await offerCover(), await offerCover()];
  fetch.mockRestore();
  expect(offered).toEqual([undefined, 'two', 'one', 'two']);
});
