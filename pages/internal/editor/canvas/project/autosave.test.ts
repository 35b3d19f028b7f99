/*
 * Checks that timers and page writing give way to a drag, and drafts to one still being written. A
 * helper starts the drag and a later pointerup ends it; a fake clock drives the timers, while the
 * large page is written in real time.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { runGesture } from '#stage/run-gesture.ts';
import { writeAhead } from '../../model/saved/written-page.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';

const drag = (lifetime: AbortSignal) => {
  runGesture(new PointerEvent('pointerdown'), lifetime, () => ({ cursor: 'move', move() {}, end() {}, cancel() {} }));
  dispatchEvent(new PointerEvent('pointermove', { clientX: 20 }));
};

test('the timers write nothing out during a drag, and make up for it once afterwards', async () => {
  const { editor } = await openTestEditor({ first: '<component type="Page"><settings></settings><children></children></component>' });
  const runs = (['autoSaveFunc', 'autoSaveRevisionFunc'] as const).map((name) => vi.spyOn(editor, name).mockReturnValue());
  const counts = () => runs.map(({ mock }) => mock.calls.length);
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // With the flag set, startAutoSave would return at once. The fake clock must already be in
  // place, or the intervals would run on the real one.
  Object.assign(editor, { autoSaveStarted: false, autoSaveTime: 10_000, revisionTime: 10_000 }).startAutoSave();

  drag(editor.lifetime);
  vi.advanceTimersByTime(25_000);
  expect(counts()).toEqual([0, 0]);
  dispatchEvent(new PointerEvent('pointerup'));
  // The retry at 25.5 s finds the drag over but waits once more, so the work runs at 26 s, before
  // the next tick at 30 s.
  vi.advanceTimersByTime(2000);
  expect(counts()).toEqual([1, 1]);
});

test('a large page that is being written when a drag begins is written on when that has ended', async () => {
  const boxes = Array.from({ length: 1200 }, (_, index) => `<component type="QZ_Rectangle2" eid="r${index}" cid="r${index}"></component>`);
  const { editor, pageOf } = await openTestEditor({ large: `<component type="Page"><children>${boxes.join('')}</children></component>` });
  const page = pageOf('large');
  const [first, last] = [0, 1199].map((index) => vi.spyOn(page.childComponents.data[index]?.e2xml ?? expect.fail(), 'formXML'));
  const writing = writeAhead(page);
  drag(editor.lifetime);
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect([first, last].map((spy) => spy?.mock.calls.length)).toEqual([1, 0]);
  dispatchEvent(new PointerEvent('pointerup'));
  await writing;
  // The first box still counts one: writing goes on where it stopped instead of beginning again.
  expect([first, last].map((spy) => spy?.mock.calls.length)).toEqual([1, 1]);
});

test('what is changed while a draft is written comes into the next one, and an outage waits for none that was to come late', async () => {
  const { editor } = await openTestEditor({ first: '<component type="Page"><settings></settings><children></children></component>' });
  let finish = () => {};
  const writing = new Promise<void>((resolve) => {
    finish = resolve;
  });
  const keep = vi.spyOn(editor, 'keepDrafts').mockReturnValue(writing);
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const countAfter = async (time: number) => {
    await vi.advanceTimersByTimeAsync(time);
    return keep.mock.calls.length;
  };

  editor.keepDraftsSoon();
  expect(await countAfter(5000)).toBe(1);
  // The timer id stays set until the running draft ends, so this request only marks the draft as
  // outdated.
  editor.keepDraftsSoon();
  expect(await countAfter(20_000)).toBe(1);
  finish();
  // Ten times the 24 s that the draft took is capped at 15 s, so the next is due at 40 s.
  expect(await countAfter(5000)).toBe(1);
  Object.assign(qz_main, { rtc: { socketDisconnected: true } });
  editor.keepDraftsSoon();
  // The outage caps the wait at 2 s, and the timer due at 40 s is replaced by one at 32 s.
  expect(await countAfter(2000)).toBe(2);
  expect(await countAfter(20_000)).toBe(2);
});
