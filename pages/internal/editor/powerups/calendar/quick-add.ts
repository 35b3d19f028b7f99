/*
 * Opens a small popover that drafts a calendar event and hands it to the calendar as an `addevent`
 * change or to the edit dialog. The draft holds the span and the colour, while the title stays in
 * the input until it is read. Save, Enter, More options and a plain close can each end in
 * `finish`, whose flag keeps one event from being added twice.
 */
import { addHours, isValid } from 'date-fns';
import { html, render } from 'lit';
import { joinUnfinished } from '#common/unfinished.ts';
import { closePopover, closePopovers, openPopover, popoverElement } from '#common/widgets/popover.ts';
import { defaultEventColor, newEvent } from '#contract/powerups/calendar.ts';
import { colorChoices, mendedSpan, spanFields, spanProblem } from './event-fields.ts';
import { type Span, storedSpan } from './events.ts';
import type { QZ_Calendar_ID } from './QZ_Calendar_ID.ts';

/** The popup that adds an event, beside the day or hour that was clicked. Once it has a title, it is added however the user leaves. */
export function showEventPopup(calendar: QZ_Calendar_ID, anchor: HTMLElement, start: Date, allDay = false): void {
  if (calendar.isReadonly) return;
  const element = popoverElement('New event', 'calendar-popover');
  // A click at 14:00 proposes 14:00 to 15:00.
  const draft = { span: { start, end: addHours(start, 1), allDay } as Span, color: defaultEventColor };
  const change = (fields: Partial<typeof draft>) => {
    // The title has no binding in the template, so drawing again leaves what has been typed.
    Object.assign(draft, fields);
    draw();
  };
  const titleNow = () => element.querySelector('input')?.value.trim();
  let isFinished = false;
  const finish = (span: Span) => {
    // Has to be set before the popover closes, because closing sets off `keep`, which would
    // otherwise add the same event a second time.
    isFinished = true;
    closePopovers();
    return newEvent({ title: titleNow(), color: draft.color, ...storedSpan(span) });
  };
  const keep = () => {
    // Once the popover is gone nobody can correct the fields, so a faulty span is mended. If that
    // yields no span, or the title is blank, nothing is added.
    const span = spanProblem(draft.span) ? mendedSpan(draft.span) : draft.span;
    if (!isFinished && titleNow() && span && calendar.isOnCanvas) calendar.change('addevent', { event: finish(span) });
  };
  // A span with a problem adds nothing and leaves the popup open for correction. A blank title
  // does not stop an explicit save, though it does stop `keep`.
  const saveEventFromPopup = () => spanProblem(draft.span) || calendar.change('addevent', { event: finish(draft.span) });
  const openMoreOptions = () => {
    const start = isValid(draft.span.start) ? draft.span.start : new Date();
    // If the span has a problem, a valid start of 10:00 is kept and the end becomes 11:00; an
    // invalid start is replaced by the present moment. The other fields of the span stay as
    // drafted.
    const span = spanProblem(draft.span) ? { ...draft.span, start, end: addHours(start, 1) } : draft.span;
    void calendar.openEventEditDialog(finish(span), true);
  };
  const press = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    saveEventFromPopup();
  };
  const draw = () =>
    render(
      html`<span class="qz-field is-large"><input aria-label="Title" placeholder="Add title" autofocus @keydown=${press} /></span>
        ${spanFields(
          () => draft.span,
          (span) => change({ span }),
        )}
        ${colorChoices(draft.color, (color) => change({ color }))}
        <footer class="qz-line">
          <button class="qz-btn is-plain" @click=${openMoreOptions}>More options</button>
          <button class="qz-btn is-main" @click=${saveEventFromPopup}>Save</button>
        </footer>`,
      element,
    );
  draw();
  const end = openPopover(anchor, element);
  calendar.period.hold(end);
  if (!end) return;
  // Storing unfinished work closes the popover, and the abort that follows runs `keep`.
  joinUnfinished({ store: () => closePopover(anchor) }, end);
  end.addEventListener('abort', keep);
}
