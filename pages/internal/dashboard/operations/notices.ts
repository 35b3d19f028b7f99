import type { QZ_Main } from '../QZ_Main.ts';
import type { AICredits } from '../window/ai-credits.ts';

/** The page's connection to the notice channel. */
export const noticeOperations = {
  connectNotices(): Promise<void> {
    const { dashboardRtcController: channel } = this;
    const takeCredits = (reply: object) => {
      const { availableCredits, totalCredits, availableMindcoveCredits, totalMindcoveCredits } = { ...this.credits, ...reply } as AICredits;
      this.credits = { availableCredits, totalCredits, availableMindcoveCredits, totalMindcoveCredits };
    };
    channel.follow((notice) => this.dashboardController.alertController.receive(notice));
    channel.follow({ getaicredits: takeCredits, getmindcoveaicredits: takeCredits });
    channel.onJoin(() => {
      channel.aiGetCredits();
      channel.aiGetMindcoveCredits();
    });
    return channel.connect();
  },
} satisfies ThisType<QZ_Main>;
