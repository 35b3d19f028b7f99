/*
 * Renders figures and bar charts for a workspace. Items and members are counted from the record at
 * every draw, whereas the daily activity comes from the controller, which fetches it and redraws.
 * Both charts scale against their largest count.
 */
import { html, nothing, type TemplateResult } from 'lit';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { counted, countText } from '#common/utils/amounts.ts';
import { tally } from '#common/utils/tally.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { userLocale } from '#contract/locale.ts';
import { type AtelionTrackController, chartDays, getProjectCounts } from './AtelionTrackController.ts';

/** Follows the items and members as they change. */
export function analyticsView(space: QZ_Atelion, controller: AtelionTrackController): TemplateResult {
  const { items, projects, files } = getProjectCounts(space.projects ?? []);
  const members = space.collaborators ?? [];
  // Only an explicit false hides the members. The figure then falls back to `membersCount`, and
  // the chart of roles is left out.
  const hidesMembers = space.sharePerm?.canViewMembers === false;
  // A creator who is not among the members, or has no name, is shown by the id.
  const nameOf = (creator: string) => members.find(({ userid }) => userid === creator)?.name || creator;
  const creators = tally(items.map(({ creator }) => creator)).slice(0, 5);
  const figure = (label: string, count: number) => html`<div><dt>${label}</dt><dd>${countText(count)}</dd></div>`;
  return html`<div class="qz-scroll analytics">
    <dl class="analytics-figures">${figure('Projects', projects)}${figure('Files', files)}${figure('Members', hidesMembers ? space.membersCount : members.length)}</dl>
    <section aria-label="Activity by day"><h3>Activity, last ${chartDays} days</h3>${activityChart(space, controller)}</section>
    ${bars('Kinds of items', tally(items.map(({ displayProjectType }) => displayProjectType || 'Imported')))}
    ${bars(
      'Top creators',
      creators.map(([creator, count]) => [nameOf(creator), count]),
    )}
    ${hidesMembers ? nothing : bars('Members by role', tally(members.map(({ type }) => type)))}
  </div>`;
}

function activityChart(space: QZ_Atelion, controller: AtelionTrackController): TemplateResult {
  const { activity } = controller;
  if (activity === 'loading') return busyLine('Loading activity');
  // Asking again for the same workspace does not go back to 'loading', so this message stays until
  // the answer arrives.
  if (activity === 'failed') {
    return html`<p class="qz-quiet" role="alert">Activity could not be loaded.</p>
      <button class="qz-btn" @click=${() => controller.analyze(space)}>Try again</button>`;
  }
  // The floor of 1 avoids dividing by zero when no day has entries. With counts 0, 2 and 8 the
  // columns are 0%, 25% and 100% high.
  const most = Math.max(1, ...activity.map(({ count }) => count));
  const total = activity.reduce((sum, { count }) => sum + count, 0);
  const dayText = (day?: Date) => day?.toLocaleDateString(userLocale(), { day: 'numeric', month: 'short' });
  const column = ({ day, count }: (typeof activity)[number]) =>
    html`<span title="${dayText(day)}: ${counted(count, 'change')}"><i style="height: ${(count / most) * 100}%"></i></span>`;
  return html`<div class="analytics-days" role="img" aria-label=${counted(total, 'change')}>${activity.map(column)}</div>
    <p class="analytics-axis"><span>${dayText(activity[0]?.day)}</span><span>${counted(total, 'change')}</span><span>Today</span></p>`;
}

/**
 * Takes the first count as the full width, so `counts` must start with the largest: 8 and 2 give
 * bars of 100% and 25%. An empty list falls back to 0 and draws nothing.
 */
function bars(title: string, counts: [name: string, count: number][]): unknown {
  const [[, most] = ['', 0]] = counts;
  if (most === 0) return nothing;
  const bar = ([name, count]: [string, number]) =>
    html`<li><span class="qz-clip">${name}</span><span class="qz-count">${count}</span><i style="width: ${(count / most) * 100}%"></i></li>`;
  return html`<section aria-label=${title}><h3>${title}</h3><ul class="analytics-bars">${counts.map(bar)}</ul></section>`;
}
