import { addDays, differenceInCalendarDays, parseISO, setHours } from 'date-fns';
import { closePopovers } from '#common/widgets/popover.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import { followPull } from '../base/pulling.ts';
import { eventColor } from './event-fields.ts';
import { type Span, spanOf, storedSpan } from './events.ts';
import type { QZ_Calendar_ID } from './QZ_Calendar_ID.ts';

/** Drags an event from its `pointerdown` on: a label follows the pointer, and the day or hour under it takes the event. */
export function dragEvent(calendar: QZ_Calendar_ID, press: PointerEvent, eventId: string): void {
  const from = dayOf(press.currentTarget as Element);
  const pressed = calendar.findItem(eventId)?.item;
  if (!from || !pressed) return;
  const start = () => {
    const label = Object.assign(document.createElement('div'), {
      className: 'calendar-ghost qz-clip',
      textContent: pressed.title || 'Untitled',
    });
    label.style.setProperty('--color', eventColor(pressed));
    document.body.append(label);
    closePopovers();
    hold(calendar, eventId);
    let target: HTMLElement | undefined;
    const aim = (next?: HTMLElement) => {
      target?.removeAttribute('data-drop');
      next?.setAttribute('data-drop', '');
      target = next;
    };
    return {
      cursor: 'grabbing',
      move: (_way: unknown, at: ScreenPoint) => {
        Object.assign(label.style, { left: `${at.clientX - 50}px`, top: `${at.clientY - 15}px` });
        aim(placeAt(calendar, at));
      },
      end: (isKept: boolean) => {
        const [to, hour] = [dayOf(target), target?.dataset.hour];
        label.remove();
        aim();
        hold(calendar, '');
        if (isKept && to) drop(calendar, eventId, from, to, hour === undefined ? undefined : Number(hour));
      },
    };
  };
  followPull(calendar, press, start, (dx, dy) => Math.abs(dx) > 5 || Math.abs(dy) > 5);
}

function hold(calendar: QZ_Calendar_ID, eventId: string): void {
  calendar.heldId = eventId;
  calendar.redraw();
}

/** A co-editor may have changed the event meanwhile. */
function drop(calendar: QZ_Calendar_ID, eventId: string, from: Date, to: Date, hour: number | undefined): void {
  const event = calendar.findItem(eventId)?.item;
  if (!event) return;
  const [before, after] = [spanOf(event), droppedSpan(spanOf(event), from, to, hour)];
  if (+after.start !== +before.start) calendar.change('updateevent', { eventId, event: storedSpan(after) });
}

/**
 * The time of an event that was dropped. On a day it moves by as many days as it was carried; on an hour it begins there, with its minutes
 * and its length.
 */
export function droppedSpan({ start, end, allDay }: Span, from: Date, to: Date, hour?: number): Span {
  const days = differenceInCalendarDays(to, from);
  if (allDay || hour === undefined) return { start: addDays(start, days), end: addDays(end, days), allDay };
  const begin = setHours(addDays(start, differenceInCalendarDays(to, start)), hour);
  return { start: begin, end: new Date(+begin + (+end - +start)), allDay };
}

/** A place that takes clicks and drops carries its day as `data-date`; an hour of it has `data-hour`. */
function dayOf(element: Element | undefined): Date | undefined {
  const text = element?.closest<HTMLElement>('[data-date]')?.dataset.date;
  return text ? parseISO(text) : undefined;
}

const placeAt = ({ ground }: QZ_Calendar_ID, { clientX, clientY }: ScreenPoint) =>
  document
    .elementsFromPoint(clientX, clientY)
    .find((each): each is HTMLElement => ground.contains(each) && each.matches('[data-hour], [data-date]'));
