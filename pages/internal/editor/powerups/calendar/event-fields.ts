import './event-fields.css';
import { addDays, addHours, format, isValid, parseISO, set, startOfDay } from 'date-fns';
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { colorOr } from '#common/utils/colours.ts';
import { checkBox } from '#common/widgets/fields/choices.ts';
import { dateField } from '#common/widgets/fields/date-picker.ts';
import { type CalendarEvent, defaultEventColor } from '#contract/powerups/calendar.ts';
import type { Span } from './events.ts';

const eventColors = {
  Blue: '#4285f4',
  Red: '#ea4335',
  Yellow: '#fbbc04',
  Green: '#34a853',
  Orange: '#ff6d01',
  Teal: '#46bdc6',
  Lavender: '#7986cb',
  Purple: '#8e24aa',
};

export const eventColor = ({ color }: Pick<CalendarEvent, 'color'>): string => colorOr(color, defaultEventColor);

export function colorChoices(chosen: string, write: (color: string) => void): unknown {
  const swatch = ([name, color]: [string, string]) =>
    html`<button type="button" class="event-swatch" aria-label=${name} aria-pressed=${color === chosen} style="--color: ${color}" @click=${() => write(color)}>
      ${color === chosen ? icon('check') : nothing}
    </button>`;
  return html`<div class="qz-line" role="group" aria-label="Colour">${Object.entries(eventColors).map(swatch)}</div>`;
}

/** Why an event cannot have this span; empty when it can. */
export function spanProblem({ start, end, allDay }: Span): string {
  if (!isValid(start) || !isValid(end)) return 'Choose a start and an end.';
  return end < (allDay ? startOfDay(start) : start) ? 'The end is before the start.' : '';
}

/** The span of an event with another start. A start that reaches the end pushes that on. */
export function withStart({ end, allDay }: Span, start: Date): Span {
  return { start, end: start >= end ? (allDay ? addDays(start, 1) : addHours(start, 1)) : end, allDay };
}

/** The nearest span that an event can have. Without a start there is none. */
export const mendedSpan = (span: Span): Span | undefined =>
  isValid(span.start) ? withStart({ ...span, end: isValid(span.end) ? span.end : span.start }, span.start) : undefined;

/** Start, end and "All day". The times of day are kept while only days show. A picker outlasts a drawing, so the span is asked anew. */
export function spanFields(read: () => Span, write: (span: Span) => void): unknown {
  const span = read();
  const field = (label: string, name: 'start' | 'end') => {
    const value = isValid(span[name]) ? format(span[name], span.allDay ? 'yyyy-MM-dd' : "yyyy-MM-dd'T'HH:mm") : '';
    const take = (text: string) => {
      const now = read();
      const time = now.allDay && isValid(now[name]) ? { hours: now[name].getHours(), minutes: now[name].getMinutes() } : {};
      const date = set(parseISO(text), time);
      write(name === 'start' ? withStart(now, date) : { ...now, end: date });
    };
    return html`<span>${label}</span>${dateField(label, { value, write: take }, { withTime: !span.allDay, withClose: true })}`;
  };
  const setAllDay = (allDay: boolean) => {
    const start = isValid(read().start) ? read().start : new Date();
    write({ start, end: read().end > start ? read().end : addHours(start, 1), allDay });
  };
  const problem = spanProblem(span);
  return html`<div class="event-span">
    ${field('Start', 'start')}${field('End', 'end')}<i></i>${checkBox('All day', { value: span.allDay, write: setAllDay })}
    ${problem ? html`<i></i><p class="qz-error" role="alert">${problem}</p>` : nothing}
  </div>`;
}
