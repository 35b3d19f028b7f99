/*
 * Shows a stored calendar on the sheet and carries every edit of it back into the document. The
 * document comes in through `read`, is drawn by `drawCalendar`, and is edited through `change`.
 * The theme and the address of a failed feed live outside it, so `bringUpToDate` copies them in
 * and `followChange` takes over what a change leaves. The dates that show belong to `period` and
 * are not stored. The event dialog, the feed dialog and two of the export writers load on first
 * use.
 */
import './calendar.css';
import { QZ_Global } from '#common/QZ_Global.ts';
import { keyName } from '#common/utils/key-name.ts';
import { firstWeekday, userLocale } from '#contract/locale.ts';
import {
  type Calendar,
  type CalendarEvent,
  type CalendarTheme,
  type CalendarView,
  calendarChanges,
  type FeedEvent,
  readCalendar,
} from '#contract/powerups/calendar.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { adjacent } from '#contract/powerups/planning.ts';
import { withProperties } from '../../components/base/kind.ts';
import { type ContentSize, powerUpFont } from '../base/PowerUp.ts';
import { Planning } from '../planning/Planning.ts';
import type { CalendarEventDialog } from './CalendarEventDialog.ts';
import { drawCalendar } from './draw-calendar.ts';
import { datedEvents, spanOf } from './events.ts';
import { scrollToMorning } from './hours-view.ts';
import { linesPerDay } from './month-view.ts';
import { Period } from './Period.ts';

export { QZ_Calendar_IDQuickSettings, QZ_Calendar_IDSettings } from './panels.ts';

/**
 * `hour12` is resolved only for a format that has an hour, so the option is needed. An en-US
 * locale gives 12h, a de-DE one 24h.
 */
const timeFormat = new Intl.DateTimeFormat(userLocale(), { hour: 'numeric' }).resolvedOptions().hour12 ? '12h' : '24h';

/** A new calendar has the week and the clock of its maker's region. */
const calendar = {
  calendarData: encodeDocument({ events: [], settings: { weekStartsOn: firstWeekday(), timeFormat, startFrom: 'today' } }),
  calendarTheme: 'default' as CalendarTheme,
  calendarView: 'month' as CalendarView,
  autoSize: false,
  esize: { width: 880, height: 660 },
};

/** Events by month, week, day and year, or as an agenda. */
export class QZ_Calendar_ID extends withProperties(Planning<Calendar, typeof calendarChanges, CalendarEvent>, calendar, powerUpFont()) {
  override readonly kindTitle = 'Event calendar';
  override readonly kindIcon = 'calendar';
  readonly mergedTexts = ['calendarData'] as const;
  override readonly mergedSets = ['attendees'];
  readonly changes = calendarChanges;
  readonly generating = { noun: 'Calendar', subject: 'calendar', aitype: 'gencalendar', mainList: 'events' };
  protected override readonly opens = '.powerup-title, .calendar-event, [data-hour], [data-date]';
  readonly period = new Period(this);
  /** How many lines fit into a day of the month. */
  dayLines = Number.POSITIVE_INFINITY;
  private eventDialog: CalendarEventDialog | undefined;
  /** The address of a feed that could not be had. The next change takes it into the document. */
  private failedUrl = '';
  private scrolled: Element | null = null;

  protected read(value: unknown): Calendar {
    return readCalendar(value);
  }

  protected content(calendar: Calendar): unknown {
    return drawCalendar(this, calendar);
  }

  /**
   * Events without a date are left out and the rest follow their start, so `openAdjacentEvent`
   * steps through them in time.
   */
  protected itemsOf({ events }: Calendar) {
    return datedEvents(events).map(({ event }) => ({ item: event }));
  }

  override get hasOwnColors(): boolean {
    const { bgColor, fontColor } = this.document?.settings ?? {};
    return this.calendarTheme !== 'default' || Boolean(bgColor || fontColor);
  }

  protected override measure(): ContentSize {
    return { height: this.ground.querySelector<HTMLElement>('.calendar')?.offsetHeight };
  }

  override laidOut(): void {
    // How many lines fit is known only after the layout, so a new number draws the month a second
    // time at once. The comparison ends this: the same number draws nothing. A fitted calendar has
    // no limit.
    const lines = this.isFitted ? Number.POSITIVE_INFINITY : linesPerDay(this.ground);
    if (lines !== undefined && lines !== this.dayLines) {
      this.dayLines = lines;
      this.redraw();
      this.redrawNow();
    }
    const hours = this.ground.querySelector('.calendar-hours');
    // Only new hours are scrolled. A redraw that keeps the element also keeps the place to which
    // the user has scrolled.
    if (hours && hours !== this.scrolled) scrollToMorning(hours);
    this.scrolled = hours;
  }

  protected override bringUpToDate(_name: keyof typeof calendarChanges, calendar: Calendar): void {
    // `calendarTheme` is what counts, and the document holds a copy. An empty `failedUrl` leaves
    // the stored address alone.
    calendar.settings.theme = this.calendarTheme;
    if (this.failedUrl) calendar.icalUrl = this.failedUrl;
  }

  protected override followChange(name: keyof typeof calendarChanges, { settings }: Calendar): void {
    this.failedUrl = '';
    // Other changes carry the theme that `bringUpToDate` wrote, so only this one can bring a
    // different theme.
    if (name === 'settheme') this.calendarTheme = settings.theme as CalendarTheme;
  }

  /** The AI's answer leaves the address of the feed as it is, and shows its next event: this month may have none. */
  override storeDocument(document: Calendar): void {
    const events = datedEvents(document.events);
    // The first event that has not ended, one that is running included. If all are over, it is the
    // one that started last.
    const next = events.find(({ end }) => +end >= Date.now()) ?? events.at(-1);
    // With `firstEvent`, `restart` is enough: the period then finds the first dated event itself.
    if (next && document.settings.startFrom !== 'firstEvent') this.period.goTo(next.start);
    else this.period.restart();
    super.storeDocument({ ...document, icalUrl: this.document?.icalUrl });
  }

  override getPlace(): unknown {
    return this.period.place;
  }

  override goToPlace(place: Period['place']): void {
    this.period.place = place;
  }

  override pressKey(event: KeyboardEvent): void {
    // Other keys give undefined and pass on untouched. The four listed here no longer scroll.
    const direction = { ArrowLeft: -1, PageUp: -1, ArrowRight: 1, PageDown: 1 }[keyName(event)];
    if (!direction || !this.document) return;
    event.preventDefault();
    this.period.step(direction);
  }

  /** An event on the day or at the hour that was pressed, or else in the period that shows, as its button adds one. */
  override beginWriting(): void {
    // A read-only calendar draws no "Add event" button, so without a pressed place nothing is
    // clicked.
    const place = this.pressed('[data-hour], [data-date]') ?? this.ground.querySelector<HTMLElement>('[aria-label="Add event"]');
    const at = this.pressedAt;
    this.presence.enter();
    // This click does not bubble: the listener has to sit on the place itself. The coordinates
    // tell it where the press was.
    place?.dispatchEvent(new MouseEvent('click', { ...at }));
  }

  /** Opens an event, as a click on it does. */
  openEvent(eventId: string): void {
    const event = this.findItem(eventId)?.item;
    if (!event) return;
    // `Period.follow` goes to this date when the view changes, until `goTo` clears it.
    this.period.lastOpened = spanOf(event).start;
    void this.openEventEditDialog(event);
  }

  openAdjacentEvent(eventId: string, dir: number): void {
    const ids = this.document ? this.itemsOf(this.document).map(({ item }) => item.id) : [];
    // Without a neighbour no event is found, and `openEvent` does nothing.
    this.openEvent(adjacent(ids, eventId, dir) ?? '');
  }

  /** One that is new is stored when the user saves it. */
  async openEventEditDialog(event: CalendarEvent, isNew = false): Promise<void> {
    const { CalendarEventDialog: EventDialog } = await import('./CalendarEventDialog.ts');
    // One dialog serves the calendar for all its events.
    this.eventDialog ??= new EventDialog(this);
    await this.eventDialog.show(event, isNew && !this.isReadonly);
  }

  async showICalSyncDialog(): Promise<void> {
    if (this.isReadonly) return;
    const { showICalSyncDialog } = await import('./sync-feed.ts');
    // The failed address comes before the stored one, so that the user can correct what was typed
    // last.
    await showICalSyncDialog(this.failedUrl || this.document?.icalUrl || '', (url, events) => this.importEvents(url, events));
  }

  /** Shows the earliest of them. Without events the feed could not be had. */
  importEvents(url: string, events: readonly FeedEvent[]): void {
    const [earliest] = datedEvents(events);
    // Events that all lack a date count as a failure too. The address is only remembered here,
    // which makes no undo step.
    if (!earliest) {
      this.failedUrl = url;
      return;
    }
    this.period.goTo(earliest.start);
    this.change('syncical', { url, events });
  }

  get exports(): Record<string, () => unknown> {
    const formats = Object.entries({ 'iCalendar (ICS)': 'ics', CSV: 'csv', JSON: 'json' });
    return Object.fromEntries(formats.map(([label, format]) => [label, () => this.exportCalendar(format)]));
  }

  exportCalendar(format: string): Promise<void> {
    const writers = {
      // Each writer is fetched when its format is exported. JSON needs none.
      ics: async ({ events }: Calendar) => (await import('./write-ics.ts')).generateICS(events, new URL(QZ_Global.getAppDomain()).hostname),
      csv: async ({ events }: Calendar) => (await import('./write-csv.ts')).generateCSV(events),
      json: ({ events }: Calendar) => JSON.stringify(events, null, 2),
    };
    return this.exportAs(format, writers, 'No events to export');
  }
}
