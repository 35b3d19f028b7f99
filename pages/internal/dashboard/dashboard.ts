import { QZ_UserSession } from '../common/QZ_UserSession.ts';
import { shell } from '../common/shell.ts';
import { startTooltips } from '../common/widgets/tooltip.ts';
import { QZ_Main as DashboardMain } from './QZ_Main.ts';

const user = await shell.signedInUser();
if (user) {
  QZ_UserSession.setUser(user as never);
  startTooltips(new AbortController().signal);
  const main = new DashboardMain();
  globalThis.qz_main = main;
  main.onLoadInterface();
} else {
  // The launch page knows whether a stored sign-in still holds.
  location.replace('launch.html');
}

declare global {
  interface QZ_Main {
    dashboardController?: DashboardMain['dashboardController'];
  }
}
