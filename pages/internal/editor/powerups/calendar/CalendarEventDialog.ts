/*
 * Shows one calendar event in a dialog, either as a view of what is stored or as a form over a
 * draft. The draft decides which: while it is set, the form's input gathers in its `changes` and
 * `span`, and the getters `event` and `span` read from it before the stored event. `store` sends
 * only what was changed and merges texts with what co-editors have stored meanwhile. Saving,
 * cancelling and leaving differ in when the draft is cleared, since `show` keeps whatever draft is
 * left once the dialog has closed.
 */
import { inNextFrame } from '#common/utils/next-frame.ts';
import './event-dialog.css';
import { html, nothing, render } from 'lit';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { type IconName, icon } from '#common/icons.ts';
import { joinUnfinished } from '#common/unfinished.ts';
import { keyName } from '#common/utils/key-name.ts';
import { mergePlainWords } from '#common/utils/merge-words.ts';
import { closePopovers, openPopover, popoverElement } from '#common/widgets/popover.ts';
import { confirm } from '#common/widgets/questions.ts';
import { type CalendarEvent, untitledEvent } from '#contract/powerups/calendar.ts';
import type { ProjectMember } from '#contract/powerups/planning.ts';
import { hasMembers, projectMembers } from '../base/project.ts';
import { parseMarkdown } from '../markdown.ts';
import { formatTimeAgo } from '../planning/days.ts';
import { assigneeAvatar, keyOf } from '../planning/item-parts.ts';
import { LiveDialog } from '../planning/LiveDialog.ts';
import { colorChoices, eventColor, mendedSpan, spanFields, spanProblem } from './event-fields.ts';
import { formatDateDisplay, formatDateTimeDisplay, type Span, spanOf, storedSpan } from './events.ts';
import type { QZ_Calendar_ID } from './QZ_Calendar_ID.ts';

/** An event while it is edited. Only what the user changes is saved, so a co-editor's change of another field stays. */
interface Draft {
  /** What the form began with. */
  readonly shown: CalendarEvent;
  /** What of it was last stored. */
  first: CalendarEvent;
  /**
   * Stays true after the event has been stored for the first time. Whether to add or to update is
   * decided in `store` by looking the event up.
   */
  readonly isNew: boolean;
  /**
   * Empty after each store, so it holds just what has not been sent yet.
   */
  changes: Partial<CalendarEvent>;
  /**
   * Kept apart from `changes` because it may be invalid while the user is still choosing. It
   * becomes event fields through `storedSpan` when it is stored.
   */
  span?: Span;
}

/** Shows one event of a calendar as it is stored, and after "Edit" a form for it. */
export class CalendarEventDialog extends LiveDialog {
  private eventId = '';
  private draft: Draft | undefined;

  constructor(private readonly calendar: QZ_Calendar_ID) {
    super(calendar, 'event');
  }

  /** Opens, or goes on to this event. What was written is lost by "Cancel" alone: whoever leaves in another way keeps it. */
  async show(event: CalendarEvent, isNew: boolean): Promise<void> {
    this.eventId = event.id;
    // A new event opens as a form and is not in the calendar yet, so the draft carries it whole.
    // An existing one opens as a view.
    this.draft = isNew ? { shown: event, first: event, isNew, changes: {} } : undefined;
    const end = new AbortController();
    // While the dialog is open, unfinished work can be stored from outside without ending the
    // form. The signal takes this registration back after closing.
    joinUnfinished({ store: () => this.keep(true) }, end.signal);
    await this.open({ width: 480, closesOutside: false, footer: () => this.footer() });
    end.abort();
    // After "Save" or "Cancel" the draft is gone and this does nothing. A dialog that is still
    // there, for instance because it went on to another event, keeps its draft.
    if (!this.dialog) this.keep();
  }

  /** An end that lies before the start costs nothing else that was written. With `goesOn` the user is still writing. */
  private keep(goesOn = false): void {
    const { draft } = this;
    if (!draft) return;
    // A new event that already came with a title is worth storing even if nothing was changed. An
    // untitled one that nobody has touched is dropped.
    const isNamed = draft.isNew && draft.first.title !== untitledEvent;
    if (!isNamed && !draft.span && Object.keys(draft.changes).length === 0) return;
    // Has to come before `save`, which refuses a span with a problem.
    if (draft.span && spanProblem(draft.span)) draft.span = mendedSpan(draft.span);
    if (!goesOn) {
      this.save(draft);
      return;
    }
    this.store(draft);
    const { first, changes, span } = draft;
    const title = changes.title?.trim() ?? first.title;
    // What was just stored becomes the base of the next merge. If "Plan" was changed to "Plan B",
    // `first` now says "Plan B" and `changes` is empty, so typing on to "Plan BC" counts as that
    // one addition.
    Object.assign(draft, { first: { ...first, ...changes, title, ...(span && storedSpan(span)) }, changes: {}, span: undefined });
  }

  override renderNow(): void {
    // Losing the right to write drops the draft before drawing, so the form gives way to the view.
    if (this.calendar.isReadonly) this.draft = undefined;
    super.renderNow();
  }

  protected get isGone(): boolean {
    // A draft still yields an event, so a deletion by a co-editor does not count as gone while the
    // form is open.
    return !this.calendar.isOnCanvas || !this.event;
  }

  private get stored(): CalendarEvent | undefined {
    return this.calendar.findItem(this.eventId)?.item;
  }

  private get event(): CalendarEvent | undefined {
    // Covers what is in `changes`, but not a newly chosen span, which has to be read through the
    // getter below.
    return this.draft ? { ...this.draft.first, ...this.draft.changes } : this.stored;
  }

  private get span(): Span {
    return this.draft?.span ?? spanOf(this.event ?? {});
  }

  protected body(): unknown {
    const { event, draft } = this;
    if (!event) return nothing;
    const shown = this.calendar.findItem(this.eventId);
    // In the form only Ctrl+Enter is handled here. The view passes its keys to `press` instead.
    const saveByKey = (key: KeyboardEvent) => draft && keyName(key) === 'Ctrl+Enter' && this.save(draft);
    return html`<div class="item-dialog event-dialog" data-about=${this.eventId} tabindex="-1" ?autofocus=${!draft} @keydown=${draft ? saveByKey : this.press}>
      <div class="item-main">${draft ? this.form(draft, event) : this.view(event)}</div>
      ${shown && !draft ? this.steps(shown) : nothing}
    </div>`;
  }

  private view(event: CalendarEvent): unknown {
    const { title, location, description, createdAt } = event;
    const { start, end, allDay } = this.span;
    // Without a time of day, start and end of a one-day event read the same. The set below then
    // leaves one date instead of a range.
    const moments = [start, end].map((date) => (allDay ? formatDateDisplay(date) : formatDateTimeDisplay(date)));
    const created = formatTimeAgo(createdAt, 'MMM d');
    return html`<header class="event-row">
        <i class="event-swatch" style="--color: ${eventColor(event)}"></i><h3 class="item-title">${title || untitledEvent}</h3>
      </header>
      ${row('clock', html`<p>${[...new Set(moments)].join(' – ')}${allDay ? html` <span class="qz-tag">All day</span>` : nothing}</p>`)}
      ${row('map-pin', location ? html`<p>${location}</p>` : empty('No location'))}
      ${row('align-left', description ? html`<div class="item-description">${unsafeHTML(parseMarkdown(description))}</div>` : empty('No description'))}
      ${this.attendees(event)}${created ? row('history', empty(`Created: ${created}`)) : nothing}`;
  }

  private form(draft: Draft, event: CalendarEvent): unknown {
    // The inputs are bound to `shown`, which stays the same for the whole draft. Lit sets a
    // property again only when the bound value changes, so a redraw leaves alone what is being
    // typed.
    const { shown } = draft;
    const write = (name: 'title' | 'location' | 'description') => (input: Event) =>
      this.change({ [name]: (input.currentTarget as HTMLInputElement).value });
    const writeSpan = (span: Span) => {
      draft.span = span;
      this.dialog?.redraw();
    };
    return html`<span class="qz-field is-large"><input aria-label="Title" placeholder="Add title" autofocus .value=${shown.title ?? ''} @input=${write('title')} /></span>
      ${row(
        'clock',
        spanFields(() => this.span, writeSpan),
      )}
      ${row('map-pin', html`<span class="qz-field"><input aria-label="Location" placeholder="Add location" .value=${shown.location ?? ''} @input=${write('location')} /></span>`)}
      ${row('align-left', html`<textarea class="qz-field qz-scroll" aria-label="Description" placeholder="Add description" .value=${shown.description ?? ''} @input=${write('description')}></textarea>`)}
      ${row(
        'palette',
        colorChoices(eventColor(event), (color) => this.change({ color })),
      )}
      ${this.attendees(event)}`;
  }

  private attendees({ attendees = [] }: CalendarEvent): unknown {
    if (!hasMembers()) return nothing;
    if (!this.draft && attendees.length === 0) return row('users', empty('No attendees'));
    const members = projectMembers();
    const chip = (attendee: Partial<ProjectMember>) => {
      const name = attendee.name || attendee.email;
      // Compares the objects themselves, so of two equal entries just the one clicked goes. The
      // list is stored as a whole, unlike the texts, which are merged.
      const remove = () => this.change({ attendees: attendees.filter((other) => other !== attendee) });
      const removal = html`<button class="qz-tool is-small" aria-label="Remove ${name}" @click=${remove}>${icon('x')}</button>`;
      return html`<li>${assigneeAvatar(attendee, members)}<span class="qz-clip">${name}</span>${this.draft ? removal : nothing}</li>`;
    };
    const add = html`<li><button class="qz-btn" aria-haspopup="dialog" @click=${this.renderMemberDropdown}>${icon('plus')}Add member</button></li>`;
    return row('users', html`<ul class="event-attendees" aria-label="Attendees">${attendees.map(chip)}${this.draft ? add : nothing}</ul>`);
  }

  /**
   * An arrow function, so that `this` is still the dialog when the button calls it.
   */
  private readonly renderMemberDropdown = ({ currentTarget }: Event): void => {
    const attendees = this.event?.attendees ?? [];
    // People who attend already are left out, matched by `keyOf` because an attendee is a copy and
    // not the member object.
    const members = projectMembers().filter((member) => !attendees.some((each) => keyOf(each) === keyOf(member)));
    const entry = (member: ProjectMember) => {
      const { name, email, profileImage } = member;
      const add = () => {
        // The entries hold the attendees from when the list was opened. Closing it makes the next
        // choice start from the updated ones.
        closePopovers();
        this.change({ attendees: [...attendees, { name, email, profileImage: profileImage || '' }] });
      };
      return html`<button class="qz-row" aria-label=${name || email} @click=${add}>${assigneeAvatar(member, members)}<span class="qz-clip">${name || email}</span></button>`;
    };
    const element = popoverElement('Members', 'item-members');
    render(
      members.length > 0 ? html`<div class="qz-scroll">${members.map(entry)}</div>` : html`<p class="qz-quiet">No more members to add</p>`,
      element,
    );
    openPopover(currentTarget as HTMLElement, element);
  };

  private footer(): unknown {
    const { draft } = this;
    if (this.calendar.isReadonly) return html`<button class="qz-btn is-large" @click=${() => this.close()}>Close</button>`;
    if (!draft) {
      return html`<button class="qz-tool event-delete" aria-label="Delete" @click=${() => this.remove()}>${icon('trash')}</button>
        <button class="qz-btn is-main is-large" @click=${() => this.edit(this.stored)}>Edit</button>`;
    }
    // A span with a problem blocks saving here, while leaving the dialog has `keep` mend it.
    return html`<button class="qz-btn is-large" @click=${() => this.cancel(draft)}>Cancel</button>
      <button class="qz-btn is-main is-large" ?disabled=${spanProblem(this.span) !== ''} @click=${() => this.save(draft)}>Save</button>`;
  }

  /** Goes to the form of this event, or back to the view. */
  private edit(first: CalendarEvent | undefined): void {
    // `shown` and `first` begin as the same event and part once something has been stored in
    // between. Without an event the draft becomes undefined, which leads back to the view.
    this.draft = first && { shown: first, first, isNew: false, changes: {} };
    this.renderNow();
    // Waits a frame so that the newly drawn content is there to take the focus.
    inNextFrame(() => document.querySelector<HTMLElement>(first ? '.event-dialog input' : '.event-dialog')?.focus());
  }

  private cancel({ isNew }: Draft): void {
    // Clears the draft before closing, otherwise `show` would keep what was just cancelled. An
    // existing event stays open as a view.
    this.edit(undefined);
    if (isNew) this.close();
  }

  private change(fields: Partial<CalendarEvent>): void {
    // Later input for a field replaces the earlier one. Without a draft nothing is recorded.
    if (this.draft) Object.assign(this.draft.changes, fields);
    this.dialog?.redraw();
  }

  private save(draft: Draft): void {
    if (spanProblem(this.span) || !this.calendar.isOnCanvas) return;
    this.store(draft);
    // Cleared after storing and before closing, so that `show` does not store the same draft
    // again.
    this.draft = undefined;
    this.close();
  }

  /** An event that a co-editor has deleted meanwhile comes back whole. */
  private store({ first, changes, span }: Draft): void {
    if (!this.calendar.isOnCanvas) return;
    const { stored } = this;
    // If the event is in the calendar, just the changed fields are sent. If it is not, being new
    // or deleted meanwhile, `first` supplies all the others.
    const event = { ...(!stored && first), ...changes, ...(span && storedSpan(span)) };
    for (const name of ['title', 'description', 'location'] as const) {
      const written = changes[name];
      // Merges three versions: the text the user started from, what the user wrote, and what is
      // stored now. A text the user did not touch is not sent.
      if (stored && written !== undefined) event[name] = mergePlainWords(first[name] ?? '', written, stored[name] ?? '');
    }
    // A title of nothing but spaces falls back to the untitled name.
    if (event.title !== undefined) event.title = event.title.trim() || untitledEvent;
    if (stored) this.calendar.change('updateevent', { eventId: this.eventId, event });
    else this.calendar.change('addevent', { event });
  }

  private async remove(): Promise<void> {
    // Taken before the question, so the answer applies to the event asked about even if the dialog
    // has moved on.
    const { eventId } = this;
    const isMeant = await confirm('Are you sure you want to delete this event?', { action: 'Delete', danger: true });
    if (isMeant) this.calendar.change('deleteevent', { eventId });
  }

  protected step(dir: number): void {
    this.calendar.openAdjacentEvent(this.eventId, dir);
  }
}

const row = (name: IconName, content: unknown) => html`<div class="event-row">${icon(name)}${content}</div>`;
const empty = (text: string) => html`<p class="is-empty">${text}</p>`;
