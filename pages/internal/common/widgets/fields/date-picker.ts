/*
 * Lets a user type a date in a native field or choose it from a calendar in a popover. Both ways
 * write to the same property, as text whose alphabetical order is also its order in time, so
 * limits are checked by comparing strings. The calendar keeps its state in the variables of
 * `openDatePicker`: the chosen day, the time, and the day that the keys are on. A move to another
 * day draws it again.
 */
import { isValid, parseISO } from 'date-fns';
import { html, nothing, render, type TemplateResult } from 'lit';
import { userLocale } from '#contract/locale.ts';
import { icon } from '../../icons.ts';
import { closePopovers, openPopover } from '../popover.ts';
import { dayValue, monthCalendar } from './calendar.ts';
import { edits, type Notation, settled } from './edit.ts';
import { type ControlPlacing, type Property, widthClass } from './property.ts';

export interface DateOptions {
  /** The value then is like `2027-03-14T09:30`, else like `2027-03-14`. */
  withTime?: boolean;
  /** The calendar has a "Close" button at its foot. */
  withClose?: boolean;
  /** The first and the last day that can be chosen. */
  min?: string;
  max?: string;
}

/** What is typed outside the limits is not taken. */
const notationWithin = ({ min = '', max = '9999' }: DateOptions): Notation<string> => ({
  toText: String,
  // Cut to ten characters for `max`, as `2030-12-31T18:00` is greater than `2030-12-31` though it
  // falls on that day. `min` needs no cut: a longer text with the same start is greater anyway. An
  // empty text passes as no date.
  toValue: (text) => (text === '' || (text >= min && text.slice(0, 10) <= max) ? text : undefined),
});

/** A date to type or to choose from a calendar; empty for none. */
export function dateField(label: string, property: Property<string>, options: DateOptions & ControlPlacing = {}): TemplateResult {
  const { id, withTime = false, min, max, disabled = false } = options;
  const open = ({ currentTarget }: Event) => openDatePicker((currentTarget as HTMLElement).parentElement as HTMLElement, property, options);
  // The limit is a day, so with a time it reaches to the last minute of that day.
  const end = withTime ? 'T23:59' : '';
  const notation = notationWithin(options);
  return html`<span class="qz-field qz-date ${widthClass(options)}">
    <input
      id=${id ?? nothing}
      type=${withTime ? 'datetime-local' : 'date'}
      lang=${userLocale()}
      aria-label=${label}
      min=${min ? min + (withTime ? 'T00:00' : '') : nothing}
      max=${(max ?? '9999-12-31') + end}
      ?disabled=${disabled}
      .value=${settled(property, notation)}
      @focus=${edits(property, notation)}
    />
    <button type="button" class="qz-tool is-small" aria-label="${label}: calendar" aria-haspopup="dialog" ?disabled=${disabled} @click=${open}>
      ${icon('calendar')}
    </button>
  </span>`;
}

/** A calendar beside any element. A chosen day is written at once and ends it, unless a time belongs to it. */
export function openDatePicker(
  anchor: HTMLElement,
  { value = '', write }: Property<string>,
  { withTime, withClose, min, max }: DateOptions = {},
): void {
  const element = document.createElement('div');
  element.className = 'qz-popover qz-calendar';
  element.role = 'dialog';
  element.ariaLabel = 'Choose a date';
  // An empty value gives no day and 09:00, and `2027-03-14T17:45` is parted at the `T`.
  let [chosen = '', time = '09:00'] = value.split('T');
  let day = isValid(parseISO(chosen)) ? parseISO(chosen) : new Date();

  // Clearing writes an empty text without a time and closes the picker, even with `withTime`.
  const choose = (text: string) => {
    chosen = text;
    write(withTime && text ? `${text}T${time}` : text);
    if (!withTime || !text) return close();
    go(parseISO(text));
  };
  // A day outside the limits becomes the nearest limit. The focused element is read before
  // drawing, since the new day may be another element: if a day had the focus, the focus moves
  // along.
  const go = (next: Date) => {
    const { activeElement } = document;
    const text = dayValue(next);
    if (min && text < min) day = parseISO(min);
    else if (max && text > max) day = parseISO(max);
    else day = next;
    draw();
    if (activeElement?.matches('[data-day]')) element.querySelector<HTMLElement>('[data-day][tabindex="0"]')?.focus();
  };
  // Without a chosen day the time is just kept, and goes out with the next day that is chosen. An
  // emptied time is ignored.
  const setTime = ({ currentTarget }: Event) => {
    const { value } = currentTarget as HTMLInputElement;
    if (!value) return;
    time = value;
    if (chosen) write(`${chosen}T${time}`);
  };
  const close = () => closePopovers(element.parentElement ?? undefined);
  const draw = () =>
    render(
      html`${monthCalendar({ day, chosen, min, max, go, choose })}
        <div class="qz-line">
          <button class="qz-btn is-plain" @click=${() => choose('')}>Clear</button><span class="qz-grow"></span>
          ${withTime ? html`<label class="qz-field"><input type="time" lang=${userLocale()} aria-label="Time" value=${time} @change=${setTime} /></label>` : nothing}
          ${withClose ? html`<button class="qz-btn is-plain qz-calendar-close" @click=${close}>Close</button>` : nothing}
        </div>`,
      element,
    );
  draw();
  if (openPopover(anchor, element)) element.querySelector<HTMLElement>('[data-day][tabindex="0"]')?.focus();
}
