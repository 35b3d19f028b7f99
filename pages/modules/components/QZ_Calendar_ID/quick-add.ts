/*
 * Shows a small form for a new event and hands the result to the EventStore, either to add it or
 * to open it in the full dialog. Times and colour live in a draft that is drawn again at each
 * change, while the title stays in its input until the form is finished.
 */
import { addHours, isValid } from 'date-fns';
import { html, render } from 'lit';
import { defaultEventColor } from '../../../../contract/powerups/calendar.ts';
import { colorChoices, spanFields, spanProblem } from '../../../internal/common/powerups/calendar/event-fields.ts';
import { newEvent, type Span, storedSpan } from '../../../internal/common/powerups/calendar/events.ts';
import { guidGenerator } from '../../../internal/common/utils/ids.ts';
import { closePopovers, openPopover, popoverElement } from '../../../internal/common/widgets/popover.ts';
import type { CalendarBoard } from './CalendarBoard.ts';

/** The popup that adds an event, beside the day or hour that was clicked. */
export function showEventPopup(board: CalendarBoard, anchor: HTMLElement, start: Date, allDay = false): void {
  // Days keep their click handler for readers too, so the right to edit is checked here.
  if (board.readonly) return;
  const element = popoverElement('New event', 'quick-add');
  // One hour long to begin with: a start at 9:00 ends at 10:00.
  const draft = { span: { start, end: addHours(start, 1), allDay } as Span, color: defaultEventColor };
  const change = (fields: Partial<typeof draft>) => {
    Object.assign(draft, fields);
    draw();
  };
  const finish = (span: Span) => {
    const title = element.querySelector('input')?.value.trim();
    closePopovers();
    return newEvent({ id: guidGenerator(), title, color: draft.color, ...storedSpan(span) });
  };
  // With a problem in the times nothing is saved and the popup stays open.
  const saveEventFromPopup = () => spanProblem(draft.span) || board.eventManager.addEvent(finish(draft.span));
  const openMoreOptions = () => {
    const start = isValid(draft.span.start) ? draft.span.start : new Date();
    // The dialog needs usable times: 14:00 to 13:00 becomes 14:00 to 15:00, and a start that can't
    // be read becomes now.
    const span = spanProblem(draft.span) ? { ...draft.span, start, end: addHours(start, 1) } : draft.span;
    // The event isn't in the document yet; it is added only when an update for its id arrives.
    board.eventManager.openEventDialog(finish(span), true);
  };
  const press = (event: KeyboardEvent) => {
    // An Enter that confirms text in an input method must not save the event.
    if (event.key !== 'Enter' || event.isComposing) return;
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
  // Filled before it opens, so that the title field is already there.
  draw();
  openPopover(anchor, element);
}
