/*
 * Drives showMessageBox through a fake shell whose openWindow decides when a window exists and
 * whether it is closed. The first test checks the order of answering and opening, the second the
 * bounds passed to openWindow.
 */
import { EventEmitter } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import type { AppWindow } from './app-window.ts';
import { Dialogs } from './dialogs.ts';
import type { Shell } from './shell.ts';

test('who answers a message box before its window has been put in its place is heard', async () => {
  const box = Object.assign(new EventEmitter(), { isClosed: false, destroy: async () => void box.emit('closed') });
  const window = box as unknown as AppWindow;
  const openWindow = async () => {
    // Lets showPage store its opening promise first, which answer then waits for.
    await wait(0);
    void dialogs.answer(window, 2);
    await wait(0);
    return window;
  };
  const dialogs = new Dialogs({ openWindow } as unknown as Shell);
  expect(await dialogs.showMessageBox(undefined, { message: 'Save the changes?' })).toBe(2);
});

test.each([
  { zoom: 1, left: 100, place: { width: 460, height: 190, left: 370, top: 237 } },
  { zoom: 2, left: -1200, place: { width: 920, height: 380, left: -1160, top: 173 } },
])('over a window at zoom $zoom a question has room for its words, and stays on that screen', async ({ zoom, left, place }) => {
  const parent = {
    bounds: async () => ({ left, top: 100, width: 1000, height: 600 }),
    zoom: async () => zoom,
    whenTrue: async () => {},
    evaluate: async () => {},
  } as unknown as AppWindow;
  // Already closed, so showPage does not wait for a `closed` event.
  const openWindow = vi.fn(async () => ({ isClosed: true }));
  await new Dialogs({ openWindow } as unknown as Shell).showMessageBox(parent, { message: 'Save the changes?' });
  expect(openWindow).toHaveBeenCalledWith(expect.any(String), place);
});
