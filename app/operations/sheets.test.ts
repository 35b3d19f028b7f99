/*
 * Tests the queue, the stopping and the time limits of `drawSheet` with windows that only pretend
 * to draw. `openPress` makes a shell whose windows are `SheetWindow`s, and records which sheets
 * were begun and which windows have closed. The hidden window in sheets.ts is module state and
 * outlives a test, so the tests use different project ids.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { SheetLayout } from '#contract/main/sheets.ts';
import type { Asker } from './asker.ts';
import { sheetOperations } from './sheets.ts';

const layout: SheetLayout = { width: 9, height: 9, hotspots: [], isWhole: true };
const project = { id: 'p', company: '', fonts: '', members: [] };

/** A window that waits for a sheet on which something hangs until it is told not to, or closed. */
class SheetWindow {
  isClosed = false;
  /**
   * Does nothing until a hanging sheet puts its own ending here.
   */
  private end = (_layout?: SheetLayout) => {};

  constructor(
    private readonly begun: string[],
    readonly whenFrameHangs: () => Promise<void>,
    readonly whenTrue: () => Promise<void>,
  ) {}

  async evaluate(script: string): Promise<unknown> {
    if (script === 'endWaiting()') return this.end({ ...layout, isWhole: false });
    // Finds the first layer in the JSON of the `showSheet` call; the tests use it as the sheet's
    // name.
    const [, sheet = ''] = /"layers":\["(.*?)"\]/.exec(script) ?? [];
    this.begun.push(sheet);
    if (sheet !== 'hangs') return this.whenTrue().then(() => layout);
    return new Promise((resolve, reject) => {
      // With a layout the drawing ends as `endWaiting()` wants it, without one it fails as in a
      // closed window.
      this.end = (shown) => (shown ? resolve(shown) : reject(new Error('The window has closed')));
    });
  }

  async destroy() {
    this.isClosed = true;
    this.end();
  }

  makeTransparent = async () => {};
  takePicture = async () => ({ bytes: new Uint8Array([1]), isWhole: true });
}

function openPress(whenFrameHangs = () => new Promise<void>(() => {}), step = async () => {}) {
  const windows: SheetWindow[] = [];
  const begun: string[] = [];
  // `push` answers the new length, so the first window is found at 1 - 1 = 0.
  const openWindow = async () => windows[windows.push(new SheetWindow(begun, whenFrameHangs, step)) - 1];
  const asker = { shell: { openWindow } } as unknown as Asker;
  const draw = (sheet: string, id = sheet, of = project) =>
    sheetOperations.drawSheet(asker, of, { layers: [sheet] }, { type: 'png', scale: 1 }, id);
  const stop = (id: string) => sheetOperations.stopSheet(asker, id);
  return { begun, draw, stop, closed: () => windows.map(({ isClosed }) => isClosed) };
}

test('a drawing that nobody waits for ends, and no other', async () => {
  const { begun, draw, stop, closed } = openPress();
  const [hanging, unwanted, other] = [draw('hangs'), draw('unwanted'), draw('other')];
  const ends = Promise.all([expect(hanging).rejects.toThrow('aborted'), expect(unwanted).rejects.toThrow('aborted')]);
  // The queue has to reach the first sheet before anything is stopped, or "hangs" would end
  // without ever being begun.
  await expect.poll(() => begun).toEqual(['hangs']);
  await stop('unwanted');
  // "unwanted" was still in the queue, so its stop must not close the window that draws "hangs".
  expect(closed()).toEqual([false]);
  await stop('hangs');
  await ends;
  expect(await other).toMatchObject(layout);
  expect(begun).toEqual(['hangs', 'other']);
  // A stop that comes too late stops no other drawing.
  await stop('other');
  // The first window went with "hangs", and "other" was drawn in a second one, which stays open.
  expect(closed()).toEqual([true, false]);
});

test('a sheet is drawn without what hangs on it', async () => {
  const { draw } = openPress(async () => {});
  // Another project id makes `windowFor` open a window of this test instead of using the one left
  // over.
  expect(await draw('hangs', '', { ...project, id: 'another' })).toMatchObject({ ...layout, isWhole: false });
});

test('on a slow computer a window that gets on with its work is not taken for one that hangs', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // Getting the window ready and showing the sheet take 60 s each. Together that is more than the
  // 90 s limit, but the limit starts anew between the two.
  const { draw, closed } = openPress(undefined, () => new Promise((resolve) => setTimeout(resolve, 60_000)));
  const drawn = draw('large', '', { ...project, id: 'slow' });
  await vi.advanceTimersByTimeAsync(130_000);
  expect(closed()).toEqual([false]);
  expect(await drawn).toMatchObject(layout);
});
