import { html, nothing, type TemplateResult } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { QZ_Global } from '#common/QZ_Global.ts';
import { formatAgo } from '#common/records/dates.ts';
import type { QZ_Activity } from '#common/records/QZ_Activity.ts';
import { rows } from '#common/templates.ts';
import { avatar } from '#common/widgets/avatar.ts';
import { pictureIfAny } from '#common/widgets/picture-if-any.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { userLocale } from '#contract/locale.ts';
import type { ActivityFeed } from './ActivityFeed.ts';
import { getOperationName, operationSeparator } from './activity.ts';

/** What a Reviewer reads in place of a workspace's activity, which shows only to those whom an administrator lets see it. */
export const withheldActivity = 'An administrator of this space can let you see its activity.';

interface Entries {
  open(activity: QZ_Activity): unknown;
  /** The project in which an activity happened, for a feed of several. */
  placeOf?(activity: QZ_Activity): string | undefined;
  /** What it is called now, where that is known. */
  nameOf?(activity: QZ_Activity): string | undefined;
  /** What an empty feed says. */
  readonly none?: string | undefined;
}

/** The entries of a feed, which fetches more as the user scrolls near their end. */
export function activityList(feed: ActivityFeed, entries: Entries): unknown {
  const loadActivitiesOnScroll = ({ currentTarget }: Event) => {
    const { scrollTop, clientHeight, scrollHeight } = currentTarget as Element;
    if (!feed.hasFailed && scrollTop + clientHeight + 200 > scrollHeight) void feed.listActivityFromServer();
  };
  const shown = feed.activityCollection.filter(({ type }) => !qz_main.INTEGRATION || type !== 'comment');
  const list = html`<div class="qz-scroll qz-feed" @scroll=${loadActivitiesOnScroll}>
    <ul aria-label="Entries">${rows(shown, (activity) => row(activity, entries))}</ul>
    <div class="qz-feed-end">${end(feed, entries.none)}</div>
  </div>`;
  return keyed(feed, list);
}

function row(activity: QZ_Activity, entries: Entries): TemplateResult {
  const { creator, creatorName, label, action, projectid, thumb, createDate } = activity;
  const name = creatorName || creator;
  const place = entries.placeOf?.(activity);
  const subject = entries.nameOf?.(activity) ?? label.split(operationSeparator).filter(Boolean).join(', ');
  // A picture from elsewhere would tell its host who reads the feed.
  const thumbnail = thumb?.startsWith(QZ_Global.serverURL()) ? pictureIfAny(thumb) : nothing;
  const content = html`${avatar({ name, id: creator })}
    <span class="qz-grow">
      <b dir="auto">${name}</b> ${getOperationName(activity)} <b dir="auto">${subject}</b>
      <small title=${createDate?.toLocaleString(userLocale()) ?? nothing}>${formatAgo(createDate)}${place && ` in ${place}`}</small>
    </span>
    ${thumbnail}`;
  if (!action || !projectid) return html`<li class="qz-entry">${content}</li>`;
  return html`<li><button class="qz-entry" @click=${() => entries.open(activity)}>${content}</button></li>`;
}

function end(feed: ActivityFeed, none = 'Nothing has happened here yet.'): unknown {
  const more = (text: string) => html`<button class="qz-btn" @click=${() => feed.listActivityFromServer()}>${text}</button>`;
  if (feed.lazyLoadProgress) return busyLine('Loading activity');
  if (feed.hasFailed) return html`<p class="qz-quiet" role="alert">Activity could not be loaded.</p>${more('Try again')}`;
  if (!feed.completed) return more('Show more');
  if (feed.activityCollection.length > 0) return nothing;
  const isFiltered = feed.search !== '' || feed.category !== 'all';
  return html`<p class="qz-quiet" role="status">${isFiltered ? 'Nothing matches.' : none}</p>`;
}
