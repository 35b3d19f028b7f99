/*
 * Draws one or more days as columns of 24 hours, with the all-day events in the head above them.
 * `placeEvents` turns the timed events of a day into pixels and lanes, and `column` hands these to
 * `eventButton` as style. A click on an hour or on a head opens the popup for a new event at that
 * time. Heads, columns and hours carry the data attributes by which a dragged event finds its
 * place.
 */
import { format, isSameDay, isToday, isWeekend, setHours } from 'date-fns';
import { html } from 'lit';
import { classMap } from 'lit/directives/class-map.js';
import { dayValue } from '#common/widgets/fields/calendar.ts';
import { untitledEvent } from '#contract/powerups/calendar.ts';
import type { ShownCalendar } from './draw-calendar.ts';
import { eventButton, timesOf } from './event-button.ts';
import { type Dated, getEventsForDate } from './events.ts';
import { showEventPopup } from './quick-add.ts';

/**
 * In pixels. The stylesheet gets it as `--hour`, and placing and scrolling reckon with it too, so
 * the three agree.
 */
const hourHeight = 48;
/**
 * In pixels, the height of 25 minutes; a shorter event is drawn this high and also takes up that
 * much room in its lane.
 */
const lowestEvent = 20;
const hours = Array.from({ length: 24 }, (_, hour) => hour);

/** The week and the day: a column of hours for each day, under its all-day events. */
export function renderHours(shown: ShownCalendar, days: readonly Date[]): unknown {
  const pattern = shown.settings.timeFormat === '12h' ? 'h a' : 'HH:00';
  return html`<div class="calendar-hours qz-scroll" tabindex="0" style="--days: ${days.length}; --hour: ${hourHeight}px">
    <div class="hours-head"><i></i>${days.map((day) => head(shown, day))}</div>
    <div class="hours-body">
      <div class="hours-labels">${hours.map((hour) => html`<span>${format(new Date(2001, 0, 15, hour), pattern)}</span>`)}</div>
      ${days.map((day) => column(shown, day))}
    </div>
  </div>`;
}

/** Scrolls a day to seven o'clock, where it opens. */
export function scrollToMorning(scroller: Element): void {
  scroller.scrollTop = 7 * hourHeight;
}

export interface PlacedEvent {
  readonly dated: Dated;
  readonly top: number;
  readonly height: number;
  /** Events that overlap stand side by side: this one in `lane`, of `lanes`. */
  lane: number;
  /**
   * Grows while later events join the same cluster, so it is final once `placeEvents` returns.
   */
  lanes: number;
}

/** Places the timed events of a day in its column. Of one that goes over midnight each day has its own part. */
export function placeEvents(events: readonly Dated[], day: Date): PlacedEvent[] {
  // A time on another day falls back to the edge of this one: 0 for the start, 24 for the end.
  const hourOf = (date: Date, otherwise: number) => (isSameDay(date, day) ? date.getHours() + date.getMinutes() / 60 : otherwise);
  const placed: PlacedEvent[] = [];
  let cluster: PlacedEvent[] = [];
  let bottoms: number[] = [];
  for (const dated of getEventsForDate(events, day)) {
    const [from, to] = [hourOf(dated.start, 0), hourOf(dated.end, 24)];
    // An event that ends at 00:00 today also counts as one of today's, but has no part to draw
    // here. One that starts at 00:00 and has no length stays.
    if (dated.allDay || (to === 0 && !isSameDay(dated.start, day))) continue;
    const [top, height] = [from * hourHeight, Math.max((to - from) * hourHeight, lowestEvent)];
    // Nothing placed so far reaches down to this event, so it begins a new cluster with the full
    // width. This needs the events in order of their start.
    if (bottoms.every((bottom) => bottom <= top)) [cluster, bottoms] = [[], []];
    // The first lane that is free again, or a new one, for which the added 0 stands. Events at
    // 9–11, 10–12 and 11–12 get lanes 0, 1 and 0, of two lanes.
    const lane = [...bottoms, 0].findIndex((bottom) => bottom <= top);
    bottoms[lane] = top + height;
    const place = { dated, top, height, lane, lanes: 1 };
    cluster.push(place);
    placed.push(place);
    // A new lane narrows the events already in the cluster as well.
    for (const each of cluster) each.lanes = bottoms.length;
  }
  return placed;
}

function head(shown: ShownCalendar, day: Date): unknown {
  const add = ({ currentTarget }: Event) => showEventPopup(shown.calendar, currentTarget as HTMLElement, setHours(day, 9), true);
  const events = getEventsForDate(shown.events, day).filter(({ allDay }) => allDay);
  return html`<div class=${classMap({ today: isToday(day) })} data-date=${dayValue(day)} @click=${add}>
    <p>${format(day, 'EEE')}<span class="day-number">${day.getDate()}</span></p>
    <div class="qz-scroll">${events.map((each) => eventButton(shown, each))}</div>
  </div>`;
}

function column(shown: ShownCalendar, day: Date): unknown {
  const slot = (hour: number) =>
    html`<div data-hour=${hour} @click=${({ currentTarget }: Event) => showEventPopup(shown.calendar, currentTarget as HTMLElement, setHours(day, hour))}></div>`;
  // A block lies in the column and not in an hour, so its own click must not bubble; `eventButton`
  // sees to that.
  const block = ({ dated, top, height, lane, lanes }: PlacedEvent) =>
    eventButton(shown, dated, {
      content: html`<span>${dated.event.title || untitledEvent}</span><time>${timesOf(shown, dated)}</time>`,
      style: `top: ${top}px; height: ${height}px; --lane: ${lane}; --lanes: ${lanes}`,
    });
  return html`<div class="hours-day ${classMap({ weekend: isWeekend(day) })}" role="group" aria-label=${format(day, 'MMMM d, yyyy')} data-date=${dayValue(day)}>
    ${hours.map(slot)}${placeEvents(shown.events, day).map(block)}
  </div>`;
}
