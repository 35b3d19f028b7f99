/*
 * Edits the events of a timeline and asks for their dialog by posting a message. The dialog sends
 * its saves back to updateEvent, which may come several times for one new event, so the id made by
 * the first save is remembered until another add dialog opens or an existing event is saved.
 * Stepping from event to event follows the order of dates, not that of storage.
 */
import { adjacent, neighbours } from '../../../../contract/powerups/planning.ts';
import type { EventFields, TimelineEvent } from '../../../../contract/powerups/timeline.ts';
import { sortByDate } from '../../../internal/common/powerups/event-dates.ts';
import { guidGenerator } from '../../../internal/common/utils/ids.ts';
import { dayText } from '../../../internal/common/widgets/fields/calendar.ts';
import { takeOut } from '../../powerup/list-changes.ts';
import type { TimelineBoard } from './TimelineBoard.ts';

/** What is done with the events of a timeline. */
export class TimelineEvents {
  /** The event that the first save of the open dialog for a new one has made; its later saves go there. */
  private pendingNewEventId: string | null = null;

  constructor(private readonly board: TimelineBoard) {}

  openAddModal(): void {
    if (this.board.readonly) return;
    // Forgets the previous new event, or the first save of this dialog would overwrite it.
    this.pendingNewEventId = null;
    const event = { id: null, title: '', date: dayText(new Date()), description: '', coverType: null, coverFileID: null };
    this.board.post('openeventmodal', { eventId: null, isNew: true, readonly: false, event });
  }

  openViewModal(eventId: string): void {
    this.open(eventId, { readonly: this.board.readonly, viewMode: true });
  }

  openEditModal(eventId: string): void {
    this.open(eventId, { readonly: false });
  }

  openAdjacentEvent(eventId: string, dir: number): void {
    const next = adjacent(this.order, eventId, dir);
    if (next) this.openViewModal(next);
  }

  /** No event is ever stored without a title. */
  updateEvent(eventId: string | null, isNew: boolean, fields: EventFields | undefined): void {
    // For a new event the first save finds nothing and makes an id; the second finds the event
    // under that id and updates it, so two saves give one event.
    const stored = this.find(isNew ? this.pendingNewEventId : eventId);
    // An empty title is refused, while fields without a title pass if the stored event has one.
    if (!fields || !(fields.title ?? stored?.title)) return;
    const id = stored?.id ?? guidGenerator();
    this.pendingNewEventId = isNew ? id : null;
    this.board.change(({ events }) => {
      // The id is written last, so that fields cannot replace it. A save for an existing event
      // that has since been deleted adds nothing.
      if (stored) Object.assign(stored, fields, { id });
      else if (isNew) events.push(Object.assign({ id }, fields, { id }));
    });
  }

  /**
   * Missing fields become null, so an empty object takes the cover away.
   */
  setCover(eventId: string, { coverType = null, coverFileID = null }: EventFields): void {
    const event = this.find(eventId);
    if (event) this.board.change(() => Object.assign(event, { coverType, coverFileID }));
  }

  deleteEvent(eventId: string): void {
    this.board.change(({ events }) => takeOut(events, eventId));
  }

  private get order(): string[] {
    return sortByDate(this.board.document.events).map(({ id }) => id);
  }

  private find(eventId: string | null): TimelineEvent | undefined {
    return this.board.document.events.find(({ id }) => id === eventId);
  }

  private open(eventId: string, mode: { readonly: boolean; viewMode?: true }): void {
    const { order } = this;
    const event = this.find(eventId);
    // The neighbours come from the date order, so that stepping in the dialog matches the cards as
    // drawn. An unknown id opens nothing.
    if (event) this.board.post('openeventmodal', { eventId, isNew: false, ...mode, ...neighbours(order, order.indexOf(eventId)), event });
  }
}
