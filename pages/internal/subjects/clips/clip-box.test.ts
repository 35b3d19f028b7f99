/*
 * Runs one import against a mocked `QZ_Snipjar` and a faked clock, to show that the box frees
 * itself after a time limit yet still removes a clip that arrives late.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Clip } from '#contract/clips.ts';
import { QZ_ClipBoxController } from './QZ_ClipBoxController.ts';
import { QZ_Snipjar } from './QZ_Snipjar.ts';

test('an import that hangs keeps the box for five minutes, and what still comes leaves it', async () => {
  const clip = { uid: 'a', kind: 'clip:image', parts: { image: 'image' } } as unknown as Clip;
  // Replaced by the promise's own `resolve` once `bring` is called, so the import hangs until the
  // test ends it.
  let end = (_brought: readonly Clip[]) => {};
  const bring = () => new Promise<readonly Clip[]>((resolve) => (end = resolve));
  vi.spyOn(QZ_Snipjar, 'listClips').mockResolvedValue([clip]);
  vi.spyOn(QZ_Snipjar, 'hold').mockImplementation(async (ids) => [...ids]);
  const remove = vi.spyOn(QZ_Snipjar, 'remove').mockResolvedValue(undefined as never);
  onTestFinished(() => void vi.restoreAllMocks());
  const box = new QZ_ClipBoxController({
    page: 'mindcove',
    targets: { image: { label: 'Picture', needs: 'image', bring } },
    redraw: () => {},
  });
  await box.refresh();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const importing = box.importSelected();
  await vi.advanceTimersByTimeAsync(299_000);
  expect(box.busy).toBe(true);
  // Completes 299,000 + 1,000 = 300,000 ms, the five minutes.
  await vi.advanceTimersByTimeAsync(1000);
  await importing;
  expect(box.busy).toBe(false);
  end([clip]);
  // The import is no longer awaited by now, so the removal has to be waited for.
  await vi.waitFor(() => expect(remove).toHaveBeenCalledWith(['a']));
});
