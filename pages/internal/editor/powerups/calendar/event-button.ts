/*
 * Draws the button that stands for an event in the month, hours and agenda views and in the
 * popover of a crowded day. A caller may hand in its own content and position; otherwise the
 * button shows start time and title. A click opens the event through the calendar, while a press
 * goes to `dragEvent`, which starts a drag once the pointer has moved more than 5 pixels.
 */
import { format } from 'date-fns';
import { html } from 'lit';
import { closePopovers } from '#common/widgets/popover.ts';
import { untitledEvent } from '#contract/powerups/calendar.ts';
import type { ShownCalendar } from './draw-calendar.ts';
import { eventColor } from './event-fields.ts';
import { type Dated, formatTime } from './events.ts';
import { dragEvent } from './moving-events.ts';

/** An event in any view. A click opens it; where it stands in a day, it can be dragged to another. */
export function eventButton(
  shown: ShownCalendar,
  { event, start, allDay }: Dated,
  { content = undefined as unknown, style = '' } = {},
): unknown {
  const { calendar, settings } = shown;
  const title = event.title || untitledEvent;
  const open = (click: Event) => {
    // The cells around the button add an event when clicked, so the click must not reach them.
    click.stopPropagation();
    closePopovers();
    calendar.openEvent(event.id);
  };
  // `heldId` is set and followed by a redraw when a drag begins and ends, which is how the dragged
  // mark comes and goes.
  return html`<button class="calendar-event is-item" data-id=${event.id} ?data-all-day=${allDay} ?data-dragged=${event.id === calendar.heldId}
    title=${title} aria-description=${format(start, 'EEEE, MMMM d')} style="--color: ${eventColor(event)}; ${style}" @click=${open}
    @pointerdown=${(press: PointerEvent) => dragEvent(calendar, press, event.id)}>
    ${content ?? html`<time>${allDay ? '' : formatTime(start, settings.timeFormat)}</time><span class="qz-clip">${title}</span>`}
  </button>`;
}

export const timesOf = ({ settings }: ShownCalendar, { start, end }: Dated): string =>
  [start, end].map((date) => formatTime(date, settings.timeFormat)).join(' – ');
