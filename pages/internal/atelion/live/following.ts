import type { AtelionController } from '../AtelionController.ts';
import { itemNotices } from './item-notices.ts';
import { spaceNotices } from './space-notices.ts';

/** The notices that say all that has changed. After any other the service is asked for counts, roles and members. */
const complete = /^atelion(project)?_(rename|lock|unlock|sectionsort|coverart|icon)$|^atelionproject_sort$|^notification_sync$|credits$/;

/** Keeps the workspaces in step with what the user and the other members do, here and in other windows. */
export const spaceFollowingOperations = {
  followNotices(): void {
    const { main } = this;
    const { dashboardRtcController: channel } = main;
    let timer = 0;
    const refreshSoon = () => {
      if (timer) return;
      timer = window.setTimeout(() => {
        timer = 0;
        void main.dashboardController.fetchDashboardData();
        if (this.sideBar && this.openSpace) this.sideBars?.open(this.sideBar, this.openSpace);
      }, 200);
    };

    channel.follow(spaceNotices(this));
    channel.follow(itemNotices(this));
    channel.follow(({ cmd, activity }) => {
      if (activity) this.sideBars?.activityController.addActivitySync(activity);
      if (!complete.test(cmd) || (activity && this.sideBar === 'Analytics')) refreshSoon();
      this.changes.note();
      main.redraw();
    });
    // Also before the first join there was a moment in which nothing was heard.
    channel.onJoin((isAgain) => {
      refreshSoon();
      if (isAgain) void this.sideBars?.activityController.feed?.catchUp();
    });
  },
} satisfies ThisType<AtelionController>;
