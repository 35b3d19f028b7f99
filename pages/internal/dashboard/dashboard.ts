import { startWindow } from '#common/start-window.ts';
import { guardUnfinished } from '#common/widgets/guard-unfinished.ts';
import { startTooltips } from '#common/widgets/tooltip.ts';
import { isSignedIn } from './asked-ahead.ts';
import { showClippedTexts } from './clipped-texts.ts';
import { QZ_Main as DashboardMain } from './QZ_Main.ts';

if (await isSignedIn) {
  const { signal: lifetime } = new AbortController();
  startWindow(lifetime);
  showClippedTexts(lifetime);
  startTooltips(lifetime);
  guardUnfinished(lifetime);
  const main = new DashboardMain(lifetime);
  // Common code knows the assistant of an editor, which has more.
  globalThis.qz_main = main as Omit<DashboardMain, 'hvoController'>;
  // Not awaited: what loads later shares code with this module, and would wait for its end.
  main.onLoadInterface().catch(reportError);
  main.confirmSignIn().catch(reportError);
} else {
  // The launch page knows whether a stored sign-in still holds.
  location.replace('launch.html');
}

declare global {
  interface QZ_Main {
    dashboardController?: DashboardMain['dashboardController'];
  }
}
