import { followCredits } from '../../subjects/account/ai-credits.ts';
import type { QZ_Main } from '../QZ_Main.ts';

/** The page's connection to the notice channel. */
export const noticeOperations = {
  connectNotices(): Promise<void> {
    const { dashboardRtcController: channel } = this;
    channel.follow((notice) => this.dashboardController.alertController.receive(notice));
    followCredits(channel, this);
    channel.onJoin((isAgain) => isAgain || import('../start-push.ts').then(({ startPush }) => startPush(this)));
    return channel.connect();
  },
} satisfies ThisType<QZ_Main>;
