/*
 * Renders the category filters and the feed of the activity controller, or nothing while there is
 * no feed.
 */
import { html, nothing } from 'lit';
import { activityList, withheldActivity } from '#subjects/notices/activity-list.ts';
import type { QZ_ActivityController } from './QZ_ActivityController.ts';

const categories = {
  space: 'Space',
  project: 'Projects',
  page: 'Pages',
  revision: 'Revisions',
  workflow: 'Workflow',
  comment: 'Comments',
  file: 'Files',
};

export function activityView(controller: QZ_ActivityController): unknown {
  const { feed } = controller;
  if (!feed) return nothing;
  const list = activityList(feed, {
    open: (activity) => controller.openAction(activity),
    // Entries about a project or file get no place; others get the title of their item, or
    // undefined when the open workspace does not list it.
    placeOf: ({ type, projectid }) => (type === 'project' || type === 'file' ? undefined : controller.getProjectName(projectid)),
    none: controller.space?.sharePerm?.canViewLog === false ? withheldActivity : undefined,
  });
  return html`<div class="qz-side-tools activity-tools">${controller.drawFilters(categories)}</div>
    ${list}`;
}
