import type { ActivityRecord } from '../../../../contract/records/LogRecord.ts';
import { QZ_ProjectManager } from '../../common/managers.ts';
import { ActivityFeed } from '../../common/notices/ActivityFeed.ts';
import { operationSeparator } from '../../common/notices/activity.ts';
import { QZ_UserSession } from '../../common/QZ_UserSession.ts';
import type { QZ_Activity } from '../../common/records/QZ_Activity.ts';
import type { QZ_Atelion } from '../../common/records/QZ_Atelion.ts';
import { alert } from '../../common/widgets/questions.ts';
import type { AtelionController } from '../AtelionController.ts';

/** The activity of one workspace at a time. Its feed outlasts closing the side bar. */
export class QZ_ActivityController {
  feed?: ActivityFeed;
  category = 'all';
  search = '';

  private space?: QZ_Atelion;
  private timer = 0;

  constructor(private readonly atelion: AtelionController) {}

  openActivityListing(space: QZ_Atelion): void {
    if (space.id === this.space?.id) return;
    this.space = space;
    this.filterActivities('all');
  }

  filterActivities(category: string): void {
    this.category = category;
    this.search = '';
    this.restart();
  }

  /** Once the user pauses in typing. */
  searchActivity(text: string): void {
    this.search = text;
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => this.restart(), 200);
  }

  /** What is still under way for the feed before goes to that one, which nobody sees. */
  restart(): void {
    clearTimeout(this.timer);
    if (!this.space) return;
    const { id, clientid } = this.space;
    this.feed = new ActivityFeed(
      (...page) => QZ_ProjectManager.listSpaceActivity(QZ_UserSession.getUser(), clientid, id, ...page),
      () => this.atelion.main.redraw(),
      this.category,
      this.search.trim(),
    );
    void this.feed.listActivityFromServer();
  }

  addActivitySync(activity: ActivityRecord): void {
    if (activity.spaceid === this.space?.id) this.feed?.addActivitySync(activity);
  }

  /** The title of an item of the open workspace. */
  getProjectName(projectid: string): string | undefined {
    return this.atelion.openSpace?.projects?.find(({ id }) => id === projectid)?.title;
  }

  /** Opens the item, at the page that the entry names. */
  async openAction({ projectid, type, operation }: QZ_Activity): Promise<void> {
    if (!projectid) return;
    const { projectController } = this.atelion;
    const project = await projectController.findProject(projectid);
    if (!project || project.spaceId !== this.space?.id) return alert('Project not found');
    const [, second, third] = operation.split(operationSeparator);
    await projectController.openProject(project, { page: second, comment: third }[type]);
  }
}
