/*
 * Tries the calendar and the typed date field by keyboard in a browser. The first test opens the
 * picker beside a button and the second draws the whole field; both collect what is written in a
 * list, then look at what is open or shown and where the focus ends.
 */
import { render } from 'lit';
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { type DateOptions, dateField, openDatePicker } from './date-picker.ts';

const anchor = () => document.querySelector('button') as HTMLElement;
const isOpen = () => document.querySelector('.qz-calendar') !== null;

beforeEach(() => {
  document.body.innerHTML = '<button>Due</button>';
  anchor().focus();
});

// Right and down add 1 and 7 days, from 14 to 22. A month on from 31 January ends at 28 February,
// and steps before `min` come back to it. With a time the picker stays open.
test.each<{ value: string; options?: DateOptions; keys: string; written: string[]; stays?: boolean }>([
  { value: '2027-03-14', keys: '{ArrowRight}{ArrowDown}{Enter}', written: ['2027-03-22'] },
  { value: '2027-01-31', keys: '{PageDown}{Enter}', written: ['2027-02-28'] },
  { value: '2027-03-14', options: { min: '2027-03-14' }, keys: '{ArrowLeft}{PageUp}{Enter}', written: ['2027-03-14'] },
  { value: '2027-03-14T17:45', options: { withTime: true }, keys: '{ArrowUp}{Enter}', written: ['2027-03-07T17:45'], stays: true },
])('$value, $keys writes $written', async ({ value, options, keys, written, stays = false }) => {
  const values: string[] = [];
  openDatePicker(anchor(), { value, write: (next) => values.push(next) }, options);
  await userEvent.keyboard(keys);
  expect({ values, isOpen: isOpen() }).toEqual({ values: written, isOpen: stays });
  await userEvent.keyboard('{Escape}');
  expect(document.activeElement).toBe(anchor());
});

// Month, day and year are typed in turn. 2035 lies beyond `max` and Backspace leaves half a date,
// so neither is written and the old date comes back.
test.each([
  { keys: '04152028{Enter}', written: ['2028-04-15'], shown: '2028-04-15' },
  { keys: '04152035{Enter}', written: [], shown: '2027-03-14' },
  { keys: '{Backspace}{Enter}', written: [], shown: '2027-03-14' },
])('$keys typed in a field writes $written once', async ({ keys, written, shown }) => {
  const values: string[] = [];
  document.body.innerHTML = '<div></div><textarea id="qzclipboard"></textarea>';
  render(
    dateField('Due', { value: '2027-03-14', write: (next) => values.push(next) }, { max: '2030-12-31' }),
    document.querySelector('div') as HTMLElement,
  );
  const field = document.querySelector('input') as HTMLInputElement;
  field.focus();
  await userEvent.keyboard(keys);
  expect({ values, shown: field.value, focus: document.activeElement?.id }).toEqual({ values: written, shown, focus: 'qzclipboard' });
});
