/*
 * Shows, edits or adds one event at a time, in a dialog that belongs to one timeline. `add`,
 * `view` and `edit` all pass through `show`, which resets the state and opens the dialog; body and
 * footer are then rendered from that state and from the event as the timeline holds it now. The
 * state has two forms: an event id for a stored event, or an empty id with a draft for a new one.
 * Typed text and dates go through `update`, which sends them to the timeline or keeps them in the
 * draft.
 */
import { inNextFrame } from '#common/utils/next-frame.ts';
import './event-dialog.css';
import { html, nothing, type TemplateResult } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { icon } from '#common/icons.ts';
import { takeList } from '#common/utils/pasted-items.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { dayValue } from '#common/widgets/fields/calendar.ts';
import { dropDown } from '#common/widgets/fields/choices.ts';
import { edits, settled } from '#common/widgets/fields/edit.ts';
import type { CoverType } from '#contract/powerups/planning.ts';
import type { EventFields } from '#contract/powerups/timeline.ts';
import { projectFolders } from '../base/project.ts';
import { parseMarkdown } from '../markdown.ts';
import { getCoverMediaUrl, hasCover } from '../planning/covers.ts';
import { LiveDialog } from '../planning/LiveDialog.ts';
import { daysIn, type EventDate, formatLabel, monthNames, readEventDate, writeEventDate } from './event-dates.ts';
import type { QZ_Timeline_ID } from './QZ_Timeline_ID.ts';
import { wholeCover } from './whole-cover.ts';

/**
 * Spaces around a text are dropped, so a title of blanks alone counts as an empty one.
 */
const trimmed = { toText: String, toValue: (text: string) => text.trim(), isWords: true };

/** The first of them stands for none. */
const numbered = (names: readonly string[]) => Object.fromEntries(['—', ...names].entries());
/**
 * The keys are the month numbers of an EventDate: 0 gives the dash, 1 January and 12 December.
 */
const months = numbered(monthNames);
/**
 * The index is the number of days, as daysIn returns it: entry 29 offers the dash and 1 to 29, and
 * entry 0, for a date without a month, the dash alone.
 */
const dayLists = Array.from({ length: 32 }, (_, length) => numbered(Array.from({ length }, (_, index) => String(index + 1))));

/** Shows an event of a timeline, or edits it. Each change of a field is stored at once. */
export class TimelineEventDialog extends LiveDialog {
  /** Empty for a new event. */
  private eventId = '';
  /** A new event, which the timeline holds only from the moment that it has a title. */
  private draft: EventFields | undefined;
  /** The id that it then has there. */
  private addedId = '';
  /**
   * What was asked for. Whether the form appears is up to showsForm, since the timeline may be
   * read-only.
   */
  private isEditing = false;
  /** The address of the video that plays. */
  private playing = '';

  constructor(private readonly timeline: QZ_Timeline_ID) {
    super(timeline, 'event');
  }

  add(): void {
    this.show('', true, { title: '', date: dayValue(new Date()), description: '', coverType: null, coverFileID: null });
  }

  view(eventId: string): void {
    this.show(eventId, false);
  }

  edit(eventId: string): void {
    this.show(eventId, true);
  }

  protected get isGone(): boolean {
    // A stored event is gone when the timeline no longer finds it. A draft cannot be looked up
    // that way, so it lasts while its timeline is on the canvas and can be edited.
    return this.draft ? !this.timeline.isOnCanvas || this.timeline.isReadonly : !this.event;
  }

  protected step(dir: -1 | 1): void {
    // A draft goes by the empty id, which has no place among the dates to step from.
    if (!this.draft) this.timeline.viewAdjacent(this.eventId, dir);
  }

  protected body(): unknown {
    const { event } = this;
    // Looked up apart from `event`, which may be a draft: the steps to other events need a stored
    // one.
    const stored = this.timeline.findItem(this.eventId);
    if (!event) return nothing;
    // `keyed` builds the content anew when the id changes, so no field of one event is reused for
    // the next. The wrapper takes the focus only when there is no form, whose title takes it
    // otherwise.
    return html`<div class="timeline-dialog" data-about=${this.eventId} tabindex="-1" ?autofocus=${!this.showsForm} @keydown=${this.press}>
      ${keyed(this.eventId, this.showsForm ? this.renderEditMode(event) : this.renderViewMode(event))}${stored ? this.steps(stored) : nothing}
    </div>`;
  }

  private get event(): EventFields | undefined {
    // The draft comes first even when the timeline already holds it under addedId, so the form
    // keeps what its writer has entered.
    return this.draft ?? this.timeline.findItem(this.eventId)?.item;
  }

  private get showsForm(): boolean {
    return this.isEditing && !this.timeline.isReadonly;
  }

  private get hasLabels(): boolean {
    return this.timeline.settings.labelType === 'label';
  }

  private get titleField(): HTMLElement | null {
    return document.querySelector('.timeline-dialog input');
  }

  /**
   * Sets every part of the state, because a draft or an addedId left from the last event would
   * send the next edits to the wrong one.
   */
  private show(eventId: string, isEditing: boolean, draft?: EventFields): void {
    this.eventId = eventId;
    this.isEditing = isEditing;
    this.draft = draft;
    this.addedId = '';
    this.playing = '';
    void this.reopen();
  }

  private reopen(): Promise<void> {
    // Footer and loss are handed over as functions, as both depend on what is entered after the
    // opening.
    return this.open({ width: 520, footer: () => this.footer(), loss: () => this.loss });
  }

  private get loss(): string {
    const { title = '', description, labelValue } = this.draft ?? {};
    // Without a draft there is no title, description or label here, and so no warning. In a draft,
    // a date or a cover alone does not bring one either.
    return !title && (description || labelValue) ? 'Your event has no title yet, so it is not kept.' : '';
  }

  private footer(): TemplateResult {
    const { timeline, eventId } = this;
    const button = (label: string, look: string, press: () => void) =>
      html`<button class="qz-btn ${look}" @click=${press}>${label}</button>`;
    // The title field comes into being with renderNow, so the focus has to wait until after it.
    const edit = () => {
      this.isEditing = true;
      this.renderNow();
      inNextFrame(() => this.titleField?.focus());
    };
    // A stored event can be closed without a title. A draft cannot: the dialog stays open and the
    // focus goes to the title.
    const finish = () => (this.event?.title || !this.draft ? this.close() : this.titleField?.focus());
    if (!this.showsForm) return timeline.isReadonly ? button('Done', 'is-main', finish) : button('Edit', 'is-main', edit);
    const removal = this.draft
      ? nothing
      : button('Delete event', 'is-plain timeline-delete', () => timeline.change('deleteevent', { eventId }));
    return html`${removal}${button('Done', 'is-main', finish)}`;
  }

  private renderViewMode(event: EventFields): TemplateResult {
    const label = formatLabel(event, this.timeline.settings);
    return html`${this.renderCover(event)}
      <header><h3 class="qz-title">${event.title || 'Untitled'}</h3>${label ? html`<p class="qz-quiet">${label}</p>` : nothing}</header>
      ${event.description ? html`<div class="item-description">${unsafeHTML(parseMarkdown(event.description))}</div>` : nothing}`;
  }

  private renderEditMode(event: EventFields): TemplateResult {
    // `value` belongs to this rendering, while `stored` reads the event again at each call, since
    // it may change while somebody is in the field. A missing text counts as an empty one.
    const text = (name: 'title' | 'labelValue' | 'description') => ({
      value: event[name] ?? '',
      write: (text: string) => this.update({ [name]: text }),
      stored: () => this.event?.[name] ?? '',
    });
    const line = (label: string, name: 'title' | 'labelValue') =>
      html`<label class="timeline-field"><span>${label}</span><span class="qz-field"
        ><input ?autofocus=${name === 'title'} .value=${settled(text(name), trimmed)} @focus=${edits(text(name), trimmed)}
        @paste=${name === 'title' && this.draft ? this.paste : nothing} /></span></label>`;
    const coverButton = (label: string, name: 'photo' | 'video' | 'photo-off', press: () => void) =>
      html`<button class="qz-btn" @click=${press}>${icon(name)}${label}</button>`;
    // The timeline's label type decides whether a free label or a date is asked for, as it decides
    // which of the two a card shows.
    return html`${line('Title', 'title')}${this.hasLabels ? line('Label', 'labelValue') : this.renderDate(event)}
      <label class="timeline-field"><span>Description</span>
        <textarea class="qz-field qz-scroll" .value=${settled(text('description'), trimmed)} @focus=${edits(text('description'), trimmed)}></textarea>
      </label>
      <div class="timeline-field" role="group" aria-label="Cover"><span>Cover</span>${this.renderCover(event)}
        <div class="qz-line">
          ${coverButton('Image', 'photo', () => this.pickCover('image'))}
          ${coverButton('Video', 'video', () => this.pickCover('video'))}
          ${hasCover(event) ? coverButton('Remove cover', 'photo-off', () => this.removeCover()) : nothing}
        </div>
      </div>`;
  }

  /** A list in place of the title of a new event is as many events. */
  private readonly paste = (event: ClipboardEvent): void =>
    takeList(event, (items) => {
      // The list takes the place of the draft, so the dialog closes before the events are added as
      // from a paste on the timeline itself.
      this.close();
      this.timeline.pasteItems(items);
    });

  private renderDate(event: EventFields): TemplateResult {
    const thisYear = new Date().getFullYear();
    // A missing or unreadable date counts as this year without a month or a day.
    const dateOf = (event?: EventFields) => readEventDate(event?.date) ?? { year: thisYear, month: 0, day: 0 };
    const date = dateOf(event);
    const part = (name: keyof EventDate) => ({
      value: String(date[name]),
      // Starts from the event as it is at the moment of writing, so the other two parts are kept
      // as they are then. With January 31, 2023, choosing February stores 2023-02-28, because
      // writeEventDate limits the day to the month.
      write: (text: string) => this.update({ date: writeEventDate({ ...dateOf(this.event), [name]: Number(text) }) }),
    });
    // "-44" stays and "1998a" becomes 1998. A text without a leading number gives this year, and
    // so does 0, which `||` passes over as well.
    const wholeYear = { isChosenWhole: true, toText: String, toValue: (text: string) => String(Number.parseInt(text, 10) || thisYear) };
    return html`<div class="timeline-field" role="group" aria-label="Date"><span>Date</span>
      <div class="timeline-date">
        ${dropDown('Month', part('month'), months)}${dropDown('Day', part('day'), dayLists[daysIn(date.year, date.month)] ?? {})}
        <span class="qz-field"><input aria-label="Year" inputmode="numeric" maxlength="6" .value=${settled(part('year'), wholeYear)} @focus=${edits(part('year'), wholeYear)} /></span>
      </div>
    </div>`;
  }

  private renderCover(event: EventFields): unknown {
    const folders = projectFolders();
    // The address is compared with the present cover, so the player goes away when the event gets
    // another one.
    if (this.playing && this.playing === getCoverMediaUrl(folders, event.coverFileID ?? '')) return player(this.playing);
    const play = (url: string) => {
      this.playing = url;
      this.renderNow();
    };
    return wholeCover(folders, event, event.coverType === 'video' ? play : (url) => this.timeline.viewCovers(this.eventId, url));
  }

  /** An edit among dates empties the label, and an event without a date takes the year that the form shows. */
  private update(changed: EventFields): void {
    const date = readEventDate(this.event?.date) ? {} : { date: String(new Date().getFullYear()) };
    // The order matters: a date in `changed` replaces the filled-in year, and the empty label
    // comes last. Where labels are shown, the stored date is left alone.
    const fields = this.hasLabels ? changed : { ...date, ...changed, labelValue: '' };
    // Comes before the sending, because 'addevent' below gets the whole draft and must include
    // this edit.
    if (this.draft) this.draft = { ...this.draft, ...fields };
    // A new event that somebody has deleted meanwhile is stored again: its writer is still at it.
    const eventId = this.eventId || this.addedId;
    // A stored event is updated by its own id and a draft that was added before by addedId.
    // Otherwise the draft is offered as a new event; while that gives no id, addedId stays empty
    // and the next edit offers it again.
    if (!this.draft || this.timeline.findItem(eventId)) this.timeline.change('updateevent', { eventId, event: fields });
    else this.addedId = this.timeline.change('addevent', { event: this.draft }) ?? '';
    this.renderNow();
  }

  /** The dialog gives way to the library, and comes back. */
  private async pickCover(coverType: CoverType): Promise<void> {
    this.close();
    const coverFileID = await this.timeline.pickCover(coverType);
    // A draft takes the cover among its fields, as eventId is empty for it; a stored event has a
    // change of its own for covers.
    if (coverFileID && this.draft) this.update({ coverType, coverFileID });
    else if (coverFileID) this.timeline.change('setcoverimage', { eventId: this.eventId, coverType, coverFileID });
    // Does not go through `show`, which would drop the draft. It also comes back when no cover was
    // picked.
    if (!this.isGone) await this.reopen();
  }

  private removeCover(): void {
    if (this.draft) this.update({ coverType: null, coverFileID: null });
    else this.timeline.change('removecoverimage', { eventId: this.eventId });
  }
}

const player = (url: string) => html`<video class="timeline-video" src=${url} controls autoplay></video>`;

export function playVideo(url: string, title: string): void {
  void openDialog({ title: title || 'Video', width: 880, closesOutside: true, body: () => player(url) });
}
