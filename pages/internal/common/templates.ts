import type { TemplateResult } from 'lit';
import { guard } from 'lit/directives/guard.js';
import { repeat } from 'lit/directives/repeat.js';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { sanitiseShown } from './utils/sanitise.ts';

/** Markup from outside within a template, made harmless. All else that a template shows is text: `${record.title}`. */
export const markup = (text: string): unknown => guard([text], () => (/[<&]/.test(text) ? unsafeHTML(sanitiseShown(text)) : text));

/** One row for each record. A row keeps its element, with focus and scrolling, wherever its record moves in the list. */
export const rows = <Item extends { readonly id: string | null }>(
  records: Iterable<Item>,
  row: (record: Item) => TemplateResult,
): unknown => repeat(records, ({ id }) => id, row);

/** Focuses a field and selects its text, as a callback of `ref`: the field is in the page only when the template is done. */
export function startTyping(field?: Element): void {
  if (!(field instanceof HTMLInputElement)) return;
  queueMicrotask(() => {
    field.focus();
    field.select();
  });
}
