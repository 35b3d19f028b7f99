/*
 * Draws the year and the agenda, the two views that look events up day by day without hours. In
 * the year a day takes the colour of its first event, and a click on a month leads to the month
 * view. The agenda lists the days of the current month that have events, as buttons that open and
 * drag like those elsewhere. Both read the date from the calendar's period.
 */
import {
  eachDayOfInterval,
  eachMonthOfInterval,
  endOfMonth,
  endOfYear,
  format,
  isSameMonth,
  isToday,
  startOfMonth,
  startOfYear,
} from 'date-fns';
import { html, nothing } from 'lit';
import { untitledEvent } from '#contract/powerups/calendar.ts';
import type { ShownCalendar } from './draw-calendar.ts';
import { eventButton, timesOf } from './event-button.ts';
import { eventColor } from './event-fields.ts';
import { type Dated, getEventsForDate, getEventsInRange } from './events.ts';

/** Twelve small months, whose days with events are marked. */
export function renderYearView(shown: ShownCalendar): unknown {
  const months = eachMonthOfInterval({ start: startOfYear(shown.calendar.period.date), end: endOfYear(shown.calendar.period.date) });
  return html`<div class="calendar-year qz-scroll">${months.map((month) => smallMonth(shown, month))}</div>`;
}

function smallMonth(shown: ShownCalendar, month: Date): unknown {
  // Narrowed to the month first, so that the search for each day goes through fewer events.
  // `month` is the first day at midnight, so it can serve as the start of the range.
  const events = getEventsInRange(shown.events, month, endOfMonth(month));
  const { period } = shown.calendar;
  const days = period.gridOf(month);
  const cell = (day: Date) => {
    // Days of the neighbouring months stay as empty cells, so that the others keep their weekday
    // column.
    if (!isSameMonth(day, month)) return html`<span></span>`;
    // All-day events come first, so one of them gives the colour before a timed one does.
    const [first] = getEventsForDate(events, day);
    return html`<span class=${isToday(day) ? 'today' : ''} style=${first ? `--color: ${eventColor(first.event)}` : nothing}>${day.getDate()}</span>`;
  };
  // Changes the shared period, both its date and its view, not anything in this button.
  const open = () => {
    period.goTo(month);
    period.setView('month');
  };
  return html`<button data-month=${month.getMonth()} @click=${open}>
    <b>${format(month, 'MMMM')}</b>
    <span class="year-days" aria-hidden="true">${days.slice(0, 7).map((day) => html`<small>${format(day, 'EEEEE')}</small>`)}${days.map(cell)}</span>
  </button>`;
}

/** The days of a month that have events. */
export function renderAgendaView(shown: ShownCalendar): unknown {
  const { date } = shown.calendar.period;
  // An event over several days is listed under each of them: one from the 3rd to the 5th appears
  // three times.
  const days = eachDayOfInterval({ start: startOfMonth(date), end: endOfMonth(date) })
    .map((day) => ({ day, events: getEventsForDate(shown.events, day) }))
    .filter(({ events }) => events.length > 0);
  // The times are those of the whole event, also on a day in the middle of it.
  const line = (each: Dated) =>
    eventButton(shown, each, {
      content: html`<time>${each.allDay ? 'All day' : timesOf(shown, each)}</time>
        <span class="qz-clip">${each.event.title || untitledEvent}</span><small class="qz-clip">${each.event.location}</small>`,
    });
  const section = ({ day, events }: (typeof days)[number]) =>
    html`<section class=${isToday(day) ? 'today' : ''}>
      <h4><span class="day-number">${day.getDate()}</span>${format(day, 'EEE')}</h4><div>${events.map(line)}</div>
    </section>`;
  return html`<div class="calendar-agenda qz-scroll" tabindex="0">
    <h3>${format(date, 'MMMM yyyy')}</h3>${days.length > 0 ? days.map(section) : html`<p>No events this month</p>`}
  </div>`;
}
