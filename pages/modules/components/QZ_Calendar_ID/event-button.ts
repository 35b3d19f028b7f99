/*
 * Draws an event as a button that opens it on a click and lets it be dragged to another day or
 * hour. A press becomes a drag once the pointer has gone far enough; then a ghost follows it and
 * the place beneath is marked. On release the event is looked up again, droppedSpan works out its
 * new times, and the EventStore saves them. Places are found by the data-date and data-hour
 * attributes that the views set.
 */
import { addDays, differenceInCalendarDays, parseISO, setHours } from 'date-fns';
import { html } from 'lit';
import { untitledEvent } from '../../../../contract/powerups/calendar.ts';
import { eventColor } from '../../../internal/common/powerups/calendar/event-fields.ts';
import { type Dated, type Span, spanOf, storedSpan } from '../../../internal/common/powerups/calendar/events.ts';
import { closePopovers } from '../../../internal/common/widgets/popover.ts';
import { followPointer } from '../../powerup/follow-pointer.ts';
import type { CalendarBoard } from './CalendarBoard.ts';

/** An event in any view. A click opens it; where it stands in a day, it can be dragged to another. */
export function eventButton(
  board: CalendarBoard,
  { event, start, allDay }: Dated,
  { content = undefined as unknown, style = '' } = {},
): unknown {
  const title = event.title || untitledEvent;
  const open = (click: Event) => {
    // The day around the button has a click of its own, which would open the popup for a new
    // event.
    click.stopPropagation();
    closePopovers();
    board.eventManager.openEvent(event.id);
  };
  return html`<button class="event" data-id=${event.id} ?data-all-day=${allDay} title=${title} style="--color: ${eventColor(event)}; ${style}"
    @click=${open} @pointerdown=${(press: PointerEvent) => startEventDrag(board, press, event.id)}>
    ${content ?? html`<time>${allDay ? '' : board.time(start)}</time><span class="qz-clip">${title}</span>`}
  </button>`;
}

function startEventDrag(board: CalendarBoard, press: PointerEvent, eventId: string): void {
  const element = press.currentTarget as HTMLElement;
  const from = dayOf(element);
  const pressed = board.eventManager.getEventById(eventId);
  // Without a day around the button, as in the agenda, there is nothing to count the move from, so
  // no drag begins.
  if (!from || !pressed || board.readonly) return;
  // Made at the press but put into the page only at the first real move; whether it is connected
  // tells if the drag has begun.
  const ghost = Object.assign(document.createElement('div'), {
    className: 'event-ghost qz-clip',
    textContent: pressed.title || 'Untitled',
  });
  ghost.style.setProperty('--color', eventColor(pressed));
  let target: HTMLElement | undefined;
  const highlight = (next?: HTMLElement) => {
    target?.removeAttribute('data-drop');
    next?.setAttribute('data-drop', '');
    target = next;
  };
  const mark = (isDragged: boolean) => {
    // Held at the start and released at the end; both calls must stay paired.
    board.hold(isDragged);
    element.toggleAttribute('data-dragged', isDragged);
    document.querySelector('.calendar')?.toggleAttribute('data-dragging', isDragged);
  };
  followPointer(press, {
    // Up to 5 pixels either way still count as a click; 6 begin a drag.
    isFar: (dx, dy) => Math.abs(dx) > 5 || Math.abs(dy) > 5,
    move: (dx, dy) => {
      const [x, y] = [press.clientX + dx, press.clientY + dy];
      if (!ghost.isConnected) {
        closePopovers();
        document.body.append(ghost);
        mark(true);
      }
      Object.assign(ghost.style, { left: `${x - 50}px`, top: `${y - 15}px` });
      // Takes the nearest hour or day around the pointer. Outside of both the target is cleared,
      // and a release there changes nothing.
      highlight(document.elementFromPoint(x, y)?.closest<HTMLElement>('[data-hour], [data-date]') ?? undefined);
    },
    end: (isKept) => {
      // Read before highlight() below clears the target. An hour may sit inside its day, so the
      // date is searched upwards from it.
      const [to, hour] = [dayOf(target), target?.dataset.hour];
      // A co-editor may have changed it meanwhile.
      const event = board.eventManager.getEventById(eventId);
      // Cleaning up comes before the checks, so that a cancelled drag also leaves no ghost, mark
      // or hold behind.
      ghost.remove();
      highlight();
      mark(false);
      if (!isKept || !to || !event) return;
      const [before, after] = [spanOf(event), droppedSpan(spanOf(event), from, to, hour === undefined ? undefined : Number(hour))];
      // Compared as numbers, because two Date objects are never equal. The length stays the same,
      // so comparing the starts is enough.
      if (+after.start !== +before.start) board.eventManager.updateEvent(eventId, storedSpan(after));
    },
  });
}

/** On a day an event moves by as many days as it was carried. On an hour it begins there, with its minutes and its length. */
export function droppedSpan({ start, end, allDay }: Span, from: Date, to: Date, hour?: number): Span {
  // Counted from the day where the event was grabbed, not from its start. An event from the 3rd,
  // 22:00, to the 4th, 01:00, grabbed on the 4th and dropped on the 6th, moves two days, to the
  // 5th and 6th.
  const days = differenceInCalendarDays(to, from);
  if (allDay || hour === undefined) return { start: addDays(start, days), end: addDays(end, days), allDay };
  // Here the start itself goes to the day of the drop: 9:30 to 10:15 dropped on hour 14 becomes
  // 14:30 to 15:15.
  const begin = setHours(addDays(start, differenceInCalendarDays(to, start)), hour);
  return { start: begin, end: new Date(+begin + (+end - +start)), allDay };
}

/** A place that takes clicks and drops carries its day as `data-date`; an hour of it has `data-hour`. */
function dayOf(element: Element | undefined): Date | undefined {
  const text = element?.closest<HTMLElement>('[data-date]')?.dataset.date;
  // parseISO reads a date without a time as local midnight, which fits the local calendar days
  // counted above; the Date constructor would take it as UTC.
  return text ? parseISO(text) : undefined;
}
