import { withOperations } from '../common/with-operations.ts';
import { DashboardState } from './DashboardState.ts';
import { networkOperations } from './operations/network.ts';
import { openWindowsOperations } from './operations/open-windows.ts';
import { sessionOperations } from './operations/session.ts';
import { DashboardWindow } from './window/DashboardWindow.ts';

/** The main object of the dashboard window. Each topic is one file of `operations/`. */
export class QZ_Main extends withOperations(DashboardState, openWindowsOperations, networkOperations, sessionOperations) {
  onLoadInterface(): void {
    new DashboardWindow(this, document.body);
    this.followNetwork();
    void this.dashboardController.fetchDashboardData();
  }
}
