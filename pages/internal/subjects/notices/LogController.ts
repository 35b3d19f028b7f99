/*
 * Turns what the user did into a live notice on the window's channel and, where it carries a log
 * type, into a log record handed to the managers as well. For a new or renamed project the
 * audience is looked up first, because both the activity entry and the notice need its workspace;
 * the result then passes through `announceItem` to `announce`, where notice and record part. A
 * failed lookup shrinks the audience to the user, and records are written without waiting. The
 * class keeps no state besides the channel: the user and the selected workspace are read anew at
 * each call.
 */
import { QZ_AtelionShareManager, QZ_LogManager, QZ_ProjectManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Log, QZ_LogShared } from '#common/records/logs.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { takeStoredText } from '#common/utils/storage.ts';
import { getLogMessage, type LogData, type LogType } from '#contract/notices/log-messages.ts';
import type { MemberRecord } from '#contract/records/ProjectRecord.ts';
import { recordActivity } from './activity.ts';
import type { NoticeItem, QZ_DashboardRTCController } from './QZ_DashboardRTCController.ts';

export type NamedSpace = Pick<QZ_Atelion, 'id' | 'title' | 'clientid'> & Partial<QZ_Atelion>;

/** The audience of a notice. */
export interface Audience {
  /** The user is always among them. */
  ids: string[];
  /**
   * As the lookup returned them, so the user can be missing here although `ids` has them.
   */
  members: MemberRecord[];
  /**
   * Its `projects` list is always empty, since `audienceOf` clears it.
   */
  space: NamedSpace;
}

declare global {
  interface QZ_Main {
    logController?: LogController;
    /** The window shows a project that was made for it. */
    NEWPROJECT?: boolean;
  }
}

/** Tells others what the user did: at once on the notice channel, and as an alert that the service keeps. Nothing here fails. */
export class LogController {
  readonly getLogMessage = getLogMessage;

  /**
   * Only `atelionSync` is needed, so any object with that method will do.
   */
  constructor(private readonly channel: Pick<QZ_DashboardRTCController, 'atelionSync'>) {}

  /** An item with a log type also alerts those of its `notifyCollaborators`, or all its audience. */
  announce(cmd: string, item: NoticeItem, extra: object = {}): void {
    const { logcmd, logdata, collaborators = [], notifyCollaborators = [] } = item;
    // An empty `messageStr` counts as none, so the text is then made from the log type. With
    // neither, the notice carries null.
    const messageStr = item.messageStr || (logcmd ? getLogMessage(logcmd, logdata) : null);
    // `extra` comes last and wins over the item, but reaches the notice alone: the record below is
    // built from the item's own values.
    this.channel.atelionSync(cmd, { ...item, messageStr, ...extra });
    // With collaborators ann, bo and cy and `notifyCollaborators` of bo, the record names bo
    // alone. An empty list means all three, so alerting nobody takes an item without `logcmd`.
    if (logcmd)
      this.logSpaceAction(logcmd, messageStr ?? '', logdata, notifyCollaborators.length > 0 ? notifyCollaborators : collaborators);
  }

  /** The usual notice about an item. */
  announceItem(cmd: string, project: QZ_Project, { ids, space }: Audience, more: NoticeItem & { logcmd?: LogType } = {}): void {
    // Values given by the caller replace the derived ones. Without a log type this is undefined,
    // and any `logdata` in `more` is dropped with it.
    const logdata = more.logcmd && { ...itemLog(project, space), ...more.logdata };
    this.announce(cmd, { project, space, collaborators: ids, ...more, logdata });
  }

  /** The usual notice about a workspace. */
  announceSpace(cmd: string, space: NamedSpace, ids: string[], more: NoticeItem & { logcmd?: LogType } = {}): void {
    const logdata = more.logcmd && { spaceid: space.id, spacename: space.title, ...more.logdata };
    this.announce(cmd, { space, collaborators: ids, ...more, logdata });
  }

  /** Announces a project whose maker left that to the editor that opens it. */
  async announceCreatedHere(project: QZ_Project | null): Promise<void> {
    const id = takeStoredText('qzAnnounceCreate');
    if (qz_main.NEWPROJECT && project?.id === id) await this.announceCreated(project);
  }

  async announceCreated(project: QZ_Project): Promise<void> {
    const { id, drawingType, spaceId } = project;
    const audience = await this.getAudience(project, spaceId);
    const activity = recordActivity(['new', id, 'main', drawingType], audience.space, project);
    // A `flow` project logs ADD-FLOW; a type that the table lacks logs ADD-UIDRAWING.
    const log = { logcmd: creations[drawingType] ?? 'ADD-UIDRAWING', logdata: { drawingType } };
    // Outside of workspaces the log part is left out, so the notice goes out but no alert is kept.
    this.announceItem('atelionproject_add', project, audience, { activity, ...(audience.space.id === 'default' ? {} : log) });
  }

  /** `naming`: a new item gets its first name, which alerts nobody. */
  async announceRename(project: QZ_Project, oldtitle: string, naming = false): Promise<void> {
    const audience = await this.getAudience(project, project.spaceId);
    const activity = recordActivity(['renamed', project.id], audience.space, project);
    const projectType = project.drawingType === 'mindcove' ? 'mindcove' : project.projectType;
    // `project.title` must already be the new title, which is why the old one is passed in. This
    // `projectType` replaces the one from `itemLog`.
    const log = { logcmd: 'PROJECT-RENAMED' as const, logdata: { projectType, oldtitle, newtitle: project.title } };
    this.announceItem('atelionproject_rename', project, audience, { activity, ...(naming ? {} : log) });
  }

  /** The members of the item's workspace, or outside of workspaces its own. When they cannot be looked up, the user alone. */
  async getAudience({ id, company }: Pick<QZ_Project, 'id' | 'company'>, spaceId: string): Promise<Audience> {
    const user = QZ_UserSession.getUser();
    const clientid = company || user.company;
    // The title is unknown here; the lookup's answer fills it in, and it stays empty if that
    // fails.
    if (spaceId && spaceId !== 'default') return this.getSpaceAudience({ id: spaceId, title: '', clientid });
    const answer = await QZ_ProjectManager.getProjectInfoData(clientid, id).catch(() => null);
    return audienceOf(answer?.collaborators, { id: 'default', title: 'Default space', clientid });
  }

  async getSpaceAudience({ id, title, clientid }: NamedSpace): Promise<Audience> {
    const answer = await QZ_AtelionShareManager.getSpaceShareData(QZ_UserSession.getUser(), id, clientid).catch(() => null);
    return audienceOf(answer?.collaborators, { id, title: answer?.title || title, clientid: answer?.clientid || clientid });
  }

  logSpaceAction(logtype: string, text: string, data: LogData | undefined, collaborators: string[], except?: string[]): void {
    const user = QZ_UserSession.getUser();
    // Without data these fall back to empty strings, while the project's id and name are set only
    // when both are there.
    const { spaceid = '', spacename: spaceName = '', projectType = '', projectid, projectname } = data ?? {};
    const open = qz_main.atelionController?.selectedAtelion;
    const log = Object.assign(new QZ_Log(), made(logtype), {
      log: text,
      collaborators,
      except,
      clientid: user.company,
      spaceid,
      spaceName,
      projectType,
      ...(projectid && projectname ? { projectid, projectName: projectname } : {}),
      logdata: data && Object.keys(data).length > 0 ? JSON.stringify(data) : null,
      coverArt: open?.coverArt ? open.coverArtImage : null,
    });
    // Not awaited, so the caller goes on before the record is stored.
    QZ_LogManager.logSpaceNotification(user, log).catch(ignore);
  }

  logNewMember(receiver: string, logtype: string, text: string, projectid: string, projectName: string): void {
    // `made` runs once for each record, so the log and the alert get different ids. The text goes
    // into the log, the receiver into the alert.
    const log = Object.assign(new QZ_Log(), made(logtype), { log: text, projectid });
    const alert = Object.assign(new QZ_LogShared(), made(logtype), { projectid, projectName, receiver });
    QZ_LogManager.add(QZ_UserSession.getUser().company, log, alert).catch(ignore);
  }

  /**
   * The text comes last here but third in `logNewMember`. All are strings, so the type checker
   * would not notice a swap.
   */
  logDelMember(receiver: string, projectid: string, projectName: string, text: string): void {
    this.logNewMember(receiver, 'DEL-MEMBER', text, projectid, projectName);
  }
}

const creations: Record<string, LogType> = { mindcove: 'ADD-MINDCOVE', flow: 'ADD-FLOW', doc: 'ADD-DOC' };

/** What the user did stands, also when others are not told. */
const ignore = () => {};

function made(logtype: string) {
  const { username, firstName } = QZ_UserSession.getUser();
  return { id: guidGenerator(), creator: username, creatorName: firstName, logtype };
}

/**
 * A failed lookup passes undefined, which becomes an empty list and leaves the user as the only
 * id. Members without a `userid` are dropped from `ids` but stay in `members`.
 */
function audienceOf(members: MemberRecord[] = [], space: NamedSpace): Audience {
  const ids = members.map(({ userid }) => userid).filter(Boolean);
  if (!ids.some(QZ_UserSession.isUser)) ids.push(QZ_UserSession.getUser().username);
  return { ids, members, space: { ...space, projects: [] } };
}

/**
 * The keys must keep this spelling, because `logSpaceAction` reads them back by name to fill the
 * record.
 */
const itemLog = ({ id, title, projectType }: QZ_Project, space: NamedSpace): LogData => ({
  spaceid: space.id,
  spacename: space.title,
  projectid: id,
  projectname: title,
  projectType,
});
