import type { AppWindow } from './app-window.ts';
import { pageOrigin } from './guard.ts';

export interface PageLoad {
  /** Why the page could not start; empty when it could. */
  fault: string;
  /** In milliseconds, like `Date.now()`. */
  startedAt: number;
}

/** Reports each page of the window once its scripts have first run. Call it before the window runs its first page. */
export async function watchPageLoads(window: AppWindow, report: (load: PageLoad) => void): Promise<void> {
  const { session } = window;
  // The page may have given way to the next one.
  session.on('Page.domContentEventFired', () => window.evaluate(readLoad).then((load) => load && report(load as PageLoad), ignore));
  await session.send('Page.addScriptToEvaluateOnNewDocument', { source: noteFaults, runImmediately: true });
}

/** Only what happens before the page stands counts: later faults may come from the service or the user's data. */
const noteFaults = `if (origin === '${pageOrigin}' && top === self) {
  const note = ({ target, error, message }) => {
    if (target instanceof HTMLScriptElement) globalThis.shellLoadFault ??= target.src + ' cannot be loaded';
    else if (error) globalThis.shellLoadFault ??= message;
  };
  addEventListener('error', note, true);
  addEventListener('DOMContentLoaded', () => removeEventListener('error', note, true));
}`;

const readLoad = `location.protocol === 'chrome-error:'
  ? { fault: 'it is missing', startedAt: performance.timeOrigin }
  : origin === '${pageOrigin}' && { fault: globalThis.shellLoadFault ?? '', startedAt: performance.timeOrigin }`;

function ignore(): void {}
