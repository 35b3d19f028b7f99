/*
 * Counts an age in the largest unit of day, hour or minute that fits, so 7,500,000 ms reads "2
 * hours ago".
 */
import { formatDay } from '../../../../common/powerups/days.ts';

const units = [
  ['day', 86_400_000],
  ['hour', 3_600_000],
  ['minute', 60_000],
] as const;

/** The age of a comment; from a week on, its date. */
export function formatTimeAgo(createdAt: string | undefined, now = Date.now()): string {
  const age = now - Date.parse(createdAt ?? '');
  // A missing or unreadable time parses to NaN and takes this way too.
  if (Number.isNaN(age) || age >= 7 * units[0][1]) return formatDay(createdAt, 'MMM d, yy');
  const unit = units.find(([, length]) => age >= length);
  // Under a minute, or in the future.
  if (!unit) return 'Just now';
  const count = Math.floor(age / unit[1]);
  return `${count} ${unit[0]}${count === 1 ? '' : 's'} ago`;
}
