import { EventEmitter } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import type { AppWindow } from './app-window.ts';
import { Dialogs } from './dialogs.ts';
import type { Shell } from './shell.ts';

test('who answers a message box before its window has been put in its place is heard', async () => {
  const box = Object.assign(new EventEmitter(), { isClosed: false, destroy: async () => void box.emit('closed') });
  const window = box as unknown as AppWindow;
  const openWindow = async () => {
    await wait(0);
    void dialogs.answer(window, 2);
    await wait(0);
    return window;
  };
  const dialogs = new Dialogs({ openWindow } as unknown as Shell);
  expect(await dialogs.showMessageBox(undefined, { message: 'Save the changes?' })).toBe(2);
});
