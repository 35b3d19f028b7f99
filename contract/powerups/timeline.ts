import { isRecord } from '../plain-data.ts';
import type { DocumentChanges } from './document.ts';
import { takeOut } from './lists.ts';
import { type Covered, giveIds, recordsOf, tidyTexts } from './planning.ts';

export interface EventFields extends Covered {
  title?: string;
  /** A date like 2027, 2027-03 or 2027-03-14; it may be empty. */
  date?: string;
  /** Markdown. */
  description?: string;
  /** The label that shows in the place of the date while the timeline goes by labels. */
  labelValue?: string;
}

export interface TimelineEvent extends EventFields {
  id: string;
}

export interface TimelineSettings {
  boardTitle?: string;
  layout?: 'horizontal' | 'vertical';
  theme?: 'light' | 'dark' | 'transparent';
  accentColor?: string;
  labelType?: 'date' | 'label';
}

export interface Timeline {
  events: TimelineEvent[];
  settings: TimelineSettings;
}

export const defaultAccentColor = '#1c7ce2';

/** Throws when the value is no timeline. What this version does not know stays in it. */
export function readTimeline(value: unknown): Timeline {
  if (!isRecord(value)) throw new TypeError('This is no timeline');
  const events = recordsOf(value.events);
  giveIds(events, 'event');
  for (const event of events) tidyTexts(event, 'title', 'date', 'description', 'labelValue', 'coverFileID');
  return { ...value, events, settings: isRecord(value.settings) ? value.settings : {} } as unknown as Timeline;
}

type OfEvent = { eventId: string };
type Setting<Name extends keyof TimelineSettings> = Required<Pick<TimelineSettings, Name>>;

/** What can be done to a timeline. An event that is gone by then is left alone. */
export const timelineChanges = {
  setboardtitle: (timeline: Timeline, { boardTitle }: Setting<'boardTitle'>): void => set(timeline, { boardTitle }),
  settheme: (timeline: Timeline, { theme }: Setting<'theme'>): void => set(timeline, { theme }),
  setlayout: (timeline: Timeline, { layout = 'horizontal' }: Pick<TimelineSettings, 'layout'>): void => set(timeline, { layout }),
  setlabeltype: (timeline: Timeline, { labelType }: Setting<'labelType'>): void => set(timeline, { labelType }),
  setaccentcolor: (timeline: Timeline, { accentColor }: Setting<'accentColor'>): void => set(timeline, { accentColor }),

  /** Answers its id. No event is ever stored without a title. */
  addevent({ events }: Timeline, { event }: { event: EventFields }): string | undefined {
    if (!event.title) return undefined;
    const id = crypto.randomUUID();
    events.push({ ...event, id });
    return id;
  },
  /** Changes only the given fields. */
  updateevent({ events }: Timeline, { eventId, event: fields }: OfEvent & { event: EventFields }): void {
    const event = events.find(({ id }) => id === eventId);
    if (event && (fields.title ?? event.title)) Object.assign(event, fields, { id: eventId });
  },
  setcoverimage(timeline: Timeline, { eventId, coverType, coverFileID }: OfEvent & Covered): void {
    Object.assign(timeline.events.find(({ id }) => id === eventId) ?? {}, { coverType, coverFileID });
  },
  removecoverimage: (timeline: Timeline, { eventId }: OfEvent): void =>
    timelineChanges.setcoverimage(timeline, { eventId, coverType: null, coverFileID: null }),
  deleteevent({ events }: Timeline, { eventId }: OfEvent): void {
    takeOut(events, eventId);
  },
} satisfies DocumentChanges<Timeline>;

function set({ settings }: Timeline, fields: TimelineSettings): void {
  Object.assign(settings, fields);
}
