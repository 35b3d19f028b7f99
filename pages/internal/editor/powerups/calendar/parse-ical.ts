import { addDays, addYears, max } from 'date-fns';
import ICAL from 'ical.js';
import { type FeedEvent, untitledEvent } from '#contract/powerups/calendar.ts';
import { clockOffset, zoneOffset } from '#contract/time-zones.ts';
import { storedSpan } from './events.ts';

type Component = InstanceType<typeof ICAL.Component>;
type Entry = InstanceType<typeof ICAL.Event>;
type Time = InstanceType<typeof ICAL.Time>;

// Feeds often give a day without saying that it is one.
ICAL.design.strict = false;

/** How many times of one repeating event are read. */
const mostOccurrences = 750;

/**
 * The events of a feed; throws when the text is none. One that repeats comes as its occurrences, from a year ago to a year ahead.
 * The same feed always gives the same ids.
 */
export function parseICal(feed: string, now = new Date()): FeedEvent[] {
  const parsed = ICAL.parse(feed.replace(/^\uFEFF/, ''));
  const calendars: Component[] = (typeof parsed[0] === 'string' ? [parsed] : parsed).map((each: unknown[]) => new ICAL.Component(each));
  const entries = calendars.flatMap((calendar) => calendar.getAllSubcomponents('vevent')).filter((entry) => entry.hasProperty('dtstart'));
  for (const entry of entries) registerZones(entry);
  const byUID = new Map<string, Component[]>();
  for (const entry of entries) byUID.set(uidOf(entry), [...(byUID.get(uidOf(entry)) ?? []), entry]);
  return [...byUID].flatMap(([uid, same]) => {
    const exceptions = same.filter((entry) => entry.hasProperty('recurrence-id'));
    const main = same.findLast((entry) => !exceptions.includes(entry));
    const series = main && new ICAL.Event(main, { exceptions });
    if (series?.isRecurring()) return occurrences(uid, series, now);
    if (series) return eventOf(uid, series, series.startDate, series.endDate, uid);
    const lone = exceptions.map((entry) => new ICAL.Event(entry));
    return lone.flatMap((each) => eventOf(`${uid}/${each.recurrenceId.toICALString()}`, each, each.startDate, each.endDate));
  });
}

const uidOf = (entry: Component) =>
  String(entry.getFirstPropertyValue('uid') || `${entry.getFirstPropertyValue('dtstart')} ${entry.getFirstPropertyValue('summary')}`);

function occurrences(uid: string, series: Entry, now: Date): FeedEvent[] {
  const [from, to] = [addYears(now, -1), addYears(max([now, series.startDate.toJSDate()]), 1)];
  const times = series.iterator();
  const found: FeedEvent[] = [];
  for (let time = times.next(); time && time.toJSDate() <= to && found.length < mostOccurrences; time = times.next()) {
    if (time.toJSDate() < from) continue;
    const { item, startDate, endDate } = series.getOccurrenceDetails(time);
    found.push(...eventOf(`${uid}/${time.toICALString()}`, item, startDate, endDate, uid));
  }
  return found;
}

/** An event of the feed. It has only the fields that the feed knows, so that a colour or attendees outlast the next sync. */
function eventOf(uid: string, { component, summary, description, location }: Entry, from: Time, to: Time, series?: string): FeedEvent[] {
  if (String(component.getFirstPropertyValue('status')).toUpperCase() === 'CANCELLED') return [];
  const start = from.toJSDate();
  // A feed names the day after the last one.
  const end = max([start, from.isDate ? addDays(to.toJSDate(), -1) : to.toJSDate()]);
  const texts = { title: summary || untitledEvent, ...(description && { description }), ...(location && { location }) };
  return [{ id: `feed-${uid}`, ...texts, ...storedSpan({ start, end, allDay: from.isDate }), uid, ...(series && { series }) }];
}

/** Many feeds name a zone without describing it. Where they do describe it, that counts first. */
function registerZones(entry: Component): void {
  for (const property of entry.getAllProperties()) {
    const tzid = property.getFirstParameter('tzid');
    if (tzid && !ICAL.TimezoneService.has(tzid) && zoneOffset(tzid, 0) !== undefined)
      ICAL.TimezoneService.register(new NamedZone({ tzid }));
  }
}

class NamedZone extends ICAL.Timezone {
  /** In seconds, for a time on this zone's clocks. */
  override utcOffset({ year, month, day, hour, minute, second }: Time): number {
    return (clockOffset(this.tzid, Date.UTC(year, month - 1, day, hour, minute, second)) ?? 0) / 1000;
  }
}
