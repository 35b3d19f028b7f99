/*
 * Fetches the user's alerts, opens what an alert is about, and tells of one on the desktop and in
 * a toast. Fetched records go to the base class through `applyAlertTemplate`, and show once the
 * sidebar redraws. The way to another project passes through the sidebar and its bar; an alert of
 * the open project keeps the page.
 */
import { QZ_LogSharedManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_LogShared } from '#common/records/logs.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { shell } from '#common/shell.ts';
import { notice } from '#common/widgets/notice.ts';
import { closePopovers } from '#common/widgets/popover.ts';
import { confirm } from '#common/widgets/questions.ts';
import { SharingAlerts, targetOf } from '#subjects/notices/SharingAlerts.ts';
import { withItem } from '#subjects/workspaces/with-item.ts';
import type { QZ_WorkspaceSidebarController } from './QZ_WorkspaceSidebarController.ts';

/** The alerts behind the sidebar's bell. */
export class SidebarAlerts extends SharingAlerts {
  /**
   * The controller makes this in a field initializer, before later fields such as `visibleRows`
   * are set: here the reference may be kept, but not used.
   */
  constructor(private readonly sidebar: QZ_WorkspaceSidebarController) {
    super();
  }

  async fetchAlerts(): Promise<void> {
    // A failed fetch gives null, which leaves the alerts as they were; an empty list is still
    // applied.
    const records = await QZ_LogSharedManager.list(QZ_UserSession.getUser()).catch(() => null);
    if (records) this.applyAlertTemplate(records);
    this.redraw();
  }

  override async emptyAlerts(): Promise<void> {
    closePopovers();
    if (await confirm('Clear notifications', { detail: 'Clear all notifications?', action: 'Clear all', danger: true }))
      await super.emptyAlerts();
  }

  /** Goes to the item, at its page and comment or in its chat; else to its workspace. */
  async openAlert(alert: QZ_LogShared): Promise<void> {
    const { sidebar } = this;
    const { id, hash } = targetOf(alert);
    const { spaceid } = alert.logDataObj;
    if (id && id === sidebar.openId) return hash ? shell.sendToWindow(shellWindowId, 'show-place', hash) : undefined;
    const open = (project: QZ_Project) => sidebar.leaveWith(() => sidebar.bar.openProject(project, false, hash));
    const openSpace = () =>
      spaceid && spaceid !== 'default'
        ? sidebar.openSpaceAlert(String(spaceid))
        : notice('This is no longer there, or no longer shared with you.');
    // Without a project id there is nothing to look up, so the workspace is tried at once.
    await (id ? withItem(id, open, openSpace) : openSpace());
  }

  /** The desktop hears it from the workspace window alone, however many others there are. */
  protected async notifyAlert(alert: QZ_LogShared): Promise<void> {
    const { creator, creatorName, logMessage } = alert;
    const { id } = targetOf(alert);
    // Whoever looks at the board sees there what others do.
    const isSeen = id !== '' && id === this.sidebar.openId && document.hasFocus();
    if (!creator || isSeen) return;
    // The message is HTML, and the notification takes plain text: `<b>Plan</b>  shared` becomes
    // `Plan shared`.
    const body = (new DOMParser().parseFromString(logMessage, 'text/html').body.textContent ?? '').replace(/\s+/g, ' ').trim();
    const open = () => this.open(alert);
    // A focused window skips the desktop notification, but still shows the toast below.
    if (qz_main.WORKSPACE_WINDOW && !document.hasFocus()) void qz_main.rtc?.showNotification(creator, creatorName || creator, body, open);
    (await this.sidebar.editor.use('textChatController'))?.showChatToast(alert, creatorName || creator, body, open);
  }

  protected redraw(): void {
    this.sidebar.redraw();
  }
}
