/*
 * Draws the activity of a workspace as rows under day headings, with filters above them and more
 * entries fetched as the user scrolls towards the end. The listing holds the feed and requests its
 * pages, and each drawing reads whatever entries the feed has by then. An entry whose project the
 * opener knows becomes a button, which closes the surrounding dialog before it opens the project.
 */
import { differenceInCalendarDays } from 'date-fns';
import { html, nothing, type TemplateResult } from 'lit';
import { QZ_ProjectManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Activity } from '#common/records/QZ_Activity.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { avatar } from '#common/widgets/avatar.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { userLocale } from '#contract/locale.ts';
import { ActivityListing } from '../notices/ActivityListing.ts';
import { getOperationName, operationSeparator } from '../notices/activity.ts';
import { withheldActivity } from '../notices/activity-list.ts';
import { errorLine } from '../sharing/parts.ts';

/** The items that the opener lists; only their entries lead somewhere. */
export interface ProjectOpener {
  /**
   * Decides whether an entry is drawn as a button or as plain text.
   */
  has(id: string): boolean;
  open(id: string): void;
}

const categories = { space: 'Space', project: 'Projects', page: 'Pages', comment: 'Comments', file: 'Files' };

/**
 * The difference in calendar days serves as an index: 0 is today, 1 is yesterday. Anything else, a
 * time in the future included, finds no word and gets a date. The year is added only when it
 * differs from the current one: on 1 January 2025, 31 December 2024 reads "Yesterday", while the
 * day before it is dated with 2024.
 */
export function dayLabel(time: Date, now = new Date()): string {
  const year = time.getFullYear() === now.getFullYear() ? undefined : 'numeric';
  const near = ['Today', 'Yesterday'][differenceInCalendarDays(now, time)];
  return near ?? time.toLocaleDateString(userLocale(), { weekday: 'short', month: 'short', day: 'numeric', year });
}

/** The activity in a workspace, day by day. */
export class ActivityView {
  private readonly listing: ActivityListing;

  constructor(
    private readonly space: QZ_Atelion,
    private readonly projects: ProjectOpener,
    redraw: () => void,
    private readonly close: () => void,
  ) {
    const { id, clientid } = space;
    // The listing supplies the paging arguments, which are passed on behind the ids of the client
    // and the space.
    this.listing = new ActivityListing(
      (...page) => QZ_ProjectManager.listSpaceActivity(QZ_UserSession.getUser(), clientid, id, ...page),
      redraw,
    );
  }

  draw(): TemplateResult {
    // Loading starts with the first drawing, as restart() runs only while the listing has no feed.
    const feed = this.listing.feed ?? this.listing.restart();
    const { activityCollection: entries } = feed;
    const loadMore = ({ currentTarget }: Event) => {
      const { scrollTop, clientHeight, scrollHeight } = currentTarget as Element;
      // Asks for more once fewer than 200 pixels remain below the visible part: with a content
      // height of 1000 and a visible height of 400, from a scroll position of 401 on.
      if (scrollTop + clientHeight + 200 > scrollHeight) void feed.listActivityFromServer();
    };
    // An empty list is explained by a missing right only if nothing narrows it, since a filter or
    // search may be empty for its own reasons. Only an explicit false counts; without `sharePerm`
    // the plain wording is used.
    const isWithheld = this.space.sharePerm?.canViewLog === false && feed.category === 'all' && !feed.search;
    let day = '';
    const rows = entries.map((entry) => {
      // An entry without a time stands below the day of the one before.
      const own = entry.createDate ? dayLabel(entry.createDate) : day;
      // A heading appears only where the label changes, so the entries must come in order of time,
      // or a day would be headed twice. Entries without a time at the very top get no heading, as
      // both labels are still empty.
      const head = own === day ? nothing : html`<h3 class="qz-group-head">${own}</h3>`;
      day = own;
      return [head, this.row(entry)];
    });
    return html`<div class="qz-line">${this.listing.drawFilters(categories)}</div>
      <div class="qz-scroll space-settings-activity" tabindex="0" @scroll=${loadMore}>
        ${rows}${feed.lazyLoadProgress ? busyLine('Loading activity') : errorLine(feed.hasFailed ? 'Activity could not be loaded.' : '')}
        ${feed.completed && entries.length === 0 ? html`<p class="qz-quiet" role="status">${isWithheld ? withheldActivity : 'No activity found.'}</p>` : nothing}
      </div>`;
  }

  private row(entry: QZ_Activity): TemplateResult {
    const { creator, creatorName, label, action, projectid, createDate } = entry;
    const name = creatorName || creator;
    const content = html`${avatar({ name, id: creator })}
      <span class="qz-grow"><b dir="auto">${name}</b> ${getOperationName(entry)} <b dir="auto">${label.replaceAll(operationSeparator, ', ')}</b></span>
      <span class="qz-quiet">${createDate?.toLocaleTimeString(userLocale(), { hour: 'numeric', minute: '2-digit' })}</span>`;
    if (!action || !this.projects.has(projectid)) return html`<div class="qz-entry">${content}</div>`;
    const open = () => {
      this.close();
      this.projects.open(projectid);
    };
    return html`<button class="qz-entry" @click=${open}>${content}</button>`;
  }
}
