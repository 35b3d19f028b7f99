import { render } from 'lit';
import { startingMark } from '#common/logo.ts';
import { putUnfinishedAside, sendUnfinished } from '#common/unfinished.ts';
import { consumeUrlFlag } from '#common/utils/addresses.ts';
import { followModel } from '#common/utils/ai.ts';
import { afterPaint } from '#common/utils/next-frame.ts';
import { closeDialogs } from '#common/widgets/dialog.ts';
import { showLeftNotice } from '#common/widgets/notice.ts';
import { closePopovers } from '#common/widgets/popover.ts';
import { alert } from '#common/widgets/questions.ts';
import { withOperations } from '#common/with-operations.ts';
import type { MemberLink } from '#contract/member-links.ts';
import { draftFolders } from '#subjects/account/draft-folders.ts';
import { offerToStay } from '#subjects/account/staying-signed-in.ts';
import { addUserLog } from '#subjects/account/user-log.ts';
import { openLaunchFile } from '#subjects/files/file-windows.ts';
import { offerInvitations } from '#subjects/sharing/own-invitations.ts';
import { UpdateNews, updateNoticeOperations } from '#subjects/updates/updates.ts';
import { followLaunchLinks } from '#subjects/workspaces/launch-links.ts';
import { isKnownAsClassic } from '#subjects/workspaces/layout.ts';
import { DashboardState } from './DashboardState.ts';
import { networkOperations } from './operations/network.ts';
import { noticeOperations } from './operations/notices.ts';
import { openWindowsOperations } from './operations/open-windows.ts';
import { routeOperations } from './operations/route.ts';
import { sessionOperations } from './operations/session.ts';
import { startingOperations } from './operations/starting.ts';
import { DashboardWindow } from './window/DashboardWindow.ts';

/** The main object of the dashboard window. Each topic is one file of `operations/`. */
export class QZ_Main extends withOperations(
  DashboardState,
  openWindowsOperations,
  networkOperations,
  noticeOperations,
  routeOperations,
  sessionOperations,
  startingOperations,
  updateNoticeOperations,
) {
  readonly checkAppOpenedFromWire = openLaunchFile;
  readonly addUserLog = addUserLog;
  /** The application is to end, and nobody can be asked any more. */
  readonly putAside = () => putUnfinishedAside().then(sendUnfinished);
  readonly updates = new UpdateNews();

  async onLoadInterface(): Promise<void> {
    if (this.accountFrame) return this.openAccountSettings(this.accountFrame === 'ai' ? 'qzAccountAIBtn' : undefined);
    if (this.showCreateModal) return this.runCreateFrame();
    if (consumeUrlFlag('joinmeeting') && (await (await import('./start-dashboard-push.ts')).answerPushedCall(this))) return;
    const { atelionController, dashboardController } = this;
    const isLeaving = !this.OFFLINE && this.workspaceHost.start();
    // In the body itself, all that comes after the mark would go with it: notices, questions and frames.
    const cover = document.createElement('div');
    cover.style.display = 'contents';
    // A user of the new layout sees no dashboard on the way there.
    if (!isKnownAsClassic()) {
      render(startingMark, document.body.appendChild(cover));
      if (await isLeaving) return;
    }
    showLeftNotice();
    offerToStay();
    atelionController.followNotices();
    const listed = dashboardController.fetchDashboardData();
    const opened = listed.then(() => this.openRoute());
    // What comes at once is drawn with the window, and not after it.
    await Promise.race([opened, new Promise((resolve) => setTimeout(resolve, 100))]);
    new DashboardWindow(this, document.body);
    cover.remove();
    this.followNetwork();
    void this.checkVersion();
    void this.checkAppOpenedFromWire();
    followModel(() => this.redraw(), this.lifetime);
    await listed;
    // Nobody waits for the rest, which would hold up the picture of the projects.
    await afterPaint();
    void this.connectNotices();
    void this.loadLabelsAndTemplates();
    void import('#common/kept/offer.ts').then(({ offerKept }) => offerKept());
    // Whoever changes their address here may have opened no project before.
    draftFolders().catch((error) => console.error('Earlier drafts could not be taken over', error));
    void dashboardController.getUserOptions();
    dashboardController.followWork();
    if (this.detectURLPath().type === 'ai') await dashboardController.projectController.startWithAI();
    await opened;
    const open = (link: MemberLink) => atelionController.openLink(link);
    followLaunchLinks(open, () => this.logoutSession(), this.lifetime);
    offerInvitations(this.dashboardRtcController, dashboardController.alertController, open, this.lifetime);
  }

  /** Closes dialogs, menus and other pop-ups. */
  closeDialog(): void {
    closePopovers();
    closeDialogs();
  }

  /** A text from the main process. */
  receiveRTS(text: string): void {
    this.closeDialog();
    void alert(text);
  }
}
