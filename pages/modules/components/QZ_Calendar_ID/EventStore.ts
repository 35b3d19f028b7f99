/*
 * Finds, adds, edits, deletes and imports the events of the board's document, and asks the host to
 * open them. Every edit runs inside board.change, while events are looked up by id afresh for each
 * call. The event dialog is only posted for here; what the host sends back arrives in
 * handleUpdateEvent.
 */
import type { Calendar, CalendarEvent } from '../../../../contract/powerups/calendar.ts';
import { adjacent, neighbours } from '../../../../contract/powerups/planning.ts';
import { datedEvents, newEvent, spanOf } from '../../../internal/common/powerups/calendar/events.ts';
import { guidGenerator } from '../../../internal/common/utils/ids.ts';
import { takeOut } from '../../powerup/list-changes.ts';
import type { CalendarBoard } from './CalendarBoard.ts';

/** What can be done with the events of a calendar; each change is one step. */
export class EventStore {
  /** The address of a feed that was asked for, until the next change takes it into the document. */
  private icalUrl = '';

  constructor(private readonly board: CalendarBoard) {}

  getEventById(eventId: string | undefined): CalendarEvent | undefined {
    return this.board.document.events.find(({ id }) => id === eventId);
  }

  addEvent(given: Partial<CalendarEvent>): void {
    // An id that came along is kept, so an event first opened in the dialog keeps its identity
    // when it is added.
    this.board.change(({ events }) => events.push(newEvent({ ...given, id: given.id || guidGenerator() })));
  }

  /**
   * The id, the creation time and the feed's uid are taken out, so an edit can't change which
   * event this is.
   */
  updateEvent(eventId: string, { id: _id, createdAt: _createdAt, uid: _uid, ...fields }: Partial<CalendarEvent>): void {
    const event = this.getEventById(eventId);
    // Values are compared as JSON, so lists and objects count by content, and an edit that changes
    // nothing makes no step.
    const differs = ([name, value]: [string, unknown]) => JSON.stringify(value) !== JSON.stringify(Reflect.get(event ?? {}, name));
    if (event && Object.entries(fields).some(differs)) this.board.change(() => Object.assign(event, fields));
  }

  handleUpdateEvent(eventId: string, fields: Partial<CalendarEvent>): void {
    // An unknown id means a new event, such as one that quick-add passed to the dialog without
    // adding it.
    if (this.getEventById(eventId)) this.updateEvent(eventId, fields);
    else this.addEvent(fields);
  }

  deleteEvent(eventId: string): void {
    if (this.getEventById(eventId)) this.board.change(({ events }) => takeOut(events, eventId));
  }

  /** An event that came with an earlier sync takes what the feed says now, and keeps the rest. */
  importEvents(url: string, incoming: readonly CalendarEvent[]): void {
    this.icalUrl = url;
    const [earliest] = datedEvents(incoming);
    // A feed without a dated event changes nothing now, but its address still waits for the next
    // change.
    if (!earliest) return;
    this.board.goTo(earliest.start);
    this.board.change(({ events }) => {
      const known = new Map(events.map((event) => [event.uid, event]));
      for (const event of incoming) {
        // Events without a uid are always added; they must not match local events that have none
        // either.
        const same = event.uid && known.get(event.uid);
        if (same) Object.assign(same, event);
        else events.push(event);
      }
    });
  }

  keepAddress(calendar: Calendar): void {
    if (this.icalUrl) calendar.icalUrl = this.icalUrl;
    // Cleared once taken, so later changes don't write the address again.
    this.icalUrl = '';
  }

  /** As a click on it does. */
  openEvent(eventId: string): void {
    const event = this.getEventById(eventId);
    if (!event) return;
    this.board.lastViewedEventDate = spanOf(event).start;
    this.openEventDialog(event);
  }

  openAdjacentEvent(eventId: string, dir: number): void {
    this.openEvent(adjacent(this.eventOrder(), eventId, dir) ?? '');
  }

  openEventDialog(event: CalendarEvent, isNew = false): void {
    const { host, readonly } = this.board;
    const order = this.eventOrder();
    // A new event isn't in the order yet, so its index is -1.
    const steps = neighbours(order, order.indexOf(event.id));
    const user = { fullname: host.fullname, useremail: host.currentUserId };
    this.board.post('openeventmodal', { ...steps, eventId: event.id, event, ...user, readonly, isNew });
  }

  private eventOrder(): string[] {
    return datedEvents(this.board.document.events).map(({ event }) => event.id);
  }
}
