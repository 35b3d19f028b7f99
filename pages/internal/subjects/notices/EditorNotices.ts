import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_EditorRTCItem } from '#common/records/notices.ts';
import type { QZ_Feedback } from '#common/records/QZ_Feedback.ts';
import type { Notice } from '#contract/notices/channel.ts';
import { LogController } from './LogController.ts';
import { type NoticeItem, QZ_DashboardRTCController } from './QZ_DashboardRTCController.ts';

/** The notices of an editor window about its open project. A sender that is given a command of another sends nothing. */
export class EditorNotices extends QZ_DashboardRTCController {
  /** The window's one channel, made and connected by whoever needs it first. */
  static ofWindow(lifetime: AbortSignal): EditorNotices {
    if (qz_main.dashboardRtcController instanceof EditorNotices) return qz_main.dashboardRtcController;
    const channel = new EditorNotices(lifetime);
    qz_main.dashboardRtcController = channel;
    qz_main.logController = new LogController(channel);
    channel.connect().catch(reportError);
    return channel;
  }

  powerupSync(cmd: string, item: NoticeItem): void {
    if (cmd === 'powerup_sync') this.sendFields(cmd, item, common);
  }

  pinPowerupSync(cmd: string, item: NoticeItem): void {
    if (cmd !== 'atelionpowerup_pin' && cmd !== 'atelionpowerup_unpin') return;
    this.sendFields(cmd, item, [...common, ...audience, 'spaceId', 'project']);
  }

  uninstallPowerupSync(cmd: string, item: NoticeItem): void {
    if (cmd === 'uninstall_powerup') this.sendFields(cmd, item, [...common, ...audience, 'powerupId', 'spaceId', 'clientId', 'project']);
  }

  powerupPublicLinkSync(cmd: string, item: NoticeItem): void {
    if (cmd !== 'atelionpowerup_updatepubliclink') return;
    this.sendFields(cmd, item, [...common, 'collaborators', 'projectId', 'publicURL', 'spaceId']);
  }

  commentSync(cmd: string, feedback: QZ_Feedback, item: NoticeItem): void {
    if (cmd !== 'addComment' && cmd !== 'editComment' && cmd !== 'delComment') return;
    const { pageid, message: msg, creator: username, creatorName } = feedback;
    const fields = { pageid, msg, username, creatorName, ...(cmd === 'editComment' && { feedback }) };
    this.sendFields(cmd, { ...item, ...fields }, [...common, ...Object.keys(fields), 'profileImage', 'collaborators']);
  }

  override notification_sync(item: NoticeItem): void {
    if (isSilent()) return;
    const board = qz_main.editorController?.projectObj?.drawingType === 'mindcove' ? { projectType: 'mindcove' } : {};
    const names = [...common.filter((name) => name !== 'userobj'), ...audience, 'except', 'profileImage', ...Object.keys(board)];
    this.sendFields('notification_sync', { ...item, ...board }, names);
  }

  override spacePowerupPageSync(cmd: string, item: { collaborators: string[]; spaceId?: string }): void {
    if (!isSilent()) super.spacePowerupPageSync(cmd, item);
  }

  /** The dashboards hide the pins of a page with the `type` "delete", and show them again with any other. */
  pagePowerupSync(cmd: string, item: NoticeItem): void {
    if (cmd !== 'atelionprojectpowerup_pagesync' || isSilent()) return;
    this.sendFields(cmd, item, [...common, 'collaborators', 'projects', 'spaceId', 'type']);
  }

  /** The members of the open project and of its workspace. */
  async getCollaborators(): Promise<string[]> {
    const project = qz_main.editorController?.projectObj;
    if (!project) return [];
    const { ids = [QZ_UserSession.getUser().username] } = (await qz_main.logController?.getAudience(project, project.spaceId)) ?? {};
    return [...new Set([...ids, ...project.collaborators.flatMap(({ userid }) => userid ?? [])])];
  }

  private sendFields(cmd: string, item: NoticeItem, names: readonly string[]): void {
    const blank = new QZ_EditorRTCItem();
    const given = { ...blank, profileImage: blank.profileImage, spaceId: blank.space, ...item };
    const all: Record<string, unknown> = { ...given, userobj: given.collaborators, message: given.messageStr };
    this.send(cmd, Object.fromEntries(names.map((name) => [name, all[name]])) as Partial<Notice>);
  }
}

const common = ['sender', 'senderName', 'userobj', 'message', 'logcmd', 'logdata'];
const audience = ['collaborators', 'notifyCollaborators'];

/** The store builds have no workspaces, and never connect. */
const isSilent = () => qz_main.RENDER || qz_main.OFFLINE;

declare global {
  interface QZ_Main {
    /** An editor window's `dashboardRtcController`, with the senders that only it has. */
    editorNotices?: EditorNotices;
  }
}
