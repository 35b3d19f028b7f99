import { expect, onTestFinished, test, vi } from 'vitest';
import { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { encodeValue } from '#contract/remote-call.ts';
import { transferSpace } from './spaces.ts';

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
