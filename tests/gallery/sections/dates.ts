/*
 * Shows date fields with a date, without one and with a time, then opens the picker by itself with
 * a lower limit on the date.
 */
import { html, type TemplateResult } from 'lit';
import { dateField, openDatePicker } from '#common/widgets/fields/date-picker.ts';

export const title = 'Dates';

/**
 * Writes are dropped, so a picked date is not kept here.
 */
const store = (value: string) => ({ value, write: () => {} });

export const template = (): TemplateResult => {
  // The timer lets the caller put the returned template into the page before the fields are looked
  // up. With fewer than two matches no picker opens.
  setTimeout(() => {
    const [first, second] = document.querySelectorAll<HTMLElement>('.qz-date');
    if (first && second) openDatePicker(second, store('2027-03-14T09:30'), { withTime: true, min: '2027-03-03' });
  });
  return html`<section>
      <h2 class="qz-heading">Date</h2>
      <div class="qz-section-body" style="padding: 0">${dateField('Due date', store('2027-03-14'))}${dateField('No date', store(''))}</div>
    </section>
    <section style="height: 400px">
      <h2 class="qz-heading">Date and time</h2>
      ${dateField('Starts', store('2027-03-14T09:30'), { withTime: true })}
    </section>`;
};
