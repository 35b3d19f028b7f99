import { PushController } from '../common/notices/push/PushController.ts';
import { consumeUrlFlag, getParameterByName } from '../common/utils/addresses.ts';
import type { QZ_Main } from './QZ_Main.ts';

/** A pushed call that no window shows leads here, and on to its project, where it rings. */
export async function startPush(main: QZ_Main): Promise<void> {
  const { lifetime, dashboardRtcController: channel, atelionController } = main;
  if (lifetime.aborted) return;
  qz_main.pushController = new PushController({ lifetime, raisesAlerts: () => channel.socket?.connected === true });
  const id = consumeUrlFlag('joinmeeting') && getParameterByName('projectid');
  const project = id && (await atelionController.projectController.findProject(id));
  if (project) await atelionController.projectController.openProject(project);
}
