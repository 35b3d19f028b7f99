/*
 * Connects a stored timeline document to the editor: it has the events drawn, measures the room
 * they need, exports them and turns pasted lists into new ones. What is read from the document
 * goes to drawTimeline, and alterations come back through `change` with a named change. Adding,
 * viewing and editing share one dialog, which is imported at its first use and calls back here for
 * changes, covers and neighbouring events. Drawing, captions and stepping from event to event all
 * follow the order of sortByDate.
 */
import './timeline.css';
import type { ListItem } from '#common/utils/pasted-items.ts';
import { dayValue } from '#common/widgets/fields/calendar.ts';
import { alert } from '#common/widgets/questions.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { adjacent, type CoverType } from '#contract/powerups/planning.ts';
import { readTimeline, type Timeline, type TimelineEvent, type TimelineSettings, timelineChanges } from '#contract/powerups/timeline.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { holdLetters } from '../../components/base/hold-letters.ts';
import { withProperties } from '../../components/base/kind.ts';
import type { CopiedItem } from '../base/copied-items.ts';
import { FieldWriting } from '../base/FieldWriting.ts';
import { type ContentSize, powerUpFont } from '../base/PowerUp.ts';
import { coverFiles } from '../planning/covers.ts';
import { Planning } from '../planning/Planning.ts';
import { PlanningSearch } from '../planning/PlanningSearch.ts';
import { drawTimeline } from './draw-timeline.ts';
import { coverCaption, sortByDate } from './event-dates.ts';
import { generateCSV, generateJSON } from './exports.ts';
import { eventsIn } from './pasted-events.ts';
import type { TimelineEventDialog } from './TimelineEventDialog.ts';

export { QZ_Timeline_IDQuickSettings, QZ_Timeline_IDSettings } from './panels.ts';

/**
 * The size equals the least width and height that `measure` gives for a timeline laid out across.
 */
const timeline = { timelineData: encodeDocument({ events: [], settings: {} }), autoSize: true, esize: { width: 900, height: 400 } };

/** Events along a line, each with a date or a label. */
export class QZ_Timeline_ID extends withProperties(Planning<Timeline, typeof timelineChanges, TimelineEvent>, timeline, powerUpFont()) {
  override readonly kindTitle = 'Timeline';
  override readonly kindIcon = 'timeline-event';
  readonly mergedTexts = ['timelineData'] as const;
  readonly changes = timelineChanges;
  readonly generating = { noun: 'Timeline', subject: 'timeline', aitype: 'gentimeline', mainList: 'events' };
  readonly exports = { CSV: () => this.exportTimeline('csv'), JSON: () => this.exportTimeline('json') };
  protected override readonly opens = '.powerup-title, .timeline-card';
  readonly writing = new FieldWriting(this);
  readonly search = new PlanningSearch(this, 'Search events');
  /** A picture that has come changes the height of its card. */
  readonly fitToPicture = { capture: true, handleEvent: () => this.redraw() };
  /**
   * Made by loadDialog when first needed and then kept, so that a timeline has one dialog with one
   * state.
   */
  private eventDialog: TimelineEventDialog | undefined;

  protected read(value: unknown): Timeline {
    return readTimeline(value);
  }

  protected content(timeline: Timeline): unknown {
    return drawTimeline(this, timeline);
  }

  /**
   * In date order, not in the stored order, so that the items run as the cards do.
   */
  protected itemsOf({ events }: Timeline) {
    return sortByDate(events).map((event) => ({ item: event, place: coverCaption(event) }));
  }

  override get hasOwnColors(): boolean {
    return this.settings.theme === 'dark';
  }

  /** Across, the line lies at half the height, so each half holds the tallest card. */
  protected override measure(): ContentSize {
    // The leading 0 is the answer when nothing matches, as with no events; without it Math.max
    // would give -Infinity.
    const tallest = (selector: string) =>
      Math.max(0, ...Array.from(this.ground.querySelectorAll<HTMLElement>(selector), (each) => each.offsetHeight));
    const isVertical = this.settings.layout === 'vertical';
    // Across, a tallest card of 150 gives 2 * (150 + 50) = 400. Downwards the list itself is
    // measured, and 80 added.
    const content = isVertical ? tallest('.timeline-events') + 80 : 2 * (tallest('.timeline-card') + 50);
    // Across, the width grows with the number of events: three give 280 * 3 + 160 = 1000, while
    // two give 720 and are raised to 900.
    return {
      width: isVertical ? 800 : Math.max(900, 280 * (this.document?.events.length ?? 0) + 160),
      height: Math.max(400, tallest('.powerup-head') + content),
    };
  }

  override pressKey(event: KeyboardEvent): void {
    this.search.pressKey(event);
  }

  override escape(): boolean {
    return this.search.end();
  }

  override stopInteract(): void {
    this.search.clear();
  }

  get settings(): TimelineSettings {
    return this.document?.settings ?? {};
  }

  override getFileAssets(): string[] {
    return coverFiles(this.document?.events ?? []);
  }

  /** Lets the user pick a cover. After a file of the wrong type the library opens again. */
  override async pickCover(mediaType: CoverType): Promise<string | undefined> {
    const file = await (await this.editor.use('imageController'))?.pick('Choose a cover', mediaType);
    // Returns undefined when nothing was picked or there is no controller. A file whose type is
    // not known is accepted; only a known type that differs leads to the alert.
    if (!file?.type || file.type === mediaType) return file?.id;
    await alert(`Select only ${mediaType} files`);
    return this.pickCover(mediaType);
  }

  async addEvent(): Promise<void> {
    if (!this.isReadonly) (await this.loadDialog()).add();
  }

  /** No event is ever selected here. */
  override copyItems(): readonly CopiedItem[] {
    return [];
  }

  override deleteItems(): void {}

  override pasteItems(items: readonly ListItem[]): void {
    // Today is worked out once for the whole list, so that items without a date of their own all
    // get the same one.
    QZ_ChangeManager.edit(eventsIn(items, dayValue(new Date())), (event) => this.change('addevent', { event }));
  }

  override beginWriting(event: KeyboardEvent): void {
    // The promise goes along with the key, because the dialog may still have to be imported when
    // the key is pressed.
    void holdLetters(event, this.addEvent());
  }

  async viewEvent(eventId: string): Promise<void> {
    (await this.loadDialog()).view(eventId);
  }

  async editEvent(eventId: string): Promise<void> {
    (await this.loadDialog()).edit(eventId);
  }

  viewAdjacent(eventId: string, dir: number): void {
    const ids = sortByDate(this.document?.events ?? []).map(({ id }) => id);
    // Without a neighbour in that direction the dialog stays at the event it shows.
    const next = adjacent(ids, eventId, dir);
    if (next) void this.viewEvent(next);
  }

  async playVideo(url: string, title: string): Promise<void> {
    // Calls the function of the module and not the class, so no event dialog is made just to play
    // a video.
    (await import('./TimelineEventDialog.ts')).playVideo(url, title);
  }

  exportTimeline(format: string): Promise<void> {
    return this.exportAs(format, { csv: generateCSV, json: generateJSON });
  }

  private async loadDialog(): Promise<TimelineEventDialog> {
    const { TimelineEventDialog: EventDialog } = await import('./TimelineEventDialog.ts');
    // Assigned after the await, so two calls that overlap during the import still end up with the
    // same dialog.
    this.eventDialog ??= new EventDialog(this);
    return this.eventDialog;
  }
}
