/*
 * Opens the dialog in which a workspace or a project is shared, and joins its parts: members,
 * invitations and public link. All of them redraw through one function that belongs to that
 * opening. The member list starts loading before the dialog exists, and invitations wait for it.
 * While the dialog is open, messages about what others do reload the lists or close it.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { projectShareURL, spaceShareURL } from '#common/utils/addresses.ts';
import { copyText } from '#common/widgets/copy-text.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { Invitations } from './Invitations.ts';
import { loadSiblings } from './links.ts';
import { MemberList } from './MemberList.ts';
import type { ShareTarget } from './open.ts';
import { ProjectLink } from './ProjectLink.ts';
import { SharedMembers } from './SharedMembers.ts';
import { SpaceLink } from './SpaceLink.ts';
import { TeamController } from './TeamController.ts';
import { panelWording } from './wording.ts';

declare global {
  interface QZ_Main {
    sharingController?: QZ_SharingController;
  }
}

/** The panel that shares a workspace or a project. Each opening has its own state, so late answers reach nobody. */
export class QZ_SharingController {
  /**
   * Outlives the single openings, so each of them works with the same team list.
   */
  readonly teamController = new TeamController();

  private dialog?: Dialog<void>;

  /** Resolves when the panel has closed. */
  async open(target: ShareTarget, emails = ''): Promise<void> {
    // At most one panel is open, and its successor starts with fresh objects.
    this.close();
    const { space, project } = target;
    // Undefined until the body is first drawn, so a redraw that comes earlier does nothing. It
    // stays with this opening, whereas this.dialog moves on to the next.
    let shown: Dialog<void> | undefined;
    const redraw = () => shown?.redraw();
    const members = new SharedMembers(target);
    const list = new MemberList(members, redraw);
    // Loading starts here, and its promise is handed on for the invitations to wait for.
    const invitations = new Invitations(members, this.teamController, list.load(), redraw);
    // Runs before the dialog opens. The addresses stand in the field at the first drawing.
    if (emails) invitations.inviteTyped(emails);
    const links = new ProjectLink(panelWording, redraw, loadSiblings, target.privacy);
    const spaceLink = space && new SpaceLink(space, panelWording, panelWording, redraw);
    const link = () => html`<section class="sharing-link">${project ? links.draw(project) : spaceLink?.draw()}</section>`;

    // Waits until the panel is closed; only then is the editor drawn again below.
    await openDialog({
      title: space ? 'Sharing this space : ' : 'Sharing this project : ',
      named: (space ?? project).title,
      width: 520,
      closesOutside: true,
      body: (dialog) => {
        // The body runs at each redraw, but messages are to be followed once, so only the first
        // run subscribes.
        if (!shown) follow(target, list, this.teamController, dialog);
        shown = this.dialog = dialog;
        // The team list takes the place of the whole body, and the footer changes by the same
        // flag.
        if (invitations.showsTeam) return html`<div class="sharing">${invitations.drawTeam()}</div>`;
        const { canAdmin } = members;
        // What stands for something in another tool has nothing to show to visitors.
        const hasLink = canAdmin && project?.projectType !== 'thirdpartyapp';
        return html`<div class="sharing">${canAdmin ? invitations.draw() : nothing}${list.draw()}${members.list ? this.spaceRow(target) : nothing}${hasLink ? link() : nothing}</div>`;
      },
      footer: (dialog) =>
        invitations.showsTeam
          ? invitations.teamButtons()
          : html`<button class="qz-btn is-large" @click=${() => copyMemberLink(target)}>
                ${icon('link')}${project ? 'Copy project link' : 'Copy space link'}
              </button>
              <span class="qz-grow"></span>
              <button class="qz-btn is-main is-large" @click=${() => dialog.close()}>Done</button>`,
    });
    qz_main.editorController?.redraw();
  }

  close(): void {
    this.dialog?.close();
  }

  /** The members of a project's workspace are not among its own. A user who may not see these is not led to those. */
  private spaceRow({ project, privacy }: ShareTarget): unknown {
    // A project without a workspace, or in the one called "default", has no wider circle of
    // members to show.
    if (!project?.spaceId || project.spaceId === 'default') return nothing;
    // The text depends on the move: before it the board is the user's alone, afterwards everyone
    // in the workspace can open it, and the button appears.
    if (privacy && !privacy.isOver)
      return html`<p class="qz-quiet">Only you see this board. The first invitation or public link moves it to ${privacy.movesTo}.</p>`;
    const show = async () => {
      // Only the two ids are known from the project, so the workspace record is built from them.
      const space = Object.assign(new QZ_Atelion(), { id: project.spaceId, clientid: project.company });
      // A trial load. If it fails, the reason is told and this panel stays. If it succeeds,
      // opening the other panel closes this one and loads the members anew.
      await new SharedMembers({ space }).load().then(() => this.open({ space }), tellProblem);
    };
    return html`<div class="sharing-row">
      <span class="qz-grow qz-quiet">${privacy ? `It is in ${privacy.movesTo} now. Everyone there can open it too.` : 'Everyone in its space can open it too.'}</span><button class="qz-btn" @click=${show}>Space Members</button>
    </div>`;
  }
}

/** The panel shows what others change meanwhile, and goes with what it shares. */
function follow(target: ShareTarget, list: MemberList, team: TeamController, dialog: Dialog<void>): void {
  // The workspace decides if the target has one, otherwise the project.
  const { id } = target.space ?? target.project;
  qz_main.dashboardRtcController?.follow(({ cmd, space, project, userObj }) => {
    // Handled before the ids are compared, because the team list does not depend on what is being
    // shared.
    if (cmd === 'atelion_removeteammember') return void team.list().then(dialog.redraw, reportError);
    // A message about a project is compared by the project's id, even if it names a workspace as
    // well.
    if ((project ?? space)?.id !== id) return;
    // Removing someone else only reloads the list. The panel closes if the removed person is the
    // user, who has no more business here.
    const isRemoved = cmd.endsWith('_removecollaborator') && QZ_UserSession.isUser(userObj?.userid ?? '');
    if (isRemoved || cmd.endsWith('delete')) dialog.close();
    else void list.load();
  }, dialog.lifetime);
}

function copyMemberLink({ space, project }: ShareTarget): void {
  const address = space ? spaceShareURL(space.id) : projectShareURL(project);
  // Without an address nothing is copied and no message appears.
  if (address) void copyText(address, 'Link copied. Only members you shared with can open it');
}
