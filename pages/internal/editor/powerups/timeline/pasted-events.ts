import { allItems, type ListItem } from '#common/utils/pasted-items.ts';
import { customsOf } from '#contract/locale.ts';
import { parseDay } from '#contract/moments.ts';
import type { EventFields } from '#contract/powerups/timeline.ts';

/** An event for each item of a list. The others have this date. */
export const eventsIn = (list: readonly ListItem[], date: string): EventFields[] => allItems(list).map(({ text }) => eventIn(text, date));

/** The date is a cell of its own, or what the line begins with: "1998 Founded", "3 May 2004: Moved". */
function eventIn(text: string, other: string): EventFields {
  const cells = text.split('\t').filter((cell) => cell.trim());
  const dated = cells.findIndex((cell) => dateIn(cell));
  if (dated >= 0 && cells.length > 1) return { title: cells.toSpliced(dated, 1).join(', '), date: dateIn(cells[dated] ?? '') as string };
  const words = text.trim().split(/\s+/);
  for (let count = Math.min(longestDate, words.length - 1); count > 0; count--) {
    const date = dateIn(
      words
        .slice(0, count)
        .join(' ')
        .replace(/[:,;–—-]+$/, ''),
    );
    const title = words
      .slice(count)
      .join(' ')
      .replace(/^[:–—-]+\s+/, '');
    if (date) return { title, date };
  }
  return { title: text, date: other };
}

/** In words: "Monday, 3 May 2004". */
const longestDate = 4;

/** A day, a month or a year, as it is stored. */
function dateIn(text: string): string | undefined {
  const { isDayFirst } = customsOf();
  return parseDay(text, isDayFirst) ?? parseDay(`1 ${text}`)?.slice(0, 7) ?? /^\s*([12]\d{3})\s*$/.exec(text)?.[1];
}
