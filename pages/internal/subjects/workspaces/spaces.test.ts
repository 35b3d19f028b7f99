/*
 * Checks what `transferSpace` and `createSpace` make of the service's answers. The managers stay
 * real: `fetch` is stubbed beneath them, so answers pass through the encoding of remote calls.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { encodeValue } from '#contract/remote-call.ts';
import { createSpace, transferSpace } from './spaces.ts';

// `notexists` has a message of its own; `later` lacks the prefix that marks success and so ends in
// the general one.
test.each([
  ['notexists', 'No account exists under grace@example.com.'],
  ['later', 'Ownership could not be transferred.'],
])('a transfer that is answered "%s" fails, and is not announced', async (result, problem) => {
  const announceSpace = vi.fn();
  vi.stubGlobal('qz_main', { logController: { getSpaceAudience: async () => ({ ids: [] }), announceSpace } });
  vi.stubGlobal('fetch', async () => new Response(encodeValue([{ id: '0', result }])));
  onTestFinished(() => void vi.unstubAllGlobals());
  await expect(transferSpace(new QZ_Atelion(), 'grace@example.com')).rejects.toThrow(problem);
  expect(announceSpace).not.toHaveBeenCalled();
});

test('spaces that are made one after the other differ in their covers', async () => {
  vi.stubGlobal('qz_main', { logController: { announceSpace() {} } });
  const coverArt = [{ id: 'sea' }, { id: 'hills' }];
  // Remote calls carry a body and get `success`; a request without one gets the list of covers.
  vi.stubGlobal('fetch', async (_address: string, { body }: RequestInit = {}) =>
    body ? new Response(encodeValue([{ id: '0', result: 'success' }])) : Response.json({ coverArt }),
  );
  onTestFinished(() => void vi.unstubAllGlobals());
  const made = [await createSpace('Plans'), await createSpace('Screens')];
  // Sorting leaves open which cover comes first. With two covers on offer, a repetition would give
  // the same id twice and fail.
  expect(made.map((space) => space.coverArt).sort()).toEqual(['hills', 'sea']);
});
