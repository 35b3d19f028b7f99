/*
 * Takes in what the user does in a project and lists the entries of all in a panel of the side
 * rail. A new entry goes to storage and also straight into `feed`, so an open list shows it
 * without asking the service again. The feed begins when the panel is first drawn; until then
 * entries are just stored. Opening an entry leads to its page, thread or revision, and `leftPage`
 * remembers where the user came from until they are back there.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_ProjectManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Activity } from '#common/records/QZ_Activity.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { alert } from '#common/widgets/questions.ts';
import { ActivityListing } from '#subjects/notices/ActivityListing.ts';
import { createActivity, operationSeparator, recordActivity, storeActivity } from '#subjects/notices/activity.ts';
import { activityList } from '#subjects/notices/activity-list.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { askLine } from '../../window/ask-line.ts';

/**
 * Has to equal the panel's `id` in `feature.ts`: `activityOpen` compares it with the panel that
 * shows, and `openActivityListing` opens by it.
 */
const panel = 'qzNavActivityBtn';

/**
 * The keys are the `type` values that entries carry, such as the 'note' that `addNote` writes; the
 * values are the labels of the filters.
 */
const categories = {
  project: 'Project',
  page: 'Pages',
  revision: 'Revisions',
  workflow: 'Workflow',
  comment: 'Comments',
  doc: 'Documents',
  note: 'Notes',
};

const spaceOf = ({ spaceId, company }: QZ_Project) => ({ id: spaceId || 'default', title: '', clientid: company });

/** Records what the user does in the project, and lists what all have done. `qz_main.activityController`. */
export class ActivityController extends ActivityListing {
  /**
   * Set by `addActivity` alone; a note from `addNote` leaves it as it was.
   */
  lastActivity: QZ_Activity | null = null;
  /** The page that was open before entries led elsewhere. */
  private leftPage = '';

  constructor(private readonly editor: EditorController) {
    super(
      (...page) => {
        // Read at each request and not once in the constructor, so the listing follows the project
        // that is open by then.
        const { id = '', company = '' } = editor.projectObj ?? {};
        return QZ_ProjectManager.listProjectActivity(QZ_UserSession.getUser(), company, id, ...page);
      },
      () => editor.redraw(),
    );
  }

  get activityOpen(): boolean {
    return this.editor.currentNavBarEditorShown === panel;
  }

  /** Opens the panel, or closes it. */
  openActivityListing(): void {
    this.editor.openNavBarContent(this.activityOpen ? '' : panel);
  }

  /** `operation` is a verb and its values, joined by "--__--"; `action` says that the entry leads somewhere. A file keeps none. */
  addActivity(type: string, operation: string, label: string, action: boolean, thumb: string | null = null): void {
    const { projectObj } = this.editor;
    if (!projectObj || qz_main.FILEMODE) return;
    this.lastActivity = recordActivity([operation], spaceOf(projectObj), projectObj, { type, label, action, thumb: thumb ?? '' });
    // The entry gets the time of this machine here, so that the list can show it at once.
    this.feed?.addActivitySync({ ...this.lastActivity, createDate: new Date() });
  }

  /** A line of the user's own among the entries. False when it is not stored, which the user is told. */
  async addNote(text: string): Promise<boolean> {
    const { projectObj } = this.editor;
    const label = text.trim();
    if (!label) await alert('Note cannot be empty');
    if (!label || !projectObj) return false;
    const note = createActivity(['addednote', projectObj.id], spaceOf(projectObj), projectObj, {
      type: 'note',
      label,
      action: false,
      thumb: '',
    });
    // Stored first and shown after, so a note that failed does not stand in the list.
    try {
      await storeActivity(note);
    } catch (error) {
      tellProblem(error);
      return false;
    }
    this.feed?.addActivitySync({ ...note, createDate: new Date() });
    return true;
  }

  async goBackBtn(): Promise<void> {
    const page = QZ_PagePool.getPage(this.leftPage);
    // Cleared before the page opens, so that a redraw meanwhile no longer offers the way back. If
    // the page is gone from the pool, the button just disappears.
    this.leftPage = '';
    if (page) await this.editor.viewPage(page);
    this.editor.redraw();
  }

  /** Goes to what an entry is about. */
  async openAction({ type, operation }: QZ_Activity): Promise<void> {
    const { editor } = this;
    // The place of the page id depends on the type. For a page it comes second: "verb--__--p1". A
    // revision or comment has its own id second and its page third: "verb--__--r1--__--p1" gives
    // `second` = "r1" and `third` = "p1".
    const [verb, second = '', third = ''] = operation.split(operationSeparator);
    qz_main.closeDialog?.();
    if (type === 'workflow') return (await editor.use('pageController'))?.openPageGrid('workflow', { isForced: true });
    if (type === 'symbol') {
      editor.openNavBarContent('qzNavElementBtn');
      return (await editor.use('componentList'))?.addComponents(editor.projectObj?.id ?? '');
    }
    if (type === 'doc') return (await editor.use('docsController'))?.openDocHandler();
    if (type !== 'page' && type !== 'revision' && type !== 'comment') return;
    const page = QZ_PagePool.getPage(type === 'page' ? second : third);
    if (!page) return display_ActionIndicator('Page not found');
    if (page.navHide && editor.isViewing) return display_ActionIndicator('This page is hidden from view');
    // `||=` keeps the first page left: going by entries from A to B and then to C still offers the
    // way back to A.
    if (page !== editor.page) this.leftPage ||= editor.page?.eid ?? '';
    await editor.viewPage(page);
    if (type === 'comment') await ((await editor.use('commentController')) ?? (await editor.use('pinController')))?.openThread(second);
    // A deleted revision has nothing to preview, so its entry leads just to the page.
    if (type === 'revision' && verb !== 'deletedrevision') await (await editor.use('revisionController'))?.previewByID(second);
  }

  panelTools(): unknown {
    const askNote = () => askLine('Add a note to the activity', { label: 'Note', action: 'Add' }, (text) => this.addNote(text));
    const add = html`<button class="qz-tool is-small" aria-label="Add note" @click=${askNote}>${icon('plus')}</button>`;
    return html`${this.editor.EDITOR ? add : nothing}
      <button class="qz-tool is-small" aria-label="Refresh" @click=${() => this.restart()}>${icon('refresh')}</button>`;
  }

  panelContent(): unknown {
    if (!this.editor.projectObj) return nothing;
    const left = QZ_PagePool.getPage(this.leftPage);
    // The user may have returned by another way than the button. `left` still holds that page in
    // this draw, which is why the button below also asks for `leftPage`.
    if (left === this.editor.page) this.leftPage = '';
    const back = html`<button class="qz-btn" id="qzActivityGoBackBtn" @click=${() => this.goBackBtn()}>
      ${icon('chevron-left')}<span class="qz-clip">Back to ${left?.pageName}</span>
    </button>`;
    return html`<div class="qz-side-tools">${this.drawFilters(categories)}${left && this.leftPage ? back : nothing}</div>
      ${activityList(this.feed ?? this.restart(), { open: (entry) => this.openAction(entry), nameOf })}`;
  }
}

/** A page is named after it was added. */
function nameOf({ type, operation }: QZ_Activity): string | undefined {
  // Looks the page up by its id at each draw, so a later name shows too. Other types, and pages no
  // longer in the pool, give undefined.
  const [, eid = ''] = operation.split(operationSeparator);
  return type === 'page' ? QZ_PagePool.getPage(eid)?.pageName : undefined;
}

declare global {
  interface QZ_Main {
    activityController?: ActivityController;
  }
}
