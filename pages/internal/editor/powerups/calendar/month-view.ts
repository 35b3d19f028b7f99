/*
 * Draws the month as a grid of days and lets a crowded day open all its events in a popover. How
 * many lines a day shows comes from `calendar.dayLines`, while `linesPerDay` measures a grid that
 * is already drawn, so a month has to be on the page before its room is known. A click on a day
 * opens the popup for a new event at nine o'clock.
 */
import { format, isSameMonth, isToday, isWeekend, setHours } from 'date-fns';
import { html, nothing, render } from 'lit';
import { classMap } from 'lit/directives/class-map.js';
import { dayValue } from '#common/widgets/fields/calendar.ts';
import { openPopover, popoverElement } from '#common/widgets/popover.ts';
import type { ShownCalendar } from './draw-calendar.ts';
import { eventButton } from './event-button.ts';
import { type Dated, getEventsForDate } from './events.ts';
import { showEventPopup } from './quick-add.ts';

export function renderMonthView(shown: ShownCalendar): unknown {
  const { period } = shown.calendar;
  const days = period.gridOf(period.date);
  // The first week of the grid supplies the weekday names, so they follow the day on which weeks
  // begin.
  return html`<div class="calendar-weekdays">${days.slice(0, 7).map((day) => html`<span>${format(day, 'EEE')}</span>`)}</div>
    <div class="calendar-month">${days.map((day) => cell(shown, day))}</div>`;
}

/** How many lines a day of the drawn month has room for; nothing while none is drawn. */
export function linesPerDay(ground: Element): number | undefined {
  const list = ground.querySelector('.calendar-day > div');
  // A list without height, such as a hidden one, can't be measured.
  if (!list?.clientHeight) return undefined;
  // The computed row height is a text such as `22px`; a list 100 pixels high then has room for
  // four lines, and a lower one still counts as one.
  const [least] = /[\d.]+/.exec(getComputedStyle(list).gridAutoRows) ?? [];
  return Math.max(1, Math.floor(list.clientHeight / Number(least)));
}

function cell(shown: ShownCalendar, day: Date): unknown {
  const { calendar } = shown;
  const events = getEventsForDate(shown.events, day);
  // The last line is given up for the "more" button. With room for 3 lines, 5 events show as 2 and
  // "+3 more"; with room for 1, just the button shows.
  const first = events.length > calendar.dayLines ? events.slice(0, calendar.dayLines - 1) : events;
  const add = ({ currentTarget }: Event) => showEventPopup(calendar, currentTarget as HTMLElement, setHours(day, 9));
  const showAll = (click: Event) => {
    // Otherwise the day beneath would also take the click and open the popup for a new event.
    click.stopPropagation();
    showDay(shown, click.currentTarget as HTMLElement, day, events);
  };
  const more = html`<button class="calendar-more qz-clip" aria-haspopup="dialog" @click=${showAll}>+${events.length - first.length} more</button>`;
  const classes = { 'other-month': !isSameMonth(day, calendar.period.date), today: isToday(day), weekend: isWeekend(day) };
  return html`<div class="calendar-day ${classMap(classes)}" role="group" aria-label=${format(day, 'MMMM d, yyyy')} data-date=${dayValue(day)} @click=${add}>
    <span class="day-number">${day.getDate()}</span>
    <div>${first.map((each) => eventButton(shown, each))}${first.length < events.length ? more : nothing}</div>
  </div>`;
}

/** All events of a crowded day. */
function showDay(shown: ShownCalendar, anchor: HTMLElement, day: Date, events: readonly Dated[]): void {
  const ariaLabel = format(day, 'EEEE, MMMM d');
  const element = popoverElement(ariaLabel, 'calendar-popover');
  // The popover isn't inside the day's cell, so it carries the date itself; without it `dragEvent`
  // would find no day to start from and do nothing.
  const list = html`<div class="calendar-events qz-scroll" data-date=${dayValue(day)}>${events.map((each) => eventButton(shown, each))}</div>`;
  render(html`<b>${ariaLabel}</b>${list}`, element);
  openPopover(anchor, element);
}
