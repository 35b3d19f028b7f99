/*
 * Feeds the activity side bar with the log of one workspace and opens the item that an entry tells
 * of. The inherited listing asks for its pages through the loader given to the constructor, which
 * reads `space` on each call. Opening the bar sets `space` and then resets category and search.
 * Entries that arrive live are let in by the same workspace id.
 */
import { QZ_ProjectManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Activity } from '#common/records/QZ_Activity.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { alert } from '#common/widgets/questions.ts';
import { writeHash } from '#contract/address-hash.ts';
import type { ActivityRecord } from '#contract/records/LogRecord.ts';
import { ActivityListing } from '#subjects/notices/ActivityListing.ts';
import { operationSeparator } from '#subjects/notices/activity.ts';
import { withItem } from '#subjects/workspaces/with-item.ts';
import type { AtelionController } from '../AtelionController.ts';

/** The activity of one workspace at a time. Its feed outlasts closing the side bar. */
export class QZ_ActivityController extends ActivityListing {
  space?: QZ_Atelion;

  constructor(private readonly atelion: AtelionController) {
    // The loader passes empty ids while no workspace has been opened.
    super(
      (...page) => QZ_ProjectManager.listSpaceActivity(QZ_UserSession.getUser(), this.space?.clientid ?? '', this.space?.id ?? '', ...page),
      () => atelion.main.redraw(),
    );
    // Catches up when the window regains focus; the page's lifetime signal takes the listener away
    // again.
    addEventListener('focus', () => this.feed?.catchUp(), { signal: atelion.main.lifetime });
  }

  openActivityListing(space: QZ_Atelion): void {
    // Opening the same workspace again keeps its feed, category and search text.
    if (space.id === this.space?.id) return;
    // Must come before the filter call, since the loader reads this field for the client and
    // workspace ids.
    this.space = space;
    this.filterActivities('all');
  }

  /** Another category begins without a search. */
  override filterActivities(category: string): void {
    this.search = '';
    super.filterActivities(category);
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
    const [, second, third] = operation.split(operationSeparator);
    // The first part of the operation is skipped. For a comment, parts `x`, `c7`, `p2` give page
    // `p2` and comment `c7`; for a page entry the second part is the page. Other types give an
    // empty place.
    const place = { page: { page: second }, comment: { page: third, comment: second } }[type] ?? {};
    // An item that now belongs to another workspace gets the same answer as one that is gone.
    const open = (project: QZ_Project) =>
      project.spaceId === this.space?.id ? projectController.openProject(project, writeHash(place)) : alert('Project not found');
    await withItem(projectid, open, () => alert('Project not found'));
  }
}
