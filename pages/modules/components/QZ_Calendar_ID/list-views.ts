/*
 * Renders the two views that list rather than lay out hours: a year of small months, and an agenda
 * of the days with events in one month. Both take the period from the board's current date and the
 * events from its dated list, which the board fills before it draws. A small month leads to the
 * month view, and an agenda line is an event button with its own content.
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
import { untitledEvent } from '../../../../contract/powerups/calendar.ts';
import { eventColor } from '../../../internal/common/powerups/calendar/event-fields.ts';
import { type Dated, getEventsForDate, getEventsInRange } from '../../../internal/common/powerups/calendar/events.ts';
import type { CalendarBoard } from './CalendarBoard.ts';
import { eventButton } from './event-button.ts';

/** Twelve small months, whose days with events are marked. */
export function renderYearView(board: CalendarBoard): unknown {
  const months = eachMonthOfInterval({ start: startOfYear(board.currentDate), end: endOfYear(board.currentDate) });
  return html`<div class="year qz-scroll">${months.map((month) => smallMonth(board, month))}</div>`;
}

function smallMonth(board: CalendarBoard, month: Date): unknown {
  // Narrowed to the month once, so that each of the 42 cells searches a shorter list.
  const events = getEventsInRange(board.dated, month, endOfMonth(month));
  const days = board.gridOf(month);
  const cell = (day: Date) => {
    // Days of the neighbouring months leave an empty cell, so the others stay under their weekday.
    if (!isSameMonth(day, month)) return html`<span></span>`;
    // The first event of a day gives the mark its colour; further ones don't show.
    const [first] = getEventsForDate(events, day);
    return html`<span class=${isToday(day) ? 'today' : ''} style=${first ? `--color: ${eventColor(first.event)}` : nothing}>${day.getDate()}</span>`;
  };
  const open = () => {
    // The date goes first: goTo forgets the last opened event, which setView would otherwise jump
    // to instead of this month.
    board.goTo(month);
    board.setView('month');
  };
  // The days are hidden from screen readers, so the button is read by the month's name alone. The
  // weekday letters come from the first week of the grid and so follow the chosen start of the
  // week.
  return html`<button data-month=${month.getMonth()} @click=${open}>
    <b>${format(month, 'MMMM')}</b>
    <span class="year-days" aria-hidden="true">${days.slice(0, 7).map((day) => html`<small>${format(day, 'EEEEE')}</small>`)}${days.map(cell)}</span>
  </button>`;
}

/** The days of a month that have events. */
export function renderAgendaView(board: CalendarBoard): unknown {
  const { currentDate, dated } = board;
  // Days without events are dropped here, so an empty list means that the month has none.
  const days = eachDayOfInterval({ start: startOfMonth(currentDate), end: endOfMonth(currentDate) })
    .map((day) => ({ day, events: getEventsForDate(dated, day) }))
    .filter(({ events }) => events.length > 0);
  const line = (each: Dated) =>
    eventButton(board, each, {
      content: html`<time>${each.allDay ? 'All day' : `${board.time(each.start)} – ${board.time(each.end)}`}</time>
        <span class="qz-clip">${each.event.title || untitledEvent}</span><small class="qz-clip">${each.event.location}</small>`,
    });
  // The section carries no data-date, and so events in the agenda can be opened but not dragged.
  const section = ({ day, events }: (typeof days)[number]) =>
    html`<section class=${isToday(day) ? 'today' : ''}>
      <h4><span class="day-number">${day.getDate()}</span>${format(day, 'EEE')}</h4><div>${events.map(line)}</div>
    </section>`;
  return html`<div class="agenda qz-scroll" tabindex="0">
    <h3>${format(currentDate, 'MMMM yyyy')}</h3>${days.length > 0 ? days.map(section) : html`<p>No events this month</p>`}
  </div>`;
}
