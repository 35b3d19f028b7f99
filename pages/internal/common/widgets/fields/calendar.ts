/*
 * Draws a month as a grid of day buttons and turns clicks and keys into calls of `go` and
 * `choose`. It keeps no state: the caller passes in the day to show, and has to draw again with
 * the new one after `go`. Days are compared as `yyyy-MM-dd` text, whose alphabetical order is also
 * their order in time.
 */
import { addDays, addMonths, addYears, endOfWeek, format, isSameMonth, startOfMonth, startOfWeek } from 'date-fns';
import { html, nothing, type TemplateResult } from 'lit';
import { firstWeekday } from '#contract/locale.ts';
import { icon } from '../../icons.ts';

export interface CalendarState {
  /** The day from which arrow keys move. Its month shows. */
  readonly day: Date;
  /** The chosen day as `2027-03-14`, like all days here; empty for none. */
  readonly chosen: string;
  /**
   * Both bounds can be chosen themselves; without one, that side is open.
   */
  readonly min?: string;
  readonly max?: string;
  /**
   * Moves to another day or month and chooses nothing.
   */
  readonly go: (day: Date) => void;
  readonly choose: (day: string) => void;
}

export const dayValue = (day: Date): string => format(day, 'yyyy-MM-dd');

/** A calendar of one month, with a week in each row. */
export function monthCalendar({ day, chosen, min = '', max = '9999', go, choose }: CalendarState): TemplateResult {
  const first = startOfWeek(startOfMonth(day), { weekStartsOn: firstWeekday() });
  const week = (start: Date) => Array.from({ length: 7 }, (_, index) => addDays(start, index));
  const cell = (date: Date) => {
    const text = dayValue(date);
    return html`<td role="gridcell" aria-selected=${text === chosen}>
      <button
        class=${isSameMonth(date, day) ? '' : 'is-outside'}
        data-day=${text}
        tabindex=${text === dayValue(day) ? 0 : -1}
        aria-label=${format(date, 'EEEE, MMMM d, yyyy')}
        aria-current=${text === dayValue(new Date()) ? 'date' : nothing}
        ?disabled=${text < min || text > max}
        @click=${() => choose(text)}
      >
        ${date.getDate()}
      </button>
    </td>`;
  };
  const useKey = (event: KeyboardEvent) => {
    const next = dayByKey(day, event);
    // Other keys go on untouched, so Enter and Space still press the focused day.
    if (!next) return;
    event.preventDefault();
    event.stopPropagation();
    go(next);
  };
  return html`<div class="qz-line">
      <b class="qz-grow" aria-live="polite">${format(day, 'MMMM yyyy')}</b>
      <button class="qz-tool" aria-label="Previous month" @click=${() => go(addMonths(day, -1))}>${icon('chevron-left')}</button>
      <button class="qz-tool" aria-label="Next month" @click=${() => go(addMonths(day, 1))}>${icon('chevron-right')}</button>
    </div>
    <table role="grid" aria-label=${format(day, 'MMMM yyyy')} @keydown=${useKey}>
      <tr>${week(first).map((date) => html`<th abbr=${format(date, 'EEEE')}>${format(date, 'EEEEEE')}</th>`)}</tr>
      ${Array.from({ length: 6 }, (_, index) => html`<tr>${week(addDays(first, index * 7)).map(cell)}</tr>`)}
    </table>`;
}

function dayByKey(day: Date, { key, shiftKey }: KeyboardEvent): Date | undefined {
  // A shorter month ends the step early: January 31 leads to the last day of February.
  const page = shiftKey ? addYears : addMonths;
  const days: Record<string, () => Date> = {
    ArrowLeft: () => addDays(day, -1),
    ArrowRight: () => addDays(day, 1),
    ArrowUp: () => addDays(day, -7),
    ArrowDown: () => addDays(day, 7),
    Home: () => startOfWeek(day, { weekStartsOn: firstWeekday() }),
    End: () => endOfWeek(day, { weekStartsOn: firstWeekday() }),
    PageUp: () => page(day, -1),
    PageDown: () => page(day, 1),
  };
  return days[key]?.();
}
