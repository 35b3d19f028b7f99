import { isRecord } from '../plain-data.ts';
import type { FrameNames, NoFields } from './frame.ts';
import { type Covered, type CoverType, giveIds, recordsOf, tidyTexts } from './planning.ts';

export const timelineNames: FrameNames = { suffix: 'timeline', id: 'qz_timeline', initCommand: 'inittimeline', focusFlag: 'focusMode' };

export interface EventFields extends Covered {
  title?: string;
  /** Like 2027, 2027-03 or 2027-03-14; it may be empty. */
  date?: string;
  /** Plain text. */
  description?: string;
  /** It shows in the place of the date while the timeline goes by labels. */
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

export interface EventRequest {
  /** Null for a new event. */
  eventId: string | null;
  isNew: boolean;
  readonly: boolean;
  viewMode?: true;
  hasPrev?: boolean;
  hasNext?: boolean;
  event: EventFields & { id: string | null };
}

type OneEvent = { eventId: string };

export interface TimelineProtocol {
  init: object;
  down: {
    addevent: NoFields;
    settheme: Pick<TimelineSettings, 'theme'>;
    setlayout: Pick<TimelineSettings, 'layout'>;
    setlabeltype: Pick<TimelineSettings, 'labelType'>;
    setaccentcolor: Pick<TimelineSettings, 'accentColor'>;
    setcoverimage: OneEvent & { coverType: CoverType; coverFileID: string };
    removecoverimage: OneEvent;
    /** Of a stored event only the fields that the user has changed; of a new one all, each time. */
    updateevent: { eventId: string | null; isNew: boolean; event: EventFields };
    openadjacentevent: OneEvent & { dir: number };
    deleteevent: OneEvent;
  };
  up: {
    openeventmodal: EventRequest;
    playvideo: { videoUrl: string; title: string };
    viewcovers: OneEvent & { url: string };
  };
}

/** Throws when the value is no timeline. What this version does not know stays in it. */
export function readTimeline(value: unknown): Timeline {
  if (!isRecord(value)) throw new TypeError('This is no timeline');
  const events = recordsOf(value.events);
  giveIds(events, 'event');
  for (const event of events) tidyTexts(event, 'title', 'date', 'description', 'labelValue', 'coverFileID');
  return { ...value, events, settings: isRecord(value.settings) ? value.settings : {} } as unknown as Timeline;
}
