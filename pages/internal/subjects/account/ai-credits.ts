/*
 * Turns the counts of a quota into a small meter, and keeps those counts current over a channel.
 * Replies that `followCredits` receives are merged into the holder, which is then told to redraw.
 * Drawing goes through `readCredits`, which settles on one of two quotas and works out the share;
 * without a usable quota no meter appears.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { countText } from '#common/utils/amounts.ts';
import { clamp } from '#contract/clamp.ts';
import { userLocale } from '#contract/locale.ts';
import type { QZ_DashboardRTCController } from '../notices/QZ_DashboardRTCController.ts';

/** The quota of AI credits and what is left of it, as the service sends them. */
export interface AICredits {
  totalCredits?: number | string;
  availableCredits?: number | string;
  totalMindcoveCredits?: number | string;
  availableMindcoveCredits?: number | string;
}

/** The credits of wireframes, or of boards where there are none. */
export function readCredits(given: AICredits): { left: number; total: number; share: number; isLow: boolean } | undefined {
  const wireframes = [given.totalCredits, given.availableCredits].map(whole);
  const boards = [given.totalMindcoveCredits, given.availableMindcoveCredits].map(whole);
  // A missing total parses to NaN, and NaN > 0 is false, so boards step in for an absent total as
  // well as for 0.
  const [total = Number.NaN, available = Number.NaN] = (wireframes[0] ?? 0) > 0 ? wireframes : boards;
  // The negated comparison also turns away NaN, which `total <= 0` would let through to the
  // division.
  if (!(total > 0) || Number.isNaN(available)) return undefined;
  const left = clamp(available, 0, total);
  const share = Math.round((left / total) * 100);
  // The rounded share decides: 77 of 500 is 15.4, becomes 15 and is low, while 4 of 25 is 16 and
  // is not.
  return { left, total, share, isLow: share <= 15 };
}

export function aiCredits(given: AICredits): TemplateResult | typeof nothing {
  const credits = readCredits(given);
  if (!credits) return nothing;
  const [left, total] = [countText(credits.left), countText(credits.total)];
  const title = `${left} of ${total} left${credits.isLow ? ', running low' : ''}. Resets on ${resetDay()}`;
  return html`<div class="qz-credits ${credits.isLow ? 'is-low' : ''}" title=${title}>
    <span class="qz-grow">AI credits</span><span class="qz-count">${left}/${total}</span>
    <progress class="qz-progress" aria-label="AI credits" max="100" value=${credits.share}></progress>
  </div>`;
}

/** Credits come anew with the month. */
export const resetDay = (now = new Date()): string =>
  new Date(now.getFullYear(), now.getMonth() + 1, 1).toLocaleDateString(userLocale(), { day: 'numeric', month: 'short' });

/** Asks for them with every connection, and keeps `holder.credits` up to date. */
export function followCredits(channel: QZ_DashboardRTCController, holder: { credits: AICredits; redraw(): void }): void {
  const take = (reply: object) => {
    // Laid over what is held already, so a reply that carries one pair of counts leaves the other
    // pair standing.
    const { availableCredits, totalCredits, availableMindcoveCredits, totalMindcoveCredits } = { ...holder.credits, ...reply } as AICredits;
    holder.credits = { availableCredits, totalCredits, availableMindcoveCredits, totalMindcoveCredits };
    holder.redraw();
  };
  channel.follow({ getaicredits: take, getmindcoveaicredits: take });
  const ask = () => {
    channel.aiGetCredits();
    channel.aiGetMindcoveCredits();
  };
  channel.onJoin(ask);
  // A channel that has its session already is asked at once, without waiting for its next join.
  if (channel.sessionID) ask();
}

/**
 * Numbers and texts both pass through a string: '20' and 20 give 20, while undefined and 'many'
 * give NaN.
 */
const whole = (value: number | string | undefined) => Number.parseInt(String(value), 10);
