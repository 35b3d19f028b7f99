import type { CalendarEvent, FeedEvent } from './calendar.ts';

const [day, year] = [86_400_000, 31_536_000_000];

/** The times of earlier syncs that a series no longer has, now that its feed was read anew. */
export class OldTimes {
  /** With the moment at which each starts. */
  private readonly bySeries = new Map<string, Map<CalendarEvent, number>>();

  constructor(known: readonly CalendarEvent[], read: readonly FeedEvent[], now = Date.now()) {
    const current = new Set(read.map(({ uid }) => uid));
    for (const { series } of read) if (series) this.bySeries.set(series, new Map());
    for (const event of known) {
      if (!event.uid || current.has(event.uid)) continue;
      const [, series = event.uid, ...date] = /^(.*)\/(\d{4})(\d\d)(\d\d)(?:T\d{6}Z?)?$/s.exec(event.uid) ?? [];
      const planned = date.length > 0 ? Date.parse(date.join('-')) : startOf(event);
      // Of what lies longer ago than a year the feed was not read.
      if (planned > now - year + day) this.bySeries.get(series)?.set(event, startOf(event));
    }
  }

  /** The one that has become this: the nearest, of less than a week before or after. */
  takeNearest(series: string | undefined, event: CalendarEvent): CalendarEvent | undefined {
    const times = this.bySeries.get(series ?? '');
    let [nearest, least]: [CalendarEvent | undefined, number] = [undefined, 7 * day];
    const at = startOf(event);
    for (const [time, start] of times ?? []) {
      const distance = Math.abs(start - at);
      if (distance < least) [nearest, least] = [time, distance];
    }
    if (nearest) times?.delete(nearest);
    return nearest;
  }

  /** Those that have become no other. */
  get left(): Set<CalendarEvent> {
    return new Set([...this.bySeries.values()].flatMap((times) => [...times.keys()]));
  }
}

const startOf = ({ start = '' }: CalendarEvent) => Date.parse(start);
