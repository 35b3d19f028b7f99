import { html, nothing } from 'lit';
import { icon } from '../../../common/icons.ts';
import { QZ_ProjectManager } from '../../../common/managers.ts';
import { ActivityFeed } from '../../../common/notices/ActivityFeed.ts';
import { operationSeparator, recordActivity } from '../../../common/notices/activity.ts';
import { activityList } from '../../../common/notices/activity-list.ts';
import { QZ_UserSession } from '../../../common/QZ_UserSession.ts';
import type { QZ_Activity } from '../../../common/records/QZ_Activity.ts';
import { display_ActionIndicator } from '../../../common/utils/notices.ts';
import { dropDown, searchField } from '../../../common/widgets/controls.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';

const panel = 'qzNavActivityBtn';

const categories = { all: 'Everything', project: 'Project', page: 'Pages', revision: 'Revisions', workflow: 'Workflow' };

/** Records what the user does in the project, and lists what all have done. `qz_main.activityController`. */
export class ActivityController {
  category = 'all';
  search = '';
  lastActivity: QZ_Activity | null = null;
  /** Started when the panel first shows, and kept while it is closed. */
  private feed: ActivityFeed | undefined;
  private searchTimer = 0;

  constructor(private readonly editor: EditorController) {}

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
    const space = { id: projectObj.spaceId || 'default', title: '', clientid: projectObj.company };
    this.lastActivity = recordActivity([operation], space, projectObj, { type, label, action, thumb: thumb ?? '' });
    this.feed?.addActivitySync({ ...this.lastActivity, createDate: new Date() });
  }

  /** Lists from the newest entry on. */
  filterActivities(category = this.category): ActivityFeed {
    const { id = '', company = '' } = this.editor.projectObj ?? {};
    clearTimeout(this.searchTimer);
    this.category = category;
    this.feed = new ActivityFeed(
      (...page) => QZ_ProjectManager.listProjectActivity(QZ_UserSession.getUser(), company, id, ...page),
      () => this.editor.redraw(),
      category,
      this.search.trim(),
    );
    void this.feed.listActivityFromServer();
    return this.feed;
  }

  /** Goes to what an entry is about. */
  async openAction({ type, operation }: QZ_Activity): Promise<void> {
    const { editor } = this;
    const [verb, second = '', third = ''] = operation.split(operationSeparator);
    qz_main.closeDialog?.();
    if (type === 'workflow') return (await editor.use('pageController'))?.openPageGrid('workflow', { isForced: true });
    if (type === 'symbol') {
      editor.openNavBarContent('qzNavElementBtn');
      return (await editor.use('componentList'))?.addComponents(editor.projectObj?.id ?? '');
    }
    if (type !== 'page' && type !== 'revision') return;
    const page = QZ_PagePool.getPage(type === 'page' ? second : third);
    if (!page) return display_ActionIndicator('Page not found');
    if (page.navHide && editor.isViewing) return display_ActionIndicator('This page is hidden from view');
    await editor.viewPage(page);
    if (type === 'revision' && verb !== 'deletedrevision') await (await editor.use('revisionController'))?.previewByID(second);
  }

  panelTools(): unknown {
    return html`<button class="qz-tool is-small" aria-label="Refresh" @click=${() => this.filterActivities()}>${icon('refresh')}</button>`;
  }

  panelContent(): unknown {
    if (!this.editor.projectObj) return nothing;
    const search = (text: string) => {
      this.search = text;
      clearTimeout(this.searchTimer);
      this.searchTimer = window.setTimeout(() => this.filterActivities(), 200);
    };
    const category = { value: this.category, write: (chosen: string) => this.filterActivities(chosen) };
    return html`<div class="qz-side-tools">
        ${searchField('Search activity', { value: this.search, write: search })}
        ${dropDown<string>('Category', category, categories, { id: 'qzActivityListSelect' })}
      </div>
      ${activityList(this.feed ?? this.filterActivities(), { open: (entry) => this.openAction(entry) })}`;
  }
}

declare global {
  interface QZ_Main {
    activityController?: ActivityController;
  }
}
