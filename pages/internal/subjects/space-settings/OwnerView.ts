/*
 * Lets the user pick an accepted member of the team and, after a confirming question, transfers
 * the workspace to that person. The first drawing starts loading the members and shows a skeleton,
 * or the problem, until there is a list. After that, `isAsking` decides between the list and the
 * question, and show() makes each move between them. Loading and transfer run through the same
 * Steps, so they share one line for problems.
 */
import { html, type TemplateResult } from 'lit';
import { QZ_LicenseManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { skeleton } from '#common/widgets/progress.ts';
import { person } from '../sharing/MemberList.ts';
import { errorLine, Steps } from '../sharing/parts.ts';
import { transferSpace } from '../workspaces/spaces.ts';

interface Mate {
  email: string;
  name: string;
}

/** Hands a workspace to somebody of the team, in two steps. */
export class OwnerView {
  private readonly steps: Steps;
  private loading?: Promise<void>;
  /**
   * Undefined until the members have been loaded; an empty list means that nobody can take over.
   */
  private mates?: Mate[];
  private chosen = '';
  private isAsking = false;

  constructor(
    private readonly space: QZ_Atelion,
    private readonly redraw: () => void,
    private readonly close: () => void,
  ) {
    this.steps = new Steps(redraw);
  }

  draw(): unknown {
    // The promise is kept, so further drawings do not send the request again.
    this.loading ??= this.steps.run(() => this.loadMembers());
    const { mates, steps } = this;
    if (!mates) return steps.problem ? errorLine(steps.problem) : skeleton();
    if (mates.length === 0)
      return html`<p class="qz-quiet">Ownership can be handed only to another member who has accepted the invitation.</p>`;
    return [this.isAsking ? this.question() : this.choice(mates), errorLine(steps.problem)];
  }

  /** Somebody has joined the team, whom an answer on its way may lack. */
  renew(): void {
    // Does nothing before the first drawing, which loads a current list anyway. Otherwise the new
    // request waits for the one before it, so that an older answer cannot replace a newer one.
    this.loading = this.loading?.then(() => this.loadMembers()).then(this.redraw, reportError);
  }

  private choice(mates: Mate[]): TemplateResult {
    const row = ({ email: userid, name }: Mate) =>
      html`<label class="qz-check sharing-row">
        <input type="radio" name="ssOwner" value=${userid} .checked=${userid === this.chosen} @change=${() => this.show(userid, false)} />
        ${person({ userid, name })}
      </label>`;
    return html`<div role="radiogroup" aria-label="New owner">${mates.map(row)}</div>
      <div><button class="qz-btn is-main is-large" ?disabled=${!this.chosen} @click=${() => this.show(this.chosen, true)}>Next</button></div>`;
  }

  private question(): TemplateResult {
    const { space, chosen, steps } = this;
    // The dialog closes only after the transfer has succeeded. `chosen` is never empty here,
    // because "Next" is disabled until somebody is selected.
    const transfer = () => steps.run(() => transferSpace(space, chosen).then(this.close));
    return html`<p role="alert">Move "${space.title}" to ${chosen}? You lose access to this space right away.</p>
      <div class="qz-line">
        <button class="qz-btn is-large" @click=${() => this.show(chosen, false)}>Back</button>
        <button class="qz-btn is-large is-danger" ?disabled=${steps.isRunning} @click=${transfer}>Hand over</button>
      </div>`;
  }

  private show(chosen: string, isAsking: boolean): void {
    this.chosen = chosen;
    this.isAsking = isAsking;
    // A message about the previous attempt would otherwise remain under the new view.
    this.steps.problem = '';
    this.redraw();
  }

  private async loadMembers(): Promise<void> {
    const user = QZ_UserSession.getUser();
    // For a member of somebody else's team, the licence is looked up under the team's owner; for
    // the owner, or where no owner is named, under the user's company.
    const owner = (!user.isTeamLicenseOwner && user.teamLicenseOwner) || user.company;
    const answer = await QZ_LicenseManager.getLicenseData(user, owner, false).catch(() => {
      throw new Error('License members could not be loaded.');
    });
    // Without an answer the list becomes empty rather than staying undefined, so the view shows
    // its hint instead of a lasting skeleton. The user is left out as a possible successor.
    this.mates = (answer?.userLicenses ?? []).filter(
      ({ status, email }) => status === 'accepted' && email && !QZ_UserSession.isUser(email),
    );
  }
}
