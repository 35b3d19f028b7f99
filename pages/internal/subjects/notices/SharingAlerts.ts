import { QZ_AccountManager, QZ_LogSharedManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_LogShared } from '#common/records/logs.ts';
import { Refused } from '#common/remote.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { writeHash } from '#contract/address-hash.ts';
import type { Notice } from '#contract/notices/channel.ts';
import type { LogData } from '#contract/notices/log-messages.ts';
import { type AlertRecord, refusedMail, seatOffer, teamOwner } from '#contract/records/LogRecord.ts';
import { answerSeat } from './answer-seat.ts';

/** Parts the project of an alert from its page. */
const pageMark = '#pageid#';

/** The item that an alert leads to, with the hash of what it is about there. */
export function targetOf({ projectid, logtype, logDataObj }: QZ_LogShared): { id: string; hash: string } {
  const [id = '', page] = (projectid ?? '').split(pageMark);
  const comment = page && String(logDataObj.feedbackid ?? '');
  return { id, hash: writeHash(logtype === 'CHAT-INVITE' ? { chat: 'open' } : { page, comment }) };
}

/**
 * The alerts about what others did to the workspaces and items that the user shares with them. A window with a bell says how it tells and
 * opens one.
 */
export abstract class SharingAlerts {
  /** The newest first. */
  logSharedCollection: QZ_LogShared[] = [];

  /** The alerts that came with a notice, which may be faster than the service's record of them. */
  private live: QZ_LogShared[] = [];

  /** A question of this window that the user has left for later. */
  private question: { readonly alert: QZ_LogShared; readonly ask: () => Promise<boolean> } | undefined;

  abstract openAlert(alert: QZ_LogShared): Promise<void>;
  protected abstract notifyAlert(alert: QZ_LogShared): void;
  protected abstract redraw(): void;

  /** Opens what the alert is about. One that waits for an answer asks for it, and stays until then. */
  async open(alert: QZ_LogShared): Promise<void> {
    if (alert === this.question?.alert) return (await this.question.ask()) ? this.leaveQuestion() : undefined;
    if (alert.logtype !== seatOffer) this.read(alert);
    if (alert.logtype === teamOwner || alert.logtype === refusedMail) return;
    if (alert.logtype !== seatOffer) return this.openAlert(alert);
    const isAnswered = await answerSeat(alert).catch((error) => {
      tellProblem(error);
      // The team has withdrawn it.
      return error instanceof Refused;
    });
    if (!isAnswered) return;
    this.logSharedCollection = this.logSharedCollection.filter(
      ({ logtype, logdata }) => logtype !== seatOffer || logdata !== alert.logdata,
    );
    this.live = this.live.filter(({ logtype }) => logtype !== seatOffer);
    this.redraw();
  }

  /** Keeps a question among the alerts, in place of the one before, until `ask` says that it is answered. */
  leaveQuestion(about?: Pick<QZ_LogShared, 'creatorName' | 'logMessage' | 'createDate'>, ask = async () => true): void {
    if (!about && !this.question) return;
    const others = this.logSharedCollection.filter((alert) => alert !== this.question?.alert);
    // The user has seen it, so the bell counts it no more.
    this.question = about && { alert: Object.assign(new QZ_LogShared(), { id: guidGenerator(), opened: true }, about), ask };
    this.logSharedCollection = this.question ? [this.question.alert, ...others] : others;
    this.redraw();
  }

  /** A call that changes the list is on its way. */
  protected save(call: Promise<unknown>): Promise<unknown> {
    return call;
  }

  get unreadItems(): number {
    return this.logSharedCollection.filter(({ opened }) => !opened).length;
  }

  /** Takes the alerts of a listing. */
  applyAlertTemplate(records: AlertRecord[]): void {
    const isListed = (alert: QZ_LogShared) =>
      records.some(({ creator, logMessage }) => creator === alert.creator && logMessage === alert.logMessage);
    this.live = this.live.filter((alert) => !isListed(alert) && Date.now() - Number(alert.createDate) < 10_000);
    const question = this.question ? [this.question.alert] : [];
    this.logSharedCollection = [...question, ...this.live, ...records.map((record) => new QZ_LogShared().cast(record))];
  }

  /** A notice of somebody else alerts the user when it has a log type and a text, unless it names others to alert. */
  receive(given: Notice): void {
    const { sender = '', message, logcmd, notifyCollaborators: alerted = [] } = given;
    if (!logcmd || !message || QZ_UserSession.isUser(sender) || (alerted.length > 0 && !alerted.some(QZ_UserSession.isUser))) return;
    this.notifyAlert(this.updateAlertRTC(given));
  }

  updateAlertRTC({ sender, senderName, message, logcmd, logdata = {}, projectType, projectid }: Notice): QZ_LogShared {
    const alert = Object.assign(new QZ_LogShared(), {
      id: guidGenerator(),
      createDate: new Date(),
      creator: sender,
      creatorName: senderName,
      logMessage: message,
      logtype: logcmd,
      logdata: typeof logdata === 'string' ? logdata : JSON.stringify(logdata),
      projectType,
    });
    const named: LogData = alert.logDataObj;
    alert.projectid = projectid || (named.projectid ? `${named.projectid}${pageMark}${named.pageid ?? ''}` : '');
    this.live.unshift(alert);
    this.logSharedCollection.unshift(alert);
    this.redraw();
    return alert;
  }

  /** The user follows one from where it showed, and leaves the others unread. */
  private read({ creator, logMessage }: QZ_LogShared): void {
    const unread = this.logSharedCollection.filter((each) => !each.opened && each.creator === creator && each.logMessage === logMessage);
    if (unread.length === 0) return;
    for (const alert of unread) alert.opened = true;
    this.redraw();
    this.save(QZ_LogSharedManager.read(creator, logMessage)).catch(() => {});
  }

  /** The user looks at them. */
  readAll(): void {
    if (this.unreadItems === 0) return;
    for (const alert of this.logSharedCollection) alert.opened = true;
    this.redraw();
    // If it fails, they come back unread with the next listing.
    this.save(QZ_LogSharedManager.readAll(QZ_UserSession.getUser().username)).catch(() => {});
  }

  async emptyAlerts(): Promise<void> {
    try {
      await this.save(QZ_AccountManager.emptyAlerts(QZ_UserSession.getUser()));
      this.live = [];
      // What waits for an answer stays.
      this.logSharedCollection = this.logSharedCollection.filter((alert) => alert.logtype === seatOffer || alert === this.question?.alert);
      this.redraw();
    } catch (error) {
      tellProblem(error);
    }
  }
}
