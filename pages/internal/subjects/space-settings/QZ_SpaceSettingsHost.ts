/*
 * Opens the dialogs that create a workspace, change its settings, or share, duplicate and send a
 * single board. The settings dialog builds its views once and draws the one whose tab is selected,
 * so typed text and loaded lists survive a change of tab. The user's rights determine which tabs
 * there are. The views are made before the dialog exists and reach it through functions that work
 * from its first drawing on.
 */
import { html } from 'lit';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { notice } from '#common/widgets/notice.ts';
import { tabs } from '#common/widgets/tabs.ts';
import type { Notice } from '#contract/notices/channel.ts';
import { longestTitle } from '#contract/records/ProjectRecord.ts';
import { linkCaps } from '../sharing/links.ts';
import { mayShare } from '../sharing/open.ts';
import { ProjectLink } from '../sharing/ProjectLink.ts';
import { errorLine, Steps, sharingField } from '../sharing/parts.ts';
import { SpaceLink } from '../sharing/SpaceLink.ts';
import { boardWording, listedWording, spaceWording, type Wording } from '../sharing/wording.ts';
import { openCopyDialog } from '../workspaces/dialogs.ts';
import { openFormDialog } from '../workspaces/form-dialog.ts';
import { duplicateItem } from '../workspaces/items.ts';
import { createSpace, leaveSpace, renameSpace, trashSpace } from '../workspaces/spaces.ts';
import { ActivityView, type ProjectOpener } from './ActivityView.ts';
import { OwnerView } from './OwnerView.ts';
import './space-settings.css';

export type SettingsView = 'rename' | 'link' | 'activity' | 'owner' | 'delete' | 'leave';

/** The settings of a workspace, and the small dialogs of one board. Lists learn of each change from its notice. */
export const QZ_SpaceSettingsHost = {
  /** Opens the settings on the view that is asked for, if the user's role has it. */
  async open(space: QZ_Atelion, action: SettingsView, projects: ProjectOpener): Promise<void> {
    // Filled by the first drawing of the body; until then redraw() and close() have no effect.
    let shown: Dialog<void> | undefined;
    const redraw = () => shown?.redraw();
    const close = () => shown?.close();
    const names = viewsOf(space) as Record<SettingsView, string>;
    // A view that the role lacks gives way to the first tab: somebody who neither owns the space
    // nor may share it, and asks for 'delete', lands on 'activity'.
    let view = (action in names ? action : Object.keys(names)[0]) as SettingsView;
    const link = Object.assign(new SpaceLink(space, spaceWording, listedWording, redraw), { isExpanded: true, listsAlways: true });
    const activity = new ActivityView(space, projects, redraw, close);
    const owner = new OwnerView(space, redraw, close);
    // The dialog closes only if the deed resolves to true; on false it stays open.
    const ending = (text: string, deed: string, run: (space: QZ_Atelion) => Promise<boolean>) =>
      html`<p class="qz-quiet">${text}</p>
        <div><button class="qz-btn is-large is-danger" @click=${async () => (await run(space)) && close()}>${deed}</button></div>`;
    // Each view is a function, so only the selected one is drawn, and the team's members are not
    // requested before the ownership tab is first opened. renameView() is called here, once,
    // because the function it returns keeps the typed name between drawings.
    const views: Record<SettingsView, () => unknown> = {
      rename: renameView(space, redraw),
      link: () => html`<div>${link.draw()}</div>`,
      activity: () => activity.draw(),
      owner: () => owner.draw(),
      delete: () => ending('The space goes to the trash with all its projects, and its public links end.', 'Move to trash', trashSpace),
      leave: () => ending('You lose this space and its projects until somebody invites you again.', 'Leave space', leaveSpace),
    };
    const write = (name: SettingsView) => {
      view = name;
      redraw();
    };
    await openDialog({
      title: 'Space settings',
      width: 560,
      closesOutside: true,
      body(dialog) {
        // The body runs again at each redraw, so `shown` must be tested before it is set: only the
        // first run subscribes. Otherwise one joining member would cause several reloads.
        if (!shown) qz_main.dashboardRtcController?.follow({ team_joined: () => owner.renew() }, dialog.lifetime);
        shown = dialog;
        return tabs('Space settings', { value: view, write }, names, html`<div class="sharing space-settings">${views[view]()}</div>`);
      },
    });
  },

  create: (created: (space: QZ_Atelion) => void = () => {}): Promise<void> =>
    openFormDialog({
      title: 'New space',
      note: 'A space keeps projects together, and opens them to its members.',
      label: 'Name',
      action: 'Create',
      // As `run` is async, a title that checkTitle() refuses reaches the form as a rejection. The
      // failure handler stands beside `created`, not after it, so an error thrown by `created` is
      // not reported as a failed creation.
      run: async (title) =>
        createSpace(checkTitle(title, 'name')).then(created, () => {
          throw new Error('The space could not be created.');
        }),
    }),

  async openForBoard(board: QZ_Project, action: 'boardLink' | 'duplicate' | 'sendCopy'): Promise<unknown> {
    if (action === 'sendCopy') return openCopyDialog(board);
    return action === 'duplicate' ? duplicateItem(board) : this.openLink(board, boardWording);
  },

  openLink(board: QZ_Project, words: Wording): Promise<void> {
    let link: ProjectLink | undefined;
    return openDialog({
      title: board.title,
      width: 520,
      closesOutside: true,
      body(dialog) {
        // The link needs the dialog for its redraw, so it is made in the first drawing and then
        // kept with its state. The subscription and the opening of the editor belong in the same
        // branch, or each redraw would repeat them.
        if (!link) {
          link = new ProjectLink(words, () => dialog.redraw());
          // Whoever works on a pinned power-up has changed its link: what the dialog offers is out of date.
          const follow = ({ cmd, projectId }: Notice) =>
            cmd === 'atelionpowerup_updatepubliclink' && projectId === board.id && dialog.close();
          qz_main.dashboardRtcController?.follow(follow, dialog.lifetime);
          // A new link can have its key from the start.
          if (!board.share && linkCaps(board).canEdit) link.openLinkEditor(board);
        }
        return html`<div class="sharing"><div>${link.draw(board)}</div></div>`;
      },
    });
  },
};

/**
 * The order of the keys matters, as the first one is the fallback of open(). An owner who may
 * share gets rename, link, activity, owner and delete; a member who may not share gets activity
 * and leave. A false `managing` adds nothing when spread.
 */
function viewsOf(space: QZ_Atelion): Partial<Record<SettingsView, string>> {
  const managing = mayShare(space) && { rename: 'Name', link: 'Public link' };
  const ending = space.permissionType === 'Owner' ? { owner: 'Ownership', delete: 'Delete' } : { leave: 'Leave' };
  return { ...managing, activity: 'Activity', ...ending };
}

function renameView(space: QZ_Atelion, redraw: () => void): () => unknown {
  const steps = new Steps(redraw);
  let value = space.title;
  const write = (text: string) => {
    // No redraw is needed here, since nothing else in the view depends on the text while it is
    // typed.
    value = text;
  };
  const submit = () =>
    void steps.run(async () => {
      const title = checkTitle(value, 'title');
      // An unchanged title sends no request. If renaming yields false, the space keeps its old
      // title and no notice appears.
      if (title === space.title || !(await renameSpace(space, title))) return;
      space.title = title;
      notice('Space renamed', { icon: 'check' });
    });
  return () => html`<div class="qz-line">
      ${sharingField('Name', { value, write, submit, autofocus: true })}
      <button class="qz-btn is-main is-large" ?disabled=${steps.isRunning} @click=${submit}>Rename</button>
    </div>
    ${errorLine(steps.problem)}`;
}

/**
 * Returns the title without surrounding blanks, which do not count towards the length; a title of
 * exactly `longestTitle` characters passes. The noun only changes the wording of the error.
 */
function checkTitle(given: string, noun: 'name' | 'title'): string {
  const title = given.trim();
  if (!title) throw new Error(`Space ${noun} cannot be empty.`);
  if (title.length > longestTitle) throw new Error(`Space ${noun} cannot exceed ${longestTitle} characters.`);
  return title;
}
