import { expect, onTestFinished, test, vi } from 'vitest';
import { runGesture } from '#stage/run-gesture.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';

test('the timers write nothing out during a drag, and make up for it once afterwards', async () => {
  const { editor } = await openTestEditor({ first: '<component type="Page"><settings></settings><children></children></component>' });
  const runs = (['autoSaveFunc', 'autoSaveRevisionFunc'] as const).map((name) => vi.spyOn(editor, name).mockReturnValue());
  const counts = () => runs.map(({ mock }) => mock.calls.length);
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  Object.assign(editor, { autoSaveStarted: false, autoSaveTime: 10_000, revisionTime: 10_000 }).startAutoSave();

  runGesture(new PointerEvent('pointerdown'), editor.lifetime, () => ({ cursor: 'move', move() {}, end() {}, cancel() {} }));
  dispatchEvent(new PointerEvent('pointermove', { clientX: 20 }));
  vi.advanceTimersByTime(25_000);
  expect(counts()).toEqual([0, 0]);
  dispatchEvent(new PointerEvent('pointerup'));
  vi.advanceTimersByTime(2000);
  expect(counts()).toEqual([1, 1]);
});
