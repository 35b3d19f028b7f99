import { isRecord } from '../plain-data.ts';
import type { DocumentChanges } from './document.ts';
import { OldTimes } from './feed-times.ts';
import { takeOut } from './lists.ts';
import type { ProjectMember } from './planning.ts';
import { giveIds, recordsOf, tidyTexts } from './planning.ts';

export interface CalendarEvent {
  id: string;
  title?: string;
  /** Markdown. */
  description?: string;
  /** Moments in UTC. The end of an all-day event lies in its last day. */
  start?: string;
  end?: string;
  allDay?: boolean;
  color?: string;
  location?: string;
  attendees?: Partial<ProjectMember>[];
  reminders?: unknown[];
  recurrence?: unknown;
  createdAt?: string;
  /** What its feed calls it. */
  uid?: string;
  /** The time zone in which an all-day event was made. It has the same dates everywhere. */
  timeZone?: string;
}

/** An event as a feed was just read. */
export interface FeedEvent extends CalendarEvent {
  /** What the feed calls all the times together, where it gives them all. */
  series?: string;
}

export interface CalendarSettings {
  /** 0 is Sunday. */
  weekStartsOn?: number;
  timeFormat?: string;
  startFrom?: string;
  theme?: string;
  bgColor?: string;
  fontColor?: string;
}

export interface Calendar {
  events: CalendarEvent[];
  settings: CalendarSettings;
  icalUrl?: string;
}

export const calendarViews = { month: 'Month', week: 'Week', day: 'Day', year: 'Year', agenda: 'Agenda' } as const;
export type CalendarView = keyof typeof calendarViews;

export const calendarThemes = { default: 'Default', dark: 'Dark', blue: 'Blue', green: 'Green', purple: 'Purple' } as const;
export type CalendarTheme = keyof typeof calendarThemes;

const backgrounds = new Map(Object.entries({ dark: '#1e1e1e', blue: '#e3f2fd', green: '#e8f5e9', purple: '#f3e5f5' }));
export const themeBackground = (theme: string): string => backgrounds.get(theme) ?? '#ffffff';

export const defaultEventColor = '#4285f4';
export const untitledEvent = 'Untitled Event';

type OfEvent = { eventId: string };

/** What can be done to a calendar. An event that is gone by then is left alone. */
export const calendarChanges = {
  /** Answers the id of the new event. */
  addevent({ events }: Calendar, { event = {} }: { event?: Partial<CalendarEvent> } = {}): string {
    const added = newEvent(event);
    events.push(added);
    return added.id;
  },
  setsettings({ settings }: Calendar, fields: Pick<CalendarSettings, 'weekStartsOn' | 'timeFormat' | 'startFrom'>): void {
    Object.assign(settings, fields);
  },
  /** Changes only the given fields. */
  updateevent({ events }: Calendar, { eventId, event }: OfEvent & { event: Partial<CalendarEvent> }): void {
    const { id: _id, createdAt: _createdAt, uid: _uid, ...fields } = event;
    Object.assign(events.find(({ id }) => id === eventId) ?? {}, fields);
  },
  deleteevent({ events }: Calendar, { eventId }: OfEvent): void {
    takeOut(events, eventId);
  },
  /**
   * Takes the events of a feed. One that came with an earlier sync takes what the feed says now, and keeps the rest; so does a time of a series
   * that has moved. Times that a series no longer has go, and all else stays.
   */
  syncical(calendar: Calendar, { url, events }: { url: string; events: readonly FeedEvent[] }): void {
    const known = new Map(calendar.events.map((event) => [event.uid, event]));
    const old = new OldTimes(calendar.events, events);
    for (const { series, ...event } of events) {
      const same = (event.uid && known.get(event.uid)) || old.takeNearest(series, event);
      if (same) Object.assign(same, event);
      else calendar.events.push(event);
    }
    const { left } = old;
    calendar.events = calendar.events.filter((event) => !left.has(event));
    calendar.icalUrl = url;
  },
  /** Colours that were picked before would hide the theme. */
  settheme({ settings }: Calendar, { theme }: { theme: CalendarTheme }): void {
    settings.theme = theme;
    delete settings.bgColor;
    delete settings.fontColor;
  },
  setcomponentbgcolor({ settings }: Calendar, { color }: { color: string }): void {
    settings.bgColor = color;
  },
  setcomponentfontcolor({ settings }: Calendar, { color }: { color: string }): void {
    settings.fontColor = color;
  },
} satisfies DocumentChanges<Calendar>;

/** A whole event, from as much as is known of it. */
export function newEvent(given: Partial<CalendarEvent>): CalendarEvent {
  const { id, title, description, start, end, allDay, color, location, attendees, reminders, recurrence, createdAt, uid, timeZone } = given;
  return {
    id: id || crypto.randomUUID(),
    title: title || untitledEvent,
    description: description || '',
    start,
    end,
    allDay: allDay || false,
    color: color || defaultEventColor,
    location: location || '',
    attendees: attendees || [],
    reminders: reminders || [],
    recurrence: recurrence || null,
    createdAt: createdAt || new Date().toISOString(),
    ...(uid && { uid }),
    ...(timeZone && { timeZone }),
  };
}

/** Throws when the value is no calendar. What this version does not know stays in it. */
export function readCalendar(value: unknown): Calendar {
  if (!isRecord(value)) throw new TypeError('This is no calendar');
  const events = recordsOf(value.events);
  giveIds(events, 'event');
  for (const event of events) {
    tidyTexts(event, 'title', 'description', 'location');
    if (event.attendees === undefined) continue;
    const attendees = [event.attendees ?? []].flat().map((each) => (isRecord(each) ? each : { name: each }));
    for (const attendee of attendees) tidyTexts(attendee, 'name', 'email');
    event.attendees = attendees;
  }
  const { events: _events, settings, ...rest } = value;
  tidyTexts(rest, 'icalUrl');
  return { events, settings: isRecord(settings) ? settings : {}, ...rest } as unknown as Calendar;
}
