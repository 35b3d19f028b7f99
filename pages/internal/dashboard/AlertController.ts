import type { Notice } from '../../../contract/notices/channel.ts';
import type { LogData } from '../../../contract/notices/log-messages.ts';
import type { AlertRecord } from '../../../contract/records/LogRecord.ts';
import { QZ_AccountManager, QZ_LogSharedManager } from '../common/managers.ts';
import { desktopNotice } from '../common/notices/desktop-notice.ts';
import { tellProblem } from '../common/problems.ts';
import { QZ_UserSession } from '../common/QZ_UserSession.ts';
import { QZ_LogShared } from '../common/records/logs.ts';
import { guidGenerator } from '../common/utils/ids.ts';
import { notice } from '../common/widgets/notice.ts';
import type { QZ_Main } from './QZ_Main.ts';

/** What others did to the workspaces and items that the user shares with them. */
export class AlertController {
  /** The newest first. */
  logSharedCollection: QZ_LogShared[] = [];

  /** Those that came with a notice, which may be faster than the service's record of them. */
  private live: QZ_LogShared[] = [];

  constructor(private readonly main: QZ_Main) {}

  get unreadItems(): number {
    return this.logSharedCollection.filter(({ opened }) => !opened).length;
  }

  /** Takes the alerts of a listing. */
  applyAlertTemplate(records: AlertRecord[]): void {
    const isListed = (alert: QZ_LogShared) =>
      records.some(({ creator, logMessage }) => creator === alert.creator && logMessage === alert.logMessage);
    this.live = this.live.filter((alert) => !isListed(alert) && Date.now() - Number(alert.createDate) < 10_000);
    this.logSharedCollection = [...this.live, ...records.map((record) => new QZ_LogShared().cast(record))];
  }

  /** A notice of somebody else alerts the user when it has a log type and a text, unless it names others to alert. */
  receive(given: Notice): void {
    const { sender = '', senderName = '', message, logcmd, notifyCollaborators: alerted = [] } = given;
    if (!logcmd || !message || QZ_UserSession.isUser(sender) || (alerted.length > 0 && !alerted.some(QZ_UserSession.isUser))) return;
    const alert = this.updateAlertRTC(given);
    if (!this.main.PUBLIC) desktopNotice(senderName || sender, message, () => this.openAlert(alert));
  }

  updateAlertRTC({ sender, senderName, message, logcmd, logdata = {}, projectType, projectid }: Notice): QZ_LogShared {
    const alert = Object.assign(new QZ_LogShared(), {
      ...{ id: guidGenerator(), createDate: new Date(), creator: sender, creatorName: senderName, logMessage: message },
      ...{ logtype: logcmd, logdata: typeof logdata === 'string' ? logdata : JSON.stringify(logdata), projectType },
    });
    const named: LogData = alert.logDataObj;
    alert.projectid = projectid || (named.projectid ? `${named.projectid}${pageMark}${named.pageid ?? ''}` : '');
    this.live.unshift(alert);
    this.logSharedCollection.unshift(alert);
    this.main.redraw();
    return alert;
  }

  /** The user looks at them. */
  readAll(): void {
    if (this.unreadItems === 0) return;
    for (const alert of this.logSharedCollection) alert.opened = true;
    this.main.redraw();
    // If it fails, they come back unread with the next listing.
    this.main.atelionController.changes.save(QZ_LogSharedManager.readAll(QZ_UserSession.getUser().username)).catch(() => {});
  }

  async emptyAlerts(): Promise<void> {
    try {
      await this.main.atelionController.changes.save(QZ_AccountManager.emptyAlerts(QZ_UserSession.getUser()));
      this.live = [];
      this.logSharedCollection = [];
      this.main.redraw();
    } catch (error) {
      tellProblem(error);
    }
  }

  /** Opens the item, else its workspace, as far as the user still can. */
  async openAlert({ projectid, logtype, logDataObj }: QZ_LogShared): Promise<void> {
    const { atelionController: atelion } = this.main;
    const [id, pageId] = (projectid ?? '').split(pageMark);
    const project = id ? await atelion.projectController.findProject(id) : undefined;
    const space = atelion.getAtelion(String(logDataObj.spaceid));
    if (project)
      await atelion.projectController.openProject(project, pageId, String(logDataObj.feedbackid ?? ''), logtype === 'CHAT-INVITE');
    else if (space) await atelion.openAtelionHandler(space.id);
    else notice('This is no longer there, or no longer shared with you.');
  }
}

const pageMark = '#pageid#';
