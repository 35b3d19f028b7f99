/*
 * Keeps the member list of one share target, a workspace or a project, and passes changes to the
 * manager that serves that kind of target. Adding, updating and removing run in the same order:
 * the manager is asked first, then `tell` reloads the list and announces the change to the people
 * concerned. Loading also writes what it learns onto the target's own record, so whoever holds the
 * same space or project sees it too. The list is missing until a first load succeeds, and the
 * methods that read it allow for that.
 */
import { QZ_AtelionShareManager, QZ_ProjectManager, QZ_UserManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { MemberRecord, Role } from '#contract/records/ProjectRecord.ts';
import type { SharePermRecord } from '#contract/records/SharingRecord.ts';
import { mayShare, type ShareTarget } from './open.ts';

export type GivenRole = Exclude<Role, 'Owner'>;

export interface Member extends MemberRecord {
  /** Has no account yet. */
  isInvited?: boolean;
}

/** The members of a workspace or project. A change shows once the service has taken it, and rejects with the reason otherwise. */
export class SharedMembers {
  /** Missing until they are loaded; the owner comes first. */
  list?: Member[];
  /** The user may not see all members of the workspace: the list has only those whom it names anyway. */
  isPartial = false;

  /**
   * The number of the latest load. An answer that arrives after a newer load has begun leaves
   * `list` alone, so a slow answer cannot put an older list back.
   */
  private turn = 0;

  constructor(readonly target: ShareTarget) {}

  get shared() {
    return this.target.space ?? this.target.project;
  }

  get canAdmin(): boolean {
    return mayShare(this.shared);
  }

  /**
   * Addresses match whatever their case. Undefined means either that nobody matches or that the
   * list is not loaded yet.
   */
  find(email: string): Member | undefined {
    return this.list?.find(({ userid }) => userid.toLowerCase() === email.toLowerCase());
  }

  /**
   * The owner's entry is closed to everybody. A user whose own role is Admin manages the others
   * but not themselves, so they cannot change or remove their own access by this rule.
   */
  canManage({ type, userid }: Member): boolean {
    return this.canAdmin && type !== 'Owner' && !(QZ_UserSession.isUser(userid) && this.shared.permissionType === 'Admin');
  }

  /** A workspace also learns its link, and the user's role in it. */
  async load(): Promise<void> {
    const { space, project } = this.target;
    const turn = ++this.turn;
    const answer = await (space ? this.loadSpace(space) : QZ_ProjectManager.getProjectCollaborators(user(), project));
    if (turn !== this.turn) return;
    const { collaborators = [], invited = [] } = answer;
    Object.assign(this.shared, { collaborators });
    // The filter makes a new array, so sorting does not reorder the collaborators just put on the
    // shared record. The sort is stable: Editor, Owner, Reviewer becomes Owner, Editor, Reviewer,
    // and everyone but the owner stays in the order of the answer.
    const members = collaborators
      .filter(({ userid }) => userid)
      .sort((one, other) => Number(other.type === 'Owner') - Number(one.type === 'Owner'));
    this.list = [...members, ...invited.map((member) => ({ ...member, isInvited: true }))];
  }

  async addCollaborator(userid: string, role: GivenRole): Promise<void> {
    // Only a project can carry `privacy`. Its end is awaited before the service is asked, so if
    // that rejects, nobody is added.
    await this.target.privacy?.end();
    const answer = await this.manager.addCollaborator(user(), this.shared.id, userid, role);
    if (answer !== 'success') throw new Error(answer === 'spam' ? 'Temporary e-mail addressess not accepted' : 'Some error occurred');
    await this.tell('add', userid);
    const { project } = this.target;
    // This has to follow `tell`, whose reload puts the new member into the list. Someone without
    // an account gets neither the live message nor the log entry; someone whom the list lacks, as
    // after a failed reload, still gets both.
    if (!project || this.find(userid)?.isInvited) return;
    const messageStr = `has added you as "${role}" for the project "${project.title}"`;
    const logdata = { projectid: project.id, projectname: project.title };
    qz_main.dashboardRtcController?.projectShareSync('project_share', {
      collaborators: [userid],
      messageStr,
      logcmd: 'ADD-MEMBER',
      logdata,
    });
    qz_main.logController?.logNewMember(userid, 'ADD-MEMBER', messageStr, project.id, project.title);
  }

  async updateCollaborator({ userid }: Member, role: GivenRole, sharePerm?: SharePermRecord): Promise<void> {
    // A rejection here leaves the method before `tell`, so no change is announced that the service
    // did not take.
    await this.manager.updateCollaborator(user(), this.shared.id, userid, role, sharePerm);
    await this.tell('modify', userid);
  }

  async removeCollaborator({ userid }: Member): Promise<void> {
    await this.manager.removeCollaborator(user(), this.shared.id, userid);
    await this.tell('remove', userid);
    const { project } = this.target;
    if (project) qz_main.logController?.logDelMember(userid, project.id, project.title, '');
  }

  resendInvite(member: Member): Promise<void> {
    const { space, project } = this.target;
    if (space) return QZ_AtelionShareManager.sendSpaceInvite(user(), space.id, space.clientid, space.title, space.coverArtImage, member);
    return QZ_UserManager.sendInvite(project.company, user(), project, member.userid, member.type, false);
  }

  inviteLink({ userid }: Member): Promise<string> {
    const { space, project } = this.target;
    return space
      ? QZ_AtelionShareManager.getSpaceInviteLink(user(), space.id, userid)
      : QZ_UserManager.getInviteLink(user(), project.id, userid);
  }

  /**
   * Live messages go to people with an account, so the invited are left out. Before the first load
   * this is empty.
   */
  getRTCCollaboratorList(): string[] {
    return (this.list ?? []).filter(({ isInvited }) => !isInvited).map(({ userid }) => userid);
  }

  private get manager() {
    return this.target.space ? QZ_AtelionShareManager : QZ_ProjectManager;
  }

  private async loadSpace(space: NonNullable<ShareTarget['space']>) {
    const answer = await QZ_AtelionShareManager.getSpaceShareData(user(), space.id, space.clientid);
    const { title, creator, share, publicURL, urlslug, permissionType, sharePerm } = answer;
    // Only an explicit false counts. Without `sharePerm`, or without this field in it, the list is
    // taken as complete.
    this.isPartial = sharePerm?.canViewMembers === false;
    Object.assign(space, { title, creator, share, permissionType, publicURL: publicURL || urlslug || space.id });
    return answer;
  }

  private async tell(change: 'add' | 'modify' | 'remove', userid: string): Promise<void> {
    // The change stands, also when the list cannot follow.
    await this.load().catch(() => {});
    const { space, project } = this.target;
    // The person concerned is added because a removed member is gone from the reloaded list but
    // still has to hear of it: after c is removed from a, b and c, this gives a, b, c. For an
    // added member who is listed already, the set avoids a second entry.
    const collaborators = [...new Set([...this.getRTCCollaboratorList(), userid])];
    const about = { userObj: { userid }, notifyCollaborators: [userid] };
    if (project)
      return qz_main.dashboardRtcController?.spaceShareSync(`ateliondefault_${change}collaborator`, { project, collaborators, ...about });
    const log = change === 'add' ? { logcmd: 'ADD-SPACE-MEMBER' as const } : {};
    qz_main.logController?.announceSpace(`atelion_${change}collaborator`, space, collaborators, { ...about, ...log });
  }
}

/**
 * Taken off its class, so it runs without `QZ_UserSession` as `this`. It is called anew for each
 * request instead of keeping one user.
 */
const user = QZ_UserSession.getUser;
