/*
 * Turns the dates and people of pins into the short texts that the views show.
 */
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { dateOf, dayText } from '#common/records/dates.ts';
import type { PinEntry } from '#contract/records/PinEntry.ts';
import type { ThreadPin } from '#editor/components/pins/ThreadPin.ts';

/** "now", "3m", "2h", "5d", and then the day. */
export function formatTimeAgo(value: Date | string): string {
  const date = dateOf(value);
  const minutes = Math.floor((Date.now() - Number(date)) / 60_000);
  // A missing date gives an empty text. From 8640 minutes, six days, the day itself is shown; 8639
  // still gives "5d", and 90 gives "1h". A time slightly ahead of this clock reads "now".
  if (!date || minutes >= 6 * 1440) return dayText(date) ?? '';
  if (minutes >= 1440) return `${Math.floor(minutes / 1440)}d`;
  if (minutes >= 60) return `${Math.floor(minutes / 60)}h`;
  return minutes >= 1 ? `${minutes}m` : 'now';
}

export function resolvedText({ resolution: { username, firstName, createDate } }: ThreadPin): string {
  const who = QZ_UserSession.isUser(username) ? 'you' : firstName || 'someone';
  return `Resolved by ${who}${createDate ? ` · ${formatTimeAgo(createDate)}` : ''}`;
}

/**
 * Falls back to the username when both names are empty.
 */
export const pinAuthorName = ({ firstName, lastName, username }: PinEntry): string =>
  `${firstName ?? ''} ${lastName ?? ''}`.trim() || String(username ?? '');
