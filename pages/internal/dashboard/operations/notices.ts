/*
 * Joins the dashboard to the notice channel: the handlers for alerts, credits, drawings and clips
 * are put in place first, and the connection is opened last. The code of the clip tray is loaded
 * only once checkClips runs.
 */
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { followCredits } from '#subjects/account/ai-credits.ts';
import { followDrawings } from '#subjects/automations/follow-drawings.ts';
import { followBox, followTo } from '#subjects/clips/follow-box.ts';
import type { QZ_Main } from '../QZ_Main.ts';

/** The page's connection to the notice channel. */
export const noticeOperations = {
  connectNotices(): Promise<void> {
    const { dashboardRtcController: channel } = this;
    channel.follow((notice) => this.dashboardController.alertController.receive(notice));
    followCredits(channel, this);
    followDrawings(channel);
    // The push module is loaded at the first join; a later one passes isAgain and stops there.
    channel.onJoin(
      (isAgain) => isAgain || import('../start-dashboard-push.ts').then(({ startDashboardPush: startPush }) => startPush(this)),
    );
    void followBox(channel, () => this.checkClips());
    const open = (board: QZ_Project) => this.atelionController.projectController.openProject(board);
    channel.follow({ clips_open: ({ address }) => void followTo(String(address), open) });
    return channel.connect();
  },

  async checkClips(): Promise<void> {
    const { DashboardClipBox } = await import('../clips/DashboardClipBox.ts');
    // Tested after the import has been awaited, so that overlapping calls still share one tray.
    this.clipTray ??= new DashboardClipBox(this);
    await this.clipTray.check();
  },
} satisfies ThisType<QZ_Main>;
