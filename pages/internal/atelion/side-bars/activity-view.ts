import { html, nothing, type TemplateResult } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import type { ActivityFeed } from '../../common/notices/ActivityFeed.ts';
import { getOperationName, operationSeparator } from '../../common/notices/activity.ts';
import { QZ_Global } from '../../common/QZ_Global.ts';
import { formatAgo } from '../../common/records/dates.ts';
import type { QZ_Activity } from '../../common/records/QZ_Activity.ts';
import { rows } from '../../common/templates.ts';
import { avatar } from '../../common/widgets/avatar.ts';
import { dropDown } from '../../common/widgets/choices.ts';
import { busyLine } from '../../common/widgets/progress.ts';
import { searchField } from '../../common/widgets/text-fields.ts';
import { picture } from '../view/project-items.ts';
import type { QZ_ActivityController } from './QZ_ActivityController.ts';

const categories = { all: 'Everything', space: 'Space', project: 'Projects', page: 'Pages', comment: 'Comments', file: 'Files' };

export function activityView(controller: QZ_ActivityController): unknown {
  const { feed, search, category } = controller;
  if (!feed) return nothing;
  const loadActivitiesOnScroll = ({ currentTarget }: Event) => {
    const { scrollTop, clientHeight, scrollHeight } = currentTarget as Element;
    if (!feed.hasFailed && scrollTop + clientHeight + 200 > scrollHeight) void feed.listActivityFromServer();
  };
  const shown = feed.activityCollection.filter(({ type }) => !qz_main.INTEGRATION || type !== 'comment');
  const list = html`<div class="qz-scroll space-bar-body" @scroll=${loadActivitiesOnScroll}>
    <ul aria-label="Entries">${rows(shown, (activity) => row(activity, controller))}</ul>
    <div class="space-bar-end">${end(feed)}</div>
  </div>`;
  return html`<div class="qz-side-tools activity-tools">
      ${searchField('Search activity', { value: search, write: (text) => controller.searchActivity(text) })}
      ${dropDown<string>('Category', { value: category, write: (chosen) => controller.filterActivities(chosen) }, categories)}
    </div>
    ${keyed(feed, list)}`;
}

function row(activity: QZ_Activity, controller: QZ_ActivityController): TemplateResult {
  const { creator, creatorName, label, action, projectid, type, thumb, createDate } = activity;
  const name = creatorName || creator;
  const place = type === 'project' || type === 'file' ? undefined : controller.getProjectName(projectid);
  // A picture from elsewhere would tell its host who reads the feed.
  const thumbnail = thumb?.startsWith(QZ_Global.serverURL()) ? picture(thumb) : nothing;
  const content = html`${avatar({ name, id: creator })}
    <span class="qz-grow">
      <b>${name}</b> ${getOperationName(activity)} <b>${label.replaceAll(operationSeparator, ', ')}</b>
      <small title=${createDate?.toLocaleString() ?? nothing}>${formatAgo(createDate)}${place && ` in ${place}`}</small>
    </span>
    ${thumbnail}`;
  if (!action || !projectid) return html`<li class="dashboard-entry">${content}</li>`;
  return html`<li><button class="dashboard-entry" @click=${() => controller.openAction(activity)}>${content}</button></li>`;
}

function end(feed: ActivityFeed): unknown {
  const more = (text: string) => html`<button class="qz-btn" @click=${() => feed.listActivityFromServer()}>${text}</button>`;
  if (feed.lazyLoadProgress) return busyLine('Loading activity');
  if (feed.hasFailed) return html`<p class="qz-quiet" role="alert">Activity could not be loaded.</p>${more('Try again')}`;
  if (!feed.completed) return more('Show more');
  if (feed.activityCollection.length > 0) return nothing;
  const isFiltered = feed.search !== '' || feed.category !== 'all';
  return html`<p class="qz-quiet" role="status">${isFiltered ? 'Nothing matches.' : 'Nothing has happened here yet.'}</p>`;
}
