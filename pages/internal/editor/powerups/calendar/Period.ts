import { addDays, addMonths, addYears, type Day, format, isSameMonth, startOfMonth, startOfWeek } from 'date-fns';
import { type CalendarSettings, type CalendarView, calendarViews } from '#contract/powerups/calendar.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { datedEvents } from './events.ts';
import type { QZ_Calendar_ID } from './QZ_Calendar_ID.ts';

/** What a calendar shows now: its view, which is stored, and the dates, where everybody leafs alone. */
export class Period {
  /** The start of the event that was last opened: another view begins there. */
  lastOpened: Date | undefined;
  private shownDate: Date | undefined;
  private shownView: CalendarView | undefined;
  /** The view that a user has chosen who may not change the calendar. It lasts until somebody stores another one. */
  private ownView: { readonly instead: string; readonly view: CalendarView } | undefined;
  /** Keeps the view as it is until the signal ends, whatever a co-editor chooses. */
  private held: AbortSignal | undefined;

  constructor(private readonly calendar: QZ_Calendar_ID) {}

  get view(): CalendarView {
    const { calendarView } = this.calendar;
    if (this.shownView && this.held?.aborted === false) return this.shownView;
    if (this.ownView?.instead === calendarView) return this.ownView.view;
    return Object.hasOwn(calendarViews, calendarView) ? calendarView : 'month';
  }

  /** A date in the period. */
  get date(): Date {
    const { events = [], settings } = this.calendar.document ?? {};
    this.shownDate ??= (settings?.startFrom === 'firstEvent' && datedEvents(events)[0]?.start) || new Date();
    return this.shownDate;
  }

  /** What this window shows, for one that draws a picture of it. */
  get place(): { readonly time: number; readonly view: CalendarView } {
    return { time: this.date.getTime(), view: this.view };
  }

  set place({ time, view }) {
    this.shownDate = new Date(time);
    this.ownView = { instead: this.calendar.calendarView, view };
  }

  /** The agenda names its month itself. */
  get title(): string {
    const { date, view } = this;
    const [first = date, ...others] = this.weekOf(date);
    const last = others.at(-1) ?? first;
    if (view === 'week') return (isSameMonth(first, last) ? [first] : [first, last]).map((day) => format(day, 'MMMM yyyy')).join(' - ');
    return view === 'agenda' ? '' : format(date, { month: 'MMMM yyyy', day: 'EEEE, d MMMM yyyy', year: 'yyyy' }[view]);
  }

  setView(view: CalendarView): void {
    const { calendar } = this;
    if (view === this.view) return;
    this.ownView = calendar.isReadonly ? { instead: calendar.calendarView, view } : undefined;
    if (!this.ownView) QZ_ChangeManager.edit([calendar], () => Object.assign(calendar, { calendarView: view }));
    calendar.redraw();
  }

  /** Keeps the view as it is while the user writes beside one of the days. */
  hold(until: AbortSignal | undefined): void {
    this.held = until;
    until?.addEventListener('abort', () => this.calendar.redraw());
  }

  /** Follows a change of the view before every drawing: by the panel, by undo or by a co-editor. */
  follow(): void {
    if (this.ownView?.instead !== this.calendar.calendarView) this.ownView = undefined;
    if (this.shownView && this.shownView !== this.view) this.shownDate = this.lastOpened ?? this.shownDate;
    this.shownView = this.view;
  }

  goTo(date: Date): void {
    this.shownDate = date;
    this.lastOpened = undefined;
    this.calendar.redraw();
  }

  /** Goes to the next period, or to the one before. */
  step(direction: number): void {
    const { date, view } = this;
    if (view === 'year') this.goTo(addYears(startOfMonth(date), direction));
    else if (view === 'week' || view === 'day') this.goTo(addDays(date, view === 'week' ? 7 * direction : direction));
    else this.goTo(addMonths(date, direction));
  }

  /** Begins where a calendar opens. */
  restart(): void {
    this.shownDate = undefined;
    this.lastOpened = undefined;
  }

  /** The days of the week that holds this one. */
  weekOf(date: Date): Date[] {
    const first = startOfWeek(date, { weekStartsOn: firstDayOf(this.calendar.document?.settings) });
    return Array.from({ length: 7 }, (_, index) => addDays(first, index));
  }

  /** The six weeks in which a month shows. */
  gridOf(date: Date): Date[] {
    return Array.from({ length: 6 }, (_, week) => this.weekOf(addDays(startOfMonth(date), week * 7))).flat();
  }
}

function firstDayOf({ weekStartsOn }: CalendarSettings = {}): Day {
  return ([1, 2, 3, 4, 5, 6] as const).find((each) => each === Number(weekStartsOn)) ?? 0;
}
