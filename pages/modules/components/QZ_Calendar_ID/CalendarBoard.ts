/*
 * Runs the calendar page: it holds the shown date, turns host commands, arrow keys and the buttons
 * of the head into moves between periods and views, and draws one of five views. Moves end in goTo
 * or showView, which set the date and redraw. Edits go through the EventStore, which calls back
 * into change, so that theme and feed address are stored in the same step. Each draw works out the
 * dated events first, because the views read them from the board, and a month may be drawn twice
 * to fit its lines.
 */
import { addDays, addMonths, addYears, type Day, format, isSameMonth, startOfDay, startOfHour, startOfMonth, startOfWeek } from 'date-fns';
import { html, nothing } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import {
  type Calendar,
  type CalendarProtocol,
  type CalendarView,
  calendarNames,
  calendarViews,
  readCalendar,
} from '../../../../contract/powerups/calendar.ts';
import type { CommonDown, Handlers } from '../../../../contract/powerups/frame.ts';
import { calendarColors } from '../../../internal/common/powerups/calendar/colors.ts';
import { type Dated, datedEvents, formatTime } from '../../../internal/common/powerups/calendar/events.ts';
import { keyName } from '../../../internal/common/utils/key-name.ts';
import { choice, toolButton } from '../../../internal/common/widgets/fields/choices.ts';
import { closePopovers } from '../../../internal/common/widgets/popover.ts';
import { PlanningPage } from '../../powerup/PlanningPage.ts';
import { EventStore } from './EventStore.ts';
import { renderHours, scrollToMorning } from './hours-view.ts';
import { renderAgendaView, renderYearView } from './list-views.ts';
import { eventsPerCell, renderMonthView } from './month-view.ts';
import { showEventPopup } from './quick-add.ts';

/** The page of a calendar: a head that leads through the periods, over one of five views. */
export class CalendarBoard extends PlanningPage<CalendarProtocol, Calendar> {
  readonly eventManager = new EventStore(this);
  /** The events that are drawn, by their start. */
  dated: Dated[] = [];
  /** The start of the event that was last opened: another view begins there. */
  lastViewedEventDate: Date | undefined;
  /** So many lines fit into a day of the month. */
  cellLines = Number.POSITIVE_INFINITY;
  /**
   * Undefined until currentDate is first read, and again after loadaidata; currentDate then
   * chooses a date anew.
   */
  private shownDate: Date | undefined;
  /**
   * The hours element that the last draw found, so that a redraw of the same element leaves its
   * scroll position alone.
   */
  private scrolled: Element | null = null;

  constructor() {
    super(calendarNames);
  }

  protected readonly commands: Handlers<CalendarProtocol['down']> & Partial<Handlers<CommonDown>> = {
    settheme: ({ theme }) => Object.assign(this.host, { calendarTheme: theme }),
    // The view that already shows is skipped, since showView could still jump to the last opened
    // event. Unlike setView, this posts no viewchange back.
    setview: ({ view }) => view !== this.currentView && this.showView(view),
    setcomponentbgcolor: ({ color }) => this.set({ bgColor: color }),
    setcomponentfontcolor: ({ color }) => this.set({ fontColor: color }),
    updateevent: ({ eventId, event }) => this.eventManager.handleUpdateEvent(eventId, event),
    deleteevent: ({ eventId }) => this.eventManager.deleteEvent(eventId),
    adjacentevent: ({ eventId, dir }) => this.eventManager.openAdjacentEvent(eventId, dir),
    syncical: ({ url, events }) => this.eventManager.importEvents(url, events),
    // Dropping the date lets the next read of currentDate follow the settings and events as they
    // are then.
    loadaidata: () => Object.assign(this, { shownDate: undefined }),
    // A popup opened with the right to edit must not outlive that right.
    rolechange: () => this.readonly && closePopovers(),
  };

  override connect(signal: AbortSignal = new AbortController().signal): void {
    super.connect(signal);
    const press = (event: KeyboardEvent) => {
      // Other keys find no entry and give undefined, which ends the handler below.
      const direction = { ArrowLeft: -1, PageUp: -1, ArrowRight: 1, PageDown: 1 }[keyName(event)];
      // Keys do nothing before a document is there, when another handler has already used them, or
      // while a dialog or menu is open, where arrows belong to that popup.
      if (!direction || !this.document || event.defaultPrevented || document.querySelector(':popover-open:is([role=dialog], [role=menu])'))
        return;
      event.preventDefault();
      this.navigate(direction);
    };
    // Aborting the signal removes the listener. The default signal has no holder who could abort
    // it, so the listener then stays as long as the page.
    addEventListener('keydown', press, { signal });
  }

  get currentView(): CalendarView {
    // A view name that the contract doesn't list falls back to the month, so that draw always
    // finds a renderer for it.
    return Object.hasOwn(calendarViews, this.host.calendarView) ? this.host.calendarView : 'month';
  }

  /** A date in the period that shows. */
  get currentDate(): Date {
    const { events, settings } = this.document;
    // Chosen once and then kept, so later edits don't move the period. With 'firstEvent' it is the
    // start of the first dated event; without such an event, or with another setting, it is now.
    this.shownDate ??= (settings.startFrom === 'firstEvent' && datedEvents(events)[0]?.start) || new Date();
    return this.shownDate;
  }

  /** The frame grows with what it shows. */
  get isFitted(): boolean {
    return this.host.autoSize && !this.focusMode;
  }

  /** The days of the week that holds this one. */
  weekOf(date: Date): Date[] {
    const first = startOfWeek(date, { weekStartsOn: this.weekStartsOn });
    return Array.from({ length: 7 }, (_, index) => addDays(first, index));
  }

  /** The six weeks in which a month shows. */
  gridOf(date: Date): Date[] {
    // Each step of seven days is widened to its whole week, which gives 42 days without gaps. A
    // month of 31 days that begins on a Wednesday, in weeks from Monday, starts two days early and
    // ends nine days into the next month.
    return Array.from({ length: 6 }, (_, week) => this.weekOf(addDays(startOfMonth(date), week * 7))).flat();
  }

  time(date: Date): string {
    return formatTime(date, this.document.settings.timeFormat);
  }

  goTo(date: Date): void {
    this.shownDate = date;
    // After a deliberate move the last opened event no longer counts; otherwise the next change of
    // view would jump back to it.
    this.lastViewedEventDate = undefined;
    this.redraw();
  }

  navigate(direction: number): void {
    const { currentDate, currentView } = this;
    // Going by years starts from the first of the month, a day that every year has. Going by
    // months keeps the day where it can: 31 January goes to the last day of February, so no month
    // is skipped, but going back from there doesn't return to the 31st.
    if (currentView === 'year') this.goTo(addYears(startOfMonth(currentDate), direction));
    else if (currentView === 'week' || currentView === 'day')
      this.goTo(addDays(currentDate, currentView === 'week' ? 7 * direction : direction));
    else this.goTo(addMonths(currentDate, direction));
  }

  setView(view: CalendarView): void {
    // The host is told only of a change made on the page.
    this.showView(view);
    this.post('viewchange', { view });
  }

  /** The theme and the address of the feed go along with every change. */
  override change(change: (calendar: Calendar) => unknown): void {
    super.change((calendar) => {
      // The caller's change runs first, so the host's theme wins over one that the change has set.
      change(calendar);
      calendar.settings.theme = this.host.calendarTheme;
      this.eventManager.keepAddress(calendar);
    });
  }

  override drawNow(): void {
    // The first pass has to be in the page before eventsPerCell can measure a day. If the room
    // differs from what was assumed, a second pass draws with the right number; it calls the base
    // method, so there is no third.
    super.drawNow();
    // A fitted frame grows instead of cutting its days short, so the number of lines has no limit.
    // Undefined means that no month is drawn, and the old number stays.
    const lines = this.isFitted ? Number.POSITIVE_INFINITY : eventsPerCell();
    if (lines !== undefined && lines !== this.cellLines) {
      this.cellLines = lines;
      super.drawNow();
    }
    const hours = document.querySelector('.hours');
    // Only a new hours element is scrolled to the morning; on a redraw the user keeps the place
    // they scrolled to.
    if (hours && hours !== this.scrolled) scrollToMorning(hours);
    this.scrolled = hours;
  }

  protected read(value: unknown): Calendar {
    return readCalendar(value);
  }

  protected draw(): unknown {
    const { currentView, currentDate } = this;
    // Functions, so that only the view that shows is rendered.
    const views = {
      month: () => renderMonthView(this),
      week: () => renderHours(this, this.weekOf(currentDate)),
      day: () => renderHours(this, [startOfDay(currentDate)]),
      year: () => renderYearView(this),
      agenda: () => renderAgendaView(this),
    };
    // Must come before the template below, whose view reads the board's dated events.
    this.dated = datedEvents(this.document.events);
    const theme = this.applyTheme();
    // The view is keyed by its name, so a change of view builds new elements. Week and day
    // therefore don't share an hours element, and each is scrolled to the morning when it first
    // shows.
    return html`<main class="calendar ${theme}" ?data-fitted=${this.isFitted}>
      <header class="powerup-head">
        <h2 class="powerup-title qz-clip" aria-live="polite">${this.period}</h2>
        ${this.host.renderMode ? nothing : this.controls()}
      </header>
      ${keyed(currentView, html`<div class="calendar-view" id="${currentView}View">${views[currentView]()}</div>`)}
    </main>`;
  }

  protected override measure(): { height: number } {
    return { height: document.querySelector<HTMLElement>('.calendar')?.offsetHeight ?? 0 };
  }

  private get weekStartsOn(): Day {
    // Only 1 to 6 are taken over: '1' gives Monday, while 0, 7 or a text that is no number all
    // give Sunday.
    const day = Number(this.document.settings.weekStartsOn);
    return ([1, 2, 3, 4, 5, 6] as const).find((each) => each === day) ?? 0;
  }

  /** The agenda names its month itself. */
  private get period(): string {
    const { currentDate, currentView } = this;
    const [first = currentDate, ...others] = this.weekOf(currentDate);
    // A week within one month gives one name, and a week from 29 April to 5 May gives both, joined
    // by a dash.
    const months = isSameMonth(first, others.at(-1) ?? first) ? [first] : [first, others.at(-1) ?? first];
    if (currentView === 'week') return months.map((date) => format(date, 'MMMM yyyy')).join(' - ');
    return currentView === 'agenda' ? '' : format(currentDate, { month: 'MMMM yyyy', day: 'EEEE, d MMMM yyyy', year: 'yyyy' }[currentView]);
  }

  private controls(): unknown {
    // The new event begins at the full hour of the shown date, so 14:40 becomes 14:00.
    const add = ({ currentTarget }: Event) => showEventPopup(this, currentTarget as HTMLElement, startOfHour(this.currentDate));
    return html`<nav class="qz-line" aria-label="Periods">
        ${toolButton('Previous', 'chevron-left', () => this.navigate(-1))}
        <button class="qz-btn is-plain" @click=${() => this.goTo(new Date())}>Today</button>
        ${toolButton('Next', 'chevron-right', () => this.navigate(1))}
      </nav>
      ${choice('View', { value: this.currentView, write: (view) => this.setView(view) }, calendarViews)}
      ${this.readonly ? nothing : [toolButton('Add event', 'plus', add), toolButton('Sync with iCal', 'refresh', () => this.post('icalsyncrequested', {}))]}`;
  }

  private showView(calendarView: CalendarView): void {
    Object.assign(this.host, { calendarView });
    // The last opened event leads the new view until goTo clears it; without one the period stays.
    this.shownDate = this.lastViewedEventDate ?? this.shownDate;
    this.redraw();
  }

  /** Paints the body, where popups have it too, and answers the theme's class. */
  private applyTheme(): string {
    const { calendarTheme } = this.host;
    const { bgColor, fontColor, isDark } = calendarColors(calendarTheme, this.document.settings);
    const { body } = document;
    this.setTheme(isDark ? 'dark' : 'light');
    body.style.setProperty('--bgColor', bgColor);
    body.style.setProperty('--fontColor', fontColor);
    // This replaces all classes of the body at each draw, so a class set there by other means
    // would not last.
    body.className = calendarTheme === 'default' ? '' : `theme-${calendarTheme}`;
    return body.className;
  }
}
