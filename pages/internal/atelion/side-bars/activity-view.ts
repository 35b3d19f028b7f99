import { html, nothing } from 'lit';
import { activityList } from '../../common/notices/activity-list.ts';
import { dropDown } from '../../common/widgets/choices.ts';
import { searchField } from '../../common/widgets/text-fields.ts';
import type { QZ_ActivityController } from './QZ_ActivityController.ts';

const categories = { all: 'Everything', space: 'Space', project: 'Projects', page: 'Pages', comment: 'Comments', file: 'Files' };

export function activityView(controller: QZ_ActivityController): unknown {
  const { feed, search, category } = controller;
  if (!feed) return nothing;
  const list = activityList(feed, {
    open: (activity) => controller.openAction(activity),
    placeOf: ({ type, projectid }) => (type === 'project' || type === 'file' ? undefined : controller.getProjectName(projectid)),
  });
  return html`<div class="qz-side-tools activity-tools">
      ${searchField('Search activity', { value: search, write: (text) => controller.searchActivity(text) })}
      ${dropDown<string>('Category', { value: category, write: (chosen) => controller.filterActivities(chosen) }, categories)}
    </div>
    ${list}`;
}
