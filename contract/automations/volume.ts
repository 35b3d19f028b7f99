import { appEventOf, type Catalogue } from './catalogue.ts';
import type { Automation, Schedule } from './record.ts';

export interface Volume {
  readonly title: string;
  readonly text: string;
  /** What makes it run less often, or read less. */
  readonly fixes: readonly { readonly id: 'watch' | 'schedule' | 'topic' | 'when'; readonly label: string }[];
  /** How many runs there are in a month, where that is known. */
  readonly runs?: number;
}

/** How many runs there are in the longest month. */
function runsOf({ every, days = [] }: Schedule): number {
  const weekly = { hour: 24 * 7, day: 7, weekday: 5, days: new Set(days).size, week: 1, month: 0 }[every];
  return every === 'month' ? 1 : Math.floor((weekly * 31) / 7);
}

/** A warning that it would use up its runs before the month is over. */
export function volumeOf(automation: Automation, catalogue: Catalogue): Volume | undefined {
  const { when, monthlyCap } = automation;
  if (when?.kind === 'schedule') {
    const runs = runsOf(when);
    // A day more than a month has is no reason to warn.
    if (runs <= monthlyCap + 1) return undefined;
    return {
      title: `This would run about ${runs} times a month.`,
      runs,
      text: `It stops after ${monthlyCap}, so the end of the month has none. You can`,
      fixes: [{ id: 'schedule', label: 'run it less often' }],
    };
  }
  const event = appEventOf(catalogue, when);
  if (when?.kind !== 'app' || !event?.often || when.watch || when.only) return undefined;
  return {
    title: 'This can happen many times a day.',
    text: `It stops after ${monthlyCap} runs a month. You can`,
    fixes: [
      event.watch ? { id: 'watch', label: 'watch one place only' } : { id: 'when', label: 'start it in another way' },
      { id: 'topic', label: 'keep to one topic' },
    ],
  };
}
