/*
 * Turns the calendar's document into a template: a head with title and buttons, and below it the
 * one view that `period` names. Events are filtered and sorted once and passed to the views with
 * the settings. The buttons in the head draw nothing themselves; they call the period or the
 * calendar, which ask for a redraw.
 */
import { startOfDay, startOfHour } from 'date-fns';
import { html, nothing, type TemplateResult } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { choice, toolButton } from '#common/widgets/fields/choices.ts';
import { type Calendar, type CalendarSettings, calendarViews } from '#contract/powerups/calendar.ts';
import { calendarColors } from './colors.ts';
import { type Dated, datedEvents } from './events.ts';
import { renderHours } from './hours-view.ts';
import { renderAgendaView, renderYearView } from './list-views.ts';
import { renderMonthView } from './month-view.ts';
import type { QZ_Calendar_ID } from './QZ_Calendar_ID.ts';
import { showEventPopup } from './quick-add.ts';

/** What the views draw. */
export interface ShownCalendar {
  readonly calendar: QZ_Calendar_ID;
  readonly settings: CalendarSettings;
  /** All events that have a date, by their start. */
  readonly events: readonly Dated[];
}

/** A head that leads through the periods, over one of five views. */
export function drawCalendar(calendar: QZ_Calendar_ID, { events, settings }: Calendar): TemplateResult {
  const { period, calendarTheme, isPicture } = calendar;
  // Has to run before the view and the date are read, since a changed view may move the date to
  // the event opened last.
  period.follow();
  const { view, date } = period;
  const shown = { calendar, settings, events: datedEvents(events) };
  // Functions, so that only the view that shows is built.
  const views = {
    month: () => renderMonthView(shown),
    week: () => renderHours(shown, period.weekOf(date)),
    // The date can carry a time, such as 10:30 from the first event; the day has to begin at
    // midnight.
    day: () => renderHours(shown, [startOfDay(date)]),
    year: () => renderYearView(shown),
    agenda: () => renderAgendaView(shown),
  };
  // Light or dark follows the background that results, not the theme's name: a pale colour picked
  // under a dark theme counts as light.
  const { bgColor, fontColor, isDark } = calendarColors(calendarTheme, settings);
  const theme = calendarTheme === 'default' ? '' : `theme-${calendarTheme}`;
  // Keyed by the view, so another view gets new elements instead of reusing the old ones. Within
  // one view they stay, and so does their scroll position. A picture has no buttons.
  return html`<div class="calendar ${theme}" data-theme=${isDark ? 'dark' : 'light'} ?data-fitted=${calendar.isFitted}
    style="--bgColor: ${bgColor}; --fontColor: ${fontColor}">
    <header class="powerup-head">
      <h2 class="powerup-title qz-clip" aria-live="polite">${period.title}</h2>
      ${isPicture ? nothing : controls(calendar)}
    </header>
    ${keyed(view, html`<div class="calendar-view" data-view=${view}>${views[view]()}</div>`)}
  </div>`;
}

function controls(calendar: QZ_Calendar_ID): unknown {
  const { period } = calendar;
  // A new event is offered at the full hour: 10:30 becomes 10:00.
  const add = ({ currentTarget }: Event) => showEventPopup(calendar, currentTarget as HTMLElement, startOfHour(period.date));
  // Whoever may not edit still leafs and changes the view, which `setView` then keeps for that
  // user alone. The two buttons that would change the document are left out.
  return html`<nav class="qz-line" aria-label="Periods">
      ${toolButton('Previous', 'chevron-left', () => period.step(-1))}
      <button class="qz-btn is-plain" @click=${() => period.goTo(new Date())}>Today</button>
      ${toolButton('Next', 'chevron-right', () => period.step(1))}
    </nav>
    ${choice('View', { value: period.view, write: (view) => period.setView(view) }, calendarViews)}
    ${calendar.isReadonly ? nothing : [toolButton('Add event', 'plus', add), toolButton('Sync with iCal', 'refresh', () => calendar.showICalSyncDialog())]}`;
}
