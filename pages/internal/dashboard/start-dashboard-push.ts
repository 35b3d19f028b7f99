import { PushController } from '#subjects/notices/push/PushController.ts';
import { QZ_WorkspaceDesktop } from '#subjects/workspaces/QZ_WorkspaceDesktop.ts';
import type { QZ_Main } from './QZ_Main.ts';

export function startDashboardPush({ lifetime, dashboardRtcController: channel }: QZ_Main): void {
  if (!lifetime.aborted) qz_main.pushController = new PushController({ lifetime, raisesAlerts: () => channel.socket?.connected === true });
}

/** A pushed call that no window shows opens this page, for a push has no key to a project. True when the page is leaving for the meeting. */
export async function answerPushedCall(main: QZ_Main): Promise<boolean> {
  const project = await main.atelionController.projectController.findProject(new URLSearchParams(location.search).get('projectid') ?? '');
  const address = project && (await QZ_WorkspaceDesktop.addressOf(project, { joinmeeting: '1' }).catch(() => undefined));
  if (address) location.replace(address);
  return Boolean(address);
}
