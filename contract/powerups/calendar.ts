import { isRecord } from '../plain-data.ts';
import type { FrameNames, Member, NoFields } from './frame.ts';
import { giveIds, recordsOf, tidyTexts } from './planning.ts';

export const calendarNames: FrameNames = { suffix: 'calendar', id: 'qz_calendar', initCommand: 'initcalendar' };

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
  attendees?: Partial<Member>[];
  reminders?: unknown[];
  recurrence?: unknown;
  createdAt?: string;
  /** What its feed calls it. */
  uid?: string;
  /** Where the days of an all-day event were chosen: they are the same days everywhere. */
  timeZone?: string;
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

export interface CalendarProtocol {
  init: { calendarTheme: CalendarTheme; calendarView: CalendarView; currentUserId: string };
  down: {
    settheme: { theme: CalendarTheme };
    setview: { view: CalendarView };
    setcomponentbgcolor: { color: string };
    setcomponentfontcolor: { color: string };
    /** Of a known event only the fields that the user has changed; an unknown one is added. */
    updateevent: { eventId: string; event: Partial<CalendarEvent> };
    deleteevent: { eventId: string };
    adjacentevent: { eventId: string; dir: number };
    /** Without events the feed could not be had. */
    syncical: { url: string; events: CalendarEvent[] };
  };
  up: {
    viewchange: { view?: CalendarView };
    openeventmodal: {
      hasPrev: boolean;
      hasNext: boolean;
      eventId: string;
      event: CalendarEvent;
      fullname: string;
      useremail: string;
      readonly: boolean;
      isNew: boolean;
    };
    icalsyncrequested: NoFields;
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
