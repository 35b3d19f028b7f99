/*
 * Draws a timeline as a list of event cards sorted by date, across or down the page, and works out
 * the size it needs. Messages from outside either change a setting here or are passed to the event
 * manager, which edits the document and asks for the event dialogs. Each drawing applies the theme
 * and accent colour first and then builds the heading, search and cards. The size is measured on
 * the drawn elements, so it depends on a drawing that has already taken place.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import type { Handlers } from '../../../../contract/powerups/frame.ts';
import {
  defaultAccentColor,
  readTimeline,
  type Timeline,
  type TimelineEvent,
  type TimelineProtocol,
  type TimelineSettings,
  timelineNames,
} from '../../../../contract/powerups/timeline.ts';
import { type IconName, icon } from '../../../internal/common/icons.ts';
import { formatLabel, sortByDate } from '../../../internal/common/powerups/event-dates.ts';
import { wholeCover } from '../../../internal/common/powerups/whole-cover.ts';
import { colorOr } from '../../../internal/common/utils/colours.ts';
import { PlanningPage } from '../../powerup/PlanningPage.ts';
import { TimelineEvents } from './TimelineEvents.ts';

/** The page of a timeline: its events in the order of their dates, by turns on either side of a line. */
export class TimelineBoard extends PlanningPage<TimelineProtocol, Timeline> {
  /**
   * Gets this page before its construction is complete, so the constructor of TimelineEvents may
   * only store it.
   */
  private readonly eventManager = new TimelineEvents(this);

  constructor() {
    super(timelineNames);
  }

  protected readonly commands: Handlers<TimelineProtocol['down']> = {
    addevent: () => this.eventManager.openAddModal(),
    settheme: ({ theme }) => this.set({ theme }),
    // A message without a layout means the horizontal one.
    setlayout: ({ layout = 'horizontal' }) => this.set({ layout }),
    setlabeltype: ({ labelType }) => this.set({ labelType }),
    setaccentcolor: ({ accentColor }) => this.set({ accentColor }),
    // What remains of the message besides the id is taken as the cover.
    setcoverimage: ({ eventId, ...cover }) => this.eventManager.setCover(eventId, cover),
    // An empty cover clears both cover fields, as setCover fills in null for what is missing.
    removecoverimage: ({ eventId }) => this.eventManager.setCover(eventId, {}),
    updateevent: ({ eventId, isNew, event }) => this.eventManager.updateEvent(eventId, isNew, event),
    openadjacentevent: ({ eventId, dir }) => this.eventManager.openAdjacentEvent(eventId, dir),
    deleteevent: ({ eventId }) => this.eventManager.deleteEvent(eventId),
  };

  override connect(signal: AbortSignal = new AbortController().signal): void {
    super.connect(signal);
    // A picture that has come changes the height of its card.
    for (const type of ['load', 'error']) document.addEventListener(type, () => this.redraw(), { signal, capture: true });
    // Drawing again also runs paint, which reads the colour scheme of the surroundings anew.
    matchMedia('(prefers-color-scheme: dark)').addEventListener('change', () => this.redraw(), { signal });
  }

  protected read(value: unknown): Timeline {
    return readTimeline(value);
  }

  protected draw(): unknown {
    const { events, settings } = this.document;
    this.paint(settings);
    const add = html`<button class="qz-btn" @click=${() => this.eventManager.openAddModal()}>${icon('plus')}Add event</button>`;
    const list = html`<ol class="timeline-events ${this.isVertical ? 'is-vertical' : 'is-horizontal'}">
      ${repeat(sortByDate(events), ({ id }) => id, this.renderEvent)}
    </ol>`;
    return html`<main class="timeline">
      <header class="powerup-head">
        ${this.boardTitle('Timeline title', 'Timeline')}${this.search('Search events')}${this.isEntered && !this.readonly ? add : nothing}
      </header>
      <div class="timeline-canvas qz-scroll">
        ${events.length > 0 ? list : html`<p class="timeline-empty">${icon('timeline-event', 'large')}No events yet</p>`}
      </div>
    </main>`;
  }

  /** Across, the line lies at half the height, so each half holds the tallest card. */
  protected override measure(): { width: number; height: number } {
    // The 0 gives a height when no element matches; without it the maximum of nothing would be
    // -Infinity.
    const tallest = (selector: string) =>
      Math.max(0, ...Array.from(document.querySelectorAll<HTMLElement>(selector), (each) => each.offsetHeight));
    const content = this.isVertical ? tallest('.timeline-events') + 80 : 2 * (tallest('.timeline-card') + 50);
    // Across, five events need 280 * 5 + 160 = 1560 in width, while two would need 720 and get the
    // minimum of 900. With a heading of 60 and a tallest card of 200 the height is 60 + 2 * 250 =
    // 560.
    return {
      width: this.isVertical ? 800 : Math.max(900, 280 * this.document.events.length + 160),
      height: Math.max(400, tallest('.powerup-head') + content),
    };
  }

  private get isVertical(): boolean {
    return this.document.settings.layout === 'vertical';
  }

  /**
   * An arrow function in a field, because repeat calls it without its object. An event that does
   * not match the search stays in the list and is only marked with a class.
   */
  private readonly renderEvent = (event: TimelineEvent): TemplateResult => {
    const { eventManager } = this;
    const { id, description, coverType } = event;
    const title = event.title || 'Untitled';
    const label = formatLabel(event, this.document.settings);
    // A video cover is played, while any other opens in the viewer for covers, which is told the
    // event as well.
    const openCover = (url: string) =>
      coverType === 'video' ? this.post('playvideo', { videoUrl: url, title }) : this.post('viewcovers', { eventId: id, url });
    const open = (press: Event) => {
      // Only Enter on the card itself opens it. The same key on a button inside bubbles up to here
      // and must keep its own action.
      if (press instanceof KeyboardEvent && (press.key !== 'Enter' || press.target !== press.currentTarget)) return;
      press.preventDefault();
      eventManager.openViewModal(id);
    };
    // Clicks on the tools end here, or the card around them would open the event for viewing too.
    const tools = html`<div class="timeline-tools" @click=${(press: Event) => press.stopPropagation()}>
      ${tool(`Edit ${title}`, 'pencil', () => eventManager.openEditModal(id))}${tool(`Delete ${title}`, 'trash', () => eventManager.deleteEvent(id))}
    </div>`;
    return html`<li class=${this.isFound(event.title, description) ? '' : 'filtered'} data-id=${id}>
      <article class="timeline-card" tabindex="0" aria-label=${title} @click=${open} @keydown=${open}>
        ${wholeCover(this.host, event, openCover)}${label ? html`<small>${label}</small>` : nothing}
        <h3>${title}</h3>
        ${description ? html`<p>${description}</p>` : nothing}${this.readonly ? nothing : tools}
      </article>
      <i></i>
    </li>`;
  };

  /** A transparent page has the colour scheme of what lies behind it; with another one the browser would fill it. */
  private paint({ theme, accentColor }: TimelineSettings): void {
    const root = document.documentElement;
    // Any theme other than dark and transparent is shown as light.
    this.setTheme(theme === 'dark' || theme === 'transparent' ? theme : 'light');
    // Outside a frame, or in one whose parent has another origin, frameElement is null; the empty
    // value then removes the inline colour scheme, as it does for the other themes.
    root.style.colorScheme = theme === 'transparent' && frameElement ? parent.getComputedStyle(frameElement).colorScheme : '';
    document.body.style.setProperty('--accent', colorOr(accentColor, defaultAccentColor));
  }
}

/**
 * Stands below the class that uses it, which works because it is called only when events are
 * drawn.
 */
const tool = (label: string, name: IconName, press: () => void) =>
  html`<button class="qz-tool is-small" aria-label=${label} @click=${press}>${icon(name)}</button>`;
