import type { AutomationOperations } from '#contract/main/automations.ts';
import type { AppWindow } from '../shell/app-window.ts';
import type { Implementation } from './asker.ts';

/** A window that has not ended by then hangs. What it was drawing waits for the next one. */
const longest = 15 * 60_000;

let drawing: Promise<AppWindow> | undefined;

export const automationOperations: Implementation<AutomationOperations> = {
  drawAutomations({ shell }) {
    if (drawing) return;
    const opened = shell.openWindow('automation.html', { hidden: true });
    drawing = opened;
    const forget = () => {
      drawing = undefined;
    };
    opened.then(
      (window) => {
        const timer = setTimeout(() => void window.destroy(), longest).unref();
        window.once('closed', () => {
          clearTimeout(timer);
          forget();
        });
      },
      (error) => {
        forget();
        console.error(error);
      },
    );
  },
};
