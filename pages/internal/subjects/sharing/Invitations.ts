/*
 * Turns typed addresses, suggestions and ticked team contacts into members, all through one step
 * that adds them one by one and keeps the failures. The panel draws either the short form or the
 * whole team list, depending on showsTeam. Both views share one text, which is the address field
 * in the first and the search in the second, and one chosen role. Invitations wait until the
 * members and the team have been loaded or have failed to load.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { live } from 'lit/directives/live.js';
import { ref } from 'lit/directives/ref.js';
import { icon } from '#common/icons.ts';
import { problemText, tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_TeamMember } from '#common/records/members.ts';
import { isValidEmailAddress } from '#common/utils/text.ts';
import { announce } from '#common/widgets/announce.ts';
import { checkBox, dropDown, toolButton } from '#common/widgets/fields/choices.ts';
import { notice } from '#common/widgets/notice.ts';
import { confirm } from '#common/widgets/questions.ts';
import { invitationSubject } from '#contract/records/SharingRecord.ts';
import { wordsOfMail } from '../account/about-service.ts';
import { copyLink, givenRoles, mayGive, person } from './MemberList.ts';
import { errorLine, reveal, Steps, sharingField } from './parts.ts';
import type { GivenRole, SharedMembers } from './SharedMembers.ts';
import type { TeamController } from './TeamController.ts';

/** The addresses between the commas, each once, with those that are mistyped. */
export function parseInviteEmails(text: string): string[] {
  // Empty pieces vanish because flatMap flattens the empty array: "Ann, ,ann" gives ["ann"].
  // Mistyped addresses stay in the result, and add refuses them one by one.
  const pieces = text.toLowerCase().split(',');
  return [...new Set(pieces.flatMap((piece) => piece.trim() || []))];
}

const noAddress = 'Enter a valid email to add a collaborator';

/** Adding members: by typed addresses, by suggestions, or from the whole list of the team. */
export class Invitations {
  showsTeam = false;

  private text = '';
  private selectedRole: GivenRole = 'Editor';
  /**
   * Holds userids and not contacts, so the ticks outlast a new search or a reloaded team list.
   */
  private readonly picked = new Set<string>();
  private readonly steps: Steps;
  /**
   * Settles without rejecting, so a failed load delays an invitation but does not stop it.
   */
  private readonly ready: Promise<unknown>;

  constructor(
    private readonly members: SharedMembers,
    private readonly team: TeamController,
    loading: Promise<void>,
    private readonly redraw: () => void,
  ) {
    this.steps = new Steps(redraw);
    // If the team cannot be listed, only the suggestions are missing.
    this.ready = Promise.allSettled([loading, members.canAdmin && team.list().then(redraw)]);
  }

  /**
   * The text goes into the field first, because invite later replaces it with the addresses that
   * failed. The panel also calls this for addresses it was opened with.
   */
  inviteTyped(text: string): void {
    this.text = text;
    void this.invite(parseInviteEmails(text));
  }

  draw(): TemplateResult {
    const submit = () => this.inviteTyped(this.text);
    // Blank text gives no suggestions. People who are members already are left out, and at most
    // eight of the rest are drawn.
    const found = this.text.trim() ? this.team.filter(this.text).filter((contact) => !this.isMember(contact)) : [];
    const suggestion = (contact: QZ_TeamMember) =>
      html`<li class="sharing-row">
        <button class="sharing-row qz-grow" @click=${() => this.invite([contact.userid ?? ''])}>
          ${person(contact)}<span class="qz-quiet">${this.selectedRole}</span>
        </button>
        ${this.removeButton(contact)}
      </li>`;
    return html`<div class="qz-line">
        ${sharingField('Emails, separated by commas', { ...this.typing, submit, autofocus: true })}${this.rolePicker()}
        <button class="qz-btn is-large" ?disabled=${this.steps.isRunning} @click=${submit}>Invite</button>
        ${toolButton('Team list', 'users', () => this.showTeam(true))}
      </div>
      ${errorLine(this.steps.problem)}
      ${found.length > 0 ? html`<ul class="sharing-suggestions" aria-label="Suggestions">${found.slice(0, 8).map(suggestion)}</ul>` : nothing}`;
  }

  drawTeam(): TemplateResult {
    const { picked, team } = this;
    // "Select all" works on these contacts only, since the boxes of members are ticked and
    // disabled.
    const open = team.teamMembers.filter((contact) => !this.isMember(contact));
    const pick = (contacts: QZ_TeamMember[], isOn: boolean) => {
      for (const { userid } of contacts) picked[isOn ? 'add' : 'delete'](userid ?? '');
      this.redraw();
    };
    const isPicked = ({ userid }: QZ_TeamMember) => picked.has(userid ?? '');
    // This adds to the team list and not to the shared item. If it fails, the text is still there
    // to correct.
    const submit = () =>
      void this.steps.run(async () => {
        await team.addNewMember(this.text);
        this.text = '';
      });
    // The live directive compares with the box on the page and not with the last drawn value, so a
    // box that the user has just clicked is still set to what picked says.
    const row = (contact: QZ_TeamMember) =>
      html`<li class="sharing-row">
        <label class="qz-check sharing-row qz-grow">
          <input
            type="checkbox"
            ?disabled=${this.isMember(contact)}
            .checked=${live(this.isMember(contact) || isPicked(contact))}
            @change=${() => pick([contact], !isPicked(contact))}
          />${person(contact)}
        </label>
        ${this.removeButton(contact)}
      </li>`;
    const all = checkBox('Select all', { value: open.every(isPicked), write: (isOn) => pick(open, isOn) });
    const shown = team.filter(this.text);
    return html`<div class="qz-line" ${ref(reveal)}>
        ${sharingField('Search the team, or add an email', { ...this.typing, submit })}
        ${this.text.trim() ? html`<button class="qz-btn is-large" @click=${submit}>Add to list</button>` : nothing}
      </div>
      ${errorLine(this.steps.problem)}${open.length > 0 && !this.text.trim() ? all : nothing}
      ${shown.length > 0 ? html`<ul aria-label="Team list">${shown.map(row)}</ul>` : html`<p class="qz-quiet">Nobody here yet. Everyone you invite joins this list.</p>`}`;
  }

  teamButtons(): TemplateResult {
    // Members are filtered out again, because someone ticked earlier may have become a member
    // since then.
    const chosen = this.team.teamMembers.filter((contact) => !this.isMember(contact) && this.picked.has(contact.userid ?? ''));
    const emails = chosen.map(({ userid }) => userid ?? '');
    const share = () => (emails.length > 0 ? this.invite(emails) : notice('No new members selected'));
    return html`<button class="qz-btn is-large" @click=${() => this.showTeam(false)}>${icon('chevron-left')}Back</button>
      <span class="qz-grow qz-clip qz-quiet sharing-picked">${emails.length > 1 ? `${emails.length} Users` : emails[0]}</span>${this.rolePicker()}
      <button class="qz-btn is-main is-large" ?disabled=${this.steps.isRunning} @click=${share}>Share</button>`;
  }

  /** The addresses that have failed stay in the field. */
  private invite(emails: string[]): Promise<void> {
    return this.steps.run(async () => {
      if (emails.length === 0) throw new Error(noAddress);
      // The check for duplicates in add reads the member list, so the list should have arrived
      // first.
      await this.ready;
      if (!mayGive(this.members, this.selectedRole)) return;
      // Remembered to notice typing during the requests. If the field has changed by the end, the
      // new text is kept and the failed addresses are not written over it.
      const typed = this.text;
      const failures = new Map<string, string>();
      // One after the other, and a failure does not stop the rest. If b fails among a, b and c,
      // then a and c are announced and the field keeps "b".
      for (const email of emails) await this.add(email).catch((error) => failures.set(email, problemText(error)));
      const added = emails.filter((email) => !failures.has(email));
      // Others see them in the list.
      if (added.length > 0) announce(`Invited ${added.join(', ')}`);
      void this.tellOfMails(added);
      if (this.text === typed) this.text = [...failures.keys()].join(', ');
      this.picked.clear();
      this.showsTeam = false;
      // Thrown last, after the state is tidied, so that successes count although the step fails.
      // Addresses refused for the same reason give that reason once.
      if (failures.size > 0) throw new Error([...new Set(failures.values())].join('. '));
    });
  }

  private async add(email: string): Promise<void> {
    // The three refusals come before the request, so a refused address changes nothing.
    if (!isValidEmailAddress(email)) throw new Error(noAddress);
    if (QZ_UserSession.isUser(email)) throw new Error('You cannot share it with yourself');
    if (this.members.find(email)) throw new Error('Project already shared with this user');
    await this.members.addCollaborator(email, this.selectedRole);
    this.redraw();
    // The person is a member by now. A failure to list them in the team is told separately and
    // does not turn the invitation into a failed one.
    if (!this.team.IsExist(email)) await this.team.addNewMember(email).catch(tellProblem);
  }

  /** Offers the user a link to hand over, where no mail reaches the invited who have no account yet. */
  private async tellOfMails(emails: string[]): Promise<void> {
    // Addresses without a member record drop out, and so do members who are not marked as invited.
    const invited = emails.flatMap((email) => this.members.find(email) ?? []).filter(({ isInvited }) => isInvited);
    const [first, second] = invited;
    const addresses = invited.map(({ userid }) => userid ?? '');
    // Without an invited member, first is undefined and no words are asked for.
    const words = first && (await wordsOfMail('', addresses, invitationSubject));
    if (!words) return;
    // If there are several, each has the link in its menu.
    const offer = second ? {} : { action: 'Copy a link to hand over', run: () => void copyLink(this.members, first) };
    notice(words, { icon: 'mail', time: 10_000, ...offer });
  }

  private removeButton({ userid, displayName }: QZ_TeamMember): TemplateResult {
    return toolButton('Remove from team list', 'x', async () => {
      // The last step before deletion is the question. A contact without a userid cannot be
      // removed.
      if (!userid || !(await confirm(`Remove "${displayName}" from your Team List?`, { action: 'Remove', danger: true }))) return;
      // The others are told only after the deletion has succeeded. The redraw below follows in
      // both cases.
      await this.team.deleteMember(userid).then(() => this.tellRemoved(userid), tellProblem);
      this.redraw();
    });
  }

  /** The lists of the others lose the contact, too. */
  private tellRemoved(userid: string): void {
    // A target with only a project has no space, so the message carries one with the id "default".
    const { space = { id: 'default' }, project } = this.members.target;
    const about = { space, project, collaborators: this.members.getRTCCollaboratorList(), userObj: { userid } };
    qz_main.dashboardRtcController?.spaceShareSync('atelion_removeteammember', about);
  }

  private rolePicker(): TemplateResult {
    const write = (role: GivenRole) => {
      // One role serves typed addresses, suggestions and ticked contacts alike, and it stays when
      // the view changes.
      this.selectedRole = role;
      this.redraw();
    };
    return html`<span class="sharing-picker">${dropDown<GivenRole>('Select Permission', { value: this.selectedRole, write }, givenRoles)}</span>`;
  }

  private get typing() {
    const write = (text: string) => {
      this.text = text;
      // A new text makes the old refusal out of date, so it goes with the first keystroke.
      this.steps.problem = '';
      this.redraw();
    };
    return { value: this.text, write };
  }

  private showTeam(isShown: boolean): void {
    this.showsTeam = isShown;
    // Clears the text and the problem and redraws, so that a search in the team list does not turn
    // up as an address in the form. The ticks stay.
    this.typing.write('');
  }

  private isMember({ userid }: QZ_TeamMember): boolean {
    // Users count as members themselves, so they are not offered their own address.
    return QZ_UserSession.isUser(userid) || this.members.find(userid ?? '') !== undefined;
  }
}
