/*
 * Lists the members with their roles and offers a menu to those who may manage them. Loading fills
 * the shared member object, and drawing reads it again each time, so a change needs only a request
 * and a redraw. Every change of a role or a permission and every removal goes through one method
 * that tells failures. The permissions under a row are edited on a copy of the member.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import { problemText, tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { displayName } from '#common/records/people.ts';
import { copyToClipBoard4 } from '#common/utils/clipboard.ts';
import { avatar } from '#common/widgets/avatar.ts';
import { switchBox } from '#common/widgets/fields/choices.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { notice } from '#common/widgets/notice.ts';
import { skeleton } from '#common/widgets/progress.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import type { Role } from '#contract/records/ProjectRecord.ts';
import { editorPermissions, invitationSubject, type Permission, reviewerPermissions } from '#contract/records/SharingRecord.ts';
import { wordsOfMail } from '../account/about-service.ts';
import { errorLine } from './parts.ts';
import type { GivenRole, Member, SharedMembers } from './SharedMembers.ts';

/**
 * Feeds both the role picker for invitations and the menu of a member. An owner's role is not
 * among them, so it cannot be given here.
 */
export const givenRoles = { Reviewer: 'Reviewer', Editor: 'Editor', Admin: 'Admin' } as const;

/** Whether the user may give this role. False, after an alert, for an administrator who wants to make another. */
export function mayGive({ shared }: SharedMembers, role: Role): boolean {
  if (role !== 'Admin' || shared.permissionType === 'Owner') return true;
  // Not awaited, so the caller has its answer while the alert is still open.
  void alert('Only Project Owner can add new Administrators. Choose other permissions.');
  return false;
}

export function person(member: { userid: string | null; name: string | null }, remark = ''): TemplateResult {
  const name = displayName(member);
  return html`${avatar({ name, id: member.userid ?? '' }, 'large')}
    <span class="qz-grow qz-clip">
      <span class="sharing-name"><span class="qz-clip" title=${name}>${name}</span> ${remark ? html`<span class="qz-tag">${remark}</span>` : nothing}</span>
      <small class="qz-clip">${member.userid}</small>
    </span>`;
}

/** Copies the link that lets a person join, for the user to pass on where no mail arrives. */
export async function copyLink(members: SharedMembers, member: Member): Promise<void> {
  // Failures are told here, so callers need not wait for the promise or catch anything.
  try {
    await copyToClipBoard4(await members.inviteLink(member));
    notice(`The link is copied: it lets ${member.userid} join here`, { icon: 'link' });
  } catch (error) {
    tellProblem(error);
  }
}

/** The rows of the members, each with what may be done to it. */
export class MemberList {
  private problem = '';
  /** The member whose permissions show, as the user has set them. */
  private restricting?: Member;

  constructor(
    private readonly members: SharedMembers,
    private readonly redraw: () => void,
  ) {}

  /**
   * A failure becomes text instead of a rejection, and success clears the text of an earlier one.
   * Invitations can therefore wait for this promise, and the panel can call it again whenever
   * others change something.
   */
  async load(): Promise<void> {
    this.problem = await this.members.load().then(() => '', problemText);
    this.redraw();
  }

  draw(): unknown {
    const { list, canAdmin } = this.members;
    // A viewer may not see the members where the owner does not want it, and has done nothing wrong.
    if (this.problem && !canAdmin) return html`<p class="qz-quiet" role="status">${this.problem}</p>`;
    // No list and no problem means that the first answer is still on its way.
    if (!list) return this.problem ? errorLine(this.problem) : skeleton();
    if (list.length === 0) return html`<p class="qz-quiet">No members yet - invite people above.</p>`;
    // Rows are keyed by userid, so an element stays with its member when others are added or
    // removed above it.
    const rows = repeat(
      list,
      ({ userid }) => userid,
      (member) => this.row(member),
    );
    const others = html`<p class="qz-quiet">You may not see the other members of this space.</p>`;
    return html`<ul aria-label="Members">${rows}</ul>${this.members.isPartial ? others : nothing}`;
  }

  private row(member: Member): TemplateResult {
    const { userid, type, isInvited, sharePerm } = member;
    // One permission switched off is enough for an Editor. A member without any recorded
    // permissions is not restricted.
    const isRestricted = type === 'Editor' && Object.values(sharePerm ?? {}).includes(false);
    // Only one remark fits, and the first that applies wins: an invited Editor with a permission
    // off shows "Invited".
    const remark = (QZ_UserSession.isUser(userid) && 'You') || (isInvited && 'Invited') || (isRestricted && 'Restricted') || '';
    const open = ({ currentTarget }: Event) => this.openMemberMenu(currentTarget as HTMLElement, member);
    const role = this.members.canManage(member)
      ? html`<button class="qz-btn is-plain" aria-haspopup="menu" aria-description=${displayName(member)} @click=${open}>${type}${icon('chevron-down')}</button>`
      : html`<span class="qz-quiet sharing-role">${type}</span>`;
    // The role is compared as well, because the copy is of no use once the member has another one.
    // After a change from Editor to Reviewer the box disappears.
    const permissions =
      this.restricting?.userid === userid && type === this.restricting.type ? this.permissions(this.restricting) : nothing;
    return html`<li><div class="sharing-row">${person(member, remark)}${role}</div>${permissions}</li>`;
  }

  /** An Editor has them all at first, a Reviewer none. */
  private permissions(member: Member): TemplateResult {
    const isEditor = member.type === 'Editor';
    const toggle = ([name, label]: [string, string]) => {
      const write = (isOn: boolean) => {
        // A new object is built, so the permissions in the member list, which the copy shares at
        // first, are not altered.
        member.sharePerm = { ...member.sharePerm, [name]: isOn };
        // The role is sent unchanged together with all recorded permissions, not just the one that
        // was switched.
        this.change(this.members.updateCollaborator(member, isEditor ? 'Editor' : 'Reviewer', member.sharePerm));
      };
      // A permission that was not recorded takes the default of the role: on for an Editor, off
      // for a Reviewer.
      return switchBox(label, { value: member.sharePerm?.[name as Permission] ?? isEditor, write });
    };
    return html`<div class="sharing-box sharing-options" role="group" aria-label="Permissions">${Object.entries(isEditor ? editorPermissions : reviewerPermissions).map(toggle)}</div>`;
  }

  private openMemberMenu(anchor: HTMLElement, member: Member): void {
    const { members } = this;
    const isShown = this.restricting?.userid === member.userid;
    // Choosing the present role does nothing. For Admin the check comes first, so a refusal sends
    // no request.
    const give = (role: GivenRole) =>
      role !== member.type && mayGive(members, role) && this.change(members.updateCollaborator(member, role));
    const restrict = () => {
      // The copy lets a switch show its new position before the answer arrives. Choosing the entry
      // again drops it.
      this.restricting = isShown ? undefined : { ...member };
      this.redraw();
    };
    // The handler at the end receives a failure of either request, so no notice of success follows
    // a failed one.
    const resend = () =>
      members
        .resendInvite(member)
        .then(() => wordsOfMail('Email invitation has been sent', member.userid ?? '', invitationSubject))
        .then((words) => notice(words, { icon: 'mail', time: 5000 }), tellProblem);
    const remove = async () => {
      const question = `Remove ${displayName(member)} from “${members.shared.title}”?`;
      if (await confirm(question, { action: 'Remove', danger: true })) this.change(members.removeCollaborator(member));
    };
    openMenu(anchor, [
      ...Object.values(givenRoles).map((role) => ({ label: role, checked: role === member.type, run: () => void give(role) })),
      'line',
      (member.type === 'Editor' || member.type === 'Reviewer') && {
        label: isShown ? 'Hide permissions' : 'Permissions',
        icon: 'adjustments-horizontal',
        run: restrict,
      },
      { label: 'Resend invitation', icon: 'mail', run: resend },
      member.isInvited && {
        label: 'Copy a link to hand over',
        icon: 'link',
        // The link carries the role of the invitation, so one for an Admin needs the same right as
        // giving that role.
        run: () => void (mayGive(members, member.type) && copyLink(members, member)),
      },
      'line',
      { label: 'Remove', icon: 'trash', danger: true, run: remove },
    ]);
  }

  private change(work: Promise<void>): void {
    // Closing the permissions discards the copy, whose switch shows a value that was not accepted.
    const refuse = (error: unknown) => {
      this.restricting = undefined;
      tellProblem(error);
    };
    // The catch stands before the redraw, so the rows are drawn again after a failure, too.
    void work.catch(refuse).then(this.redraw);
  }
}
