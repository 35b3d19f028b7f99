import { join } from 'node:path';
import { browserAdvice } from '#scripts/browser.mjs';
import type { Application } from './Application.ts';
import type { Boot } from './boot.ts';
import { settings } from './settings.ts';
import { startFirstBrowser } from './shell/first-browser.ts';
import type { Launch } from './shell/single-instance.ts';

let application: Application | undefined;

/** The browser takes longest, and needs next to nothing of ours: all else loads while it starts. */
export async function start(boot: Boot): Promise<void> {
  if (!settings.browser) throw new Error(browserAdvice);
  const pagesFolder = join(import.meta.dirname, '..', 'pages');
  const browser = await startFirstBrowser({ ...settings, program: settings.browser, pagesFolder });
  const { Application } = await import('./Application.ts');
  application = new Application(boot, browser);
  await application.start();
}

/** Takes over a launch; false while the application ends, and undefined before there is one. */
export function open(launch: Launch): boolean | undefined {
  return application?.open(launch);
}

export async function end(code: number): Promise<void> {
  await application?.end(code);
}
