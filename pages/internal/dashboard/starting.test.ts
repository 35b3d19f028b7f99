import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { leaveNotice } from '#common/widgets/notice.ts';
import { QZ_Main } from './QZ_Main.ts';

test('a notice that comes while the window starts stays when the dashboard is drawn', async () => {
  const main = new QZ_Main();
  globalThis.qz_main = main as never;
  Object.assign(main.workspaceHost, { start: async () => false });
  Object.assign(main.atelionController, { followNotices: () => {} });
  Object.assign(main.dashboardController, { fetchDashboardData: () => new Promise(() => {}) });
  Object.assign(main, { checkVersion: async () => {}, checkAppOpenedFromWire: async () => {} });
  leaveNotice('You have left the team');
  void main.onLoadInterface();
  await expect.element(page.getByText('You have left the team')).toBeVisible();
  await expect.element(page.getByRole('navigation', { name: 'Spaces' })).toBeInTheDocument();
  await expect.element(page.getByText('You have left the team')).toBeVisible();
});
