/*
 * Draws the month as six weeks of day cells, and the popup that lists all events of a crowded day.
 * The board draws once, measures with eventsPerCell how many lines a cell holds, and draws again
 * if that number has changed. A click on a day adds an event there, while clicks on its events or
 * on the button for more stay out of that.
 */
import { format, isSameMonth, isToday, isWeekend, setHours } from 'date-fns';
import { html, nothing, render } from 'lit';
import { classMap } from 'lit/directives/class-map.js';
import { type Dated, getEventsForDate } from '../../../internal/common/powerups/calendar/events.ts';
import { dayText } from '../../../internal/common/widgets/fields/calendar.ts';
import { openPopover, popoverElement } from '../../../internal/common/widgets/popover.ts';
import type { CalendarBoard } from './CalendarBoard.ts';
import { eventButton } from './event-button.ts';
import { showEventPopup } from './quick-add.ts';

export function renderMonthView(board: CalendarBoard): unknown {
  const days = board.gridOf(board.currentDate);
  return html`<div class="month-head">${days.slice(0, 7).map((day) => html`<span>${format(day, 'EEE')}</span>`)}</div>
    <div class="month">${days.map((day) => cell(board, day))}</div>`;
}

/** How many lines a day of the drawn month has room for; nothing while none is drawn. */
export function eventsPerCell(): number | undefined {
  const list = document.querySelector('.month-events');
  // Also undefined for a list without height, which would otherwise count as room for one line.
  if (!list?.clientHeight) return undefined;
  // Whole rows only: 100 pixels with rows of 22 give 4. At least one line remains, for the button
  // that shows the rest.
  return Math.max(1, Math.floor(list.clientHeight / Number.parseFloat(getComputedStyle(list).gridAutoRows)));
}

function cell(board: CalendarBoard, day: Date): unknown {
  const events = getEventsForDate(board.dated, day);
  // The button for more takes up a line itself. With room for 4, four events all show, but six
  // show as three and '+3 more'; with room for 1 only the button is left.
  const shown = events.length > board.cellLines ? events.slice(0, board.cellLines - 1) : events;
  // The days of the grid begin at midnight, so this is 9:00 sharp.
  const add = ({ currentTarget }: Event) => showEventPopup(board, currentTarget as HTMLElement, setHours(day, 9));
  const showAll = (click: Event) => {
    // Without this the click would reach the day and open the popup for a new event too.
    click.stopPropagation();
    showDay(board, click.currentTarget as HTMLElement, day, events);
  };
  const more = html`<button class="month-more qz-clip" aria-haspopup="dialog" @click=${showAll}>+${events.length - shown.length} more</button>`;
  const classes = { 'other-month': !isSameMonth(day, board.currentDate), today: isToday(day), weekend: isWeekend(day) };
  return html`<div class="month-day ${classMap(classes)}" role="group" aria-label=${format(day, 'MMMM d, yyyy')} data-date=${dayText(day)} @click=${add}>
    <span class="day-number">${day.getDate()}</span>
    <div class="month-events">${shown.map((each) => eventButton(board, each))}${shown.length < events.length ? more : nothing}</div>
  </div>`;
}

/** All events of a crowded day. */
function showDay(board: CalendarBoard, anchor: HTMLElement, day: Date, events: readonly Dated[]): void {
  const ariaLabel = format(day, 'EEEE, MMMM d');
  const element = popoverElement(ariaLabel, 'crowded-day');
  // The list carries the day as the cell does, so an event can be dragged out of the popup; the
  // popup closes when the drag begins.
  const list = html`<div class="qz-scroll" data-date=${dayText(day)}>${events.map((each) => eventButton(board, each))}</div>`;
  render(html`<b>${ariaLabel}</b>${list}`, element);
  openPopover(anchor, element);
}
