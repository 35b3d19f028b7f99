import { QZ_DashboardRTCItem } from '#common/records/notices.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import type { Notice, NoticeSpace } from '#contract/notices/channel.ts';
import { accountFields } from '../account/account-fields.ts';
import { NoticeChannel } from './NoticeChannel.ts';

/** A notice as its sender describes it; fields that only its command has travel under their own names. */
export type NoticeItem = Partial<QZ_DashboardRTCItem> & { [field: string]: unknown };

declare global {
  interface QZ_Main {
    dashboardRtcController?: QZ_DashboardRTCController;
  }
}

/** The notice channel of a window. A sender that is given a command of another sends nothing. */
export class QZ_DashboardRTCController extends NoticeChannel {
  /** Tells others about a workspace as a whole. */
  atelionSync(cmd: string, item: NoticeItem): void {
    this.send(cmd, envelope(item));
  }

  /** Tells others about an item of a workspace. */
  readonly atelionProjectSync = this.atelionSync;
  /** Tells others about a design file. @public */
  readonly spaceFileSync = this.atelionSync;

  /** Tells others about the members of a workspace, or of one project outside of them. */
  spaceShareSync(cmd: string, item: NoticeItem): void {
    if (/^atelion(default)?_(add|modify|remove)collaborator$|^atelion_removeteammember$/.test(cmd)) this.atelionSync(cmd, item);
  }

  projectShareSync(cmd: string, item: NoticeItem): void {
    if (cmd !== 'project_share' && cmd !== 'project_left') return;
    const { sender, collaborators: userobj, message, profileImage, logcmd, logdata, projectType, space } = envelope(item);
    this.send(cmd, { sender, userobj, message, profileImage, logcmd, logdata, projectType, space });
  }

  /** An alert that changes no list. */
  notification_sync(item: NoticeItem): void {
    const { sender, senderName, collaborators, notifyCollaborators, message, profileImage, logcmd, logdata } = envelope(item);
    this.send('notification_sync', { sender, senderName, collaborators, notifyCollaborators, message, profileImage, logcmd, logdata });
  }

  /** The pages of a project have changed: power-ups of its workspace drop their lists of them. */
  spacePowerupPageSync(cmd: string, { collaborators, spaceId }: { collaborators: string[]; spaceId?: string }): void {
    this.send(cmd, { collaborators, spaceId });
  }

  aiGetCredits(): void {
    void this.ask('getaicredits', accountFields());
  }

  aiGetMindcoveCredits(): void {
    void this.ask('getmindcoveaicredits', accountFields());
  }

  /** Answers why the service has not taken it. */
  halvoroCall(data: unknown, calltype: string): Promise<string | undefined> {
    return this.ask('halvoro', { ...accountFields(), calltype, data, source: 'dashboard' });
  }
}

function envelope(item: NoticeItem): Partial<Notice> {
  const blank = new QZ_DashboardRTCItem();
  const { messageStr, receiver: _, space, ...fields } = { ...blank, ...item };
  const concerned = space ?? qz_main.atelionController?.selectedAtelion;
  return { ...fields, message: messageStr, profileImage: blank.profileImage, space: concerned && spaceOf(concerned) } as Partial<Notice>;
}

/** The workspace as others are told of it: with the addresses that its record derives, and of its items only their order. */
function spaceOf(space: Partial<QZ_Atelion>): NoticeSpace {
  const { coverArtImage, coverArtThumbImage, iconImage, builtinIcon, projects = [] } = space;
  const derived = { coverArtImage, coverArtThumbImage, iconImage, builtinIcon };
  return { ...space, ...derived, projects: projects.map(({ id }) => ({ id })) } as NoticeSpace;
}
