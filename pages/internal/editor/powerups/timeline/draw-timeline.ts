/*
 * Turns a timeline document into a template: a head with title, search and add button, and below
 * it a card for each event in date order. No state is kept here between renderings; what the user
 * does goes back to the timeline, which opens the dialog, plays a video or makes a change. Events
 * that a search does not find are marked, not left out, and a read-only timeline has no buttons to
 * add, edit or delete.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { type IconName, icon } from '#common/icons.ts';
import { colorOr } from '#common/utils/colours.ts';
import { defaultAccentColor, type Timeline, type TimelineEvent } from '#contract/powerups/timeline.ts';
import { projectFolders } from '../base/project.ts';
import { parseMarkdown } from '../markdown.ts';
import { formatLabel, sortByDate } from './event-dates.ts';
import type { QZ_Timeline_ID } from './QZ_Timeline_ID.ts';
import { wholeCover } from './whole-cover.ts';

/** The events in the order of their dates, by turns on either side of a line. */
export function drawTimeline(timeline: QZ_Timeline_ID, { events, settings }: Timeline): TemplateResult {
  const { writing, search, isReadonly } = timeline;
  const { theme, layout, accentColor } = settings;
  // With `||` an empty stored title also gives way to the default.
  const shown = settings.boardTitle || 'Timeline';
  const write = (boardTitle: string) => timeline.change('setboardtitle', { boardTitle });
  const add = html`<button class="qz-btn" @click=${() => timeline.addEvent()}>${icon('plus')}Add event</button>`;
  // Keyed by id, so a card keeps its element when a new date moves it. Any layout other than
  // 'vertical' is drawn across, an unset one included.
  const list = html`<ol class="timeline-events ${layout === 'vertical' ? 'is-vertical' : 'is-horizontal'}">
    ${repeat(
      sortByDate(events),
      ({ id }) => id,
      (event) => drawEvent(timeline, event),
    )}
  </ol>`;
  // A transparent one has the colours for what lies behind it.
  const ownTheme = theme === 'transparent' ? nothing : theme === 'dark' ? 'dark' : 'light';
  // Load and error events of pictures do not bubble, so they reach this element only because
  // fitToPicture listens in the capture phase.
  return html`<div class="timeline" data-theme=${ownTheme} style="--accent: ${colorOr(accentColor, defaultAccentColor)}"
    @load=${timeline.fitToPicture} @error=${timeline.fitToPicture}>
    <header class="powerup-head">
      ${writing.title('board', { label: 'Timeline title', text: shown, whenEmpty: 'Timeline', write }, shown, 2)}${search.field()}${isReadonly ? nothing : add}
    </header>
    <div class="timeline-canvas qz-scroll">
      ${events.length > 0 ? list : html`<p class="timeline-empty">${icon('timeline-event', 'large')}No events yet</p>`}
    </div>
  </div>`;
}

function drawEvent(timeline: QZ_Timeline_ID, event: TimelineEvent): TemplateResult {
  const { id, description, coverType } = event;
  const title = event.title || 'Untitled';
  const label = formatLabel(event, timeline.settings);
  const openCover = (url: string) => (coverType === 'video' ? timeline.playVideo(url, title) : timeline.viewCovers(id, url));
  const open = (press: Event) => {
    // A link in the description keeps its own action.
    if ((press.target as Element).closest('a')) return;
    // Enter counts only on the card itself; pressed on a button inside, it bubbles up to here with
    // another target.
    if (press instanceof KeyboardEvent && (press.key !== 'Enter' || press.target !== press.currentTarget)) return;
    press.preventDefault();
    void timeline.viewEvent(id);
  };
  // Without the stop, a click on a tool would go on to the card and open the event as well.
  const tools = html`<div class="timeline-tools" @click=${(press: Event) => press.stopPropagation()}>
    ${tool(`Edit ${title}`, 'pencil', () => timeline.editEvent(id))}
    ${tool(`Delete ${title}`, 'trash', () => timeline.change('deleteevent', { eventId: id }))}
  </div>`;
  // The search gets the stored title, not the 'Untitled' that is shown for an empty one.
  return html`<li class=${timeline.search.isFound(event.title, description) ? '' : 'filtered'} data-id=${id}>
    <article class="timeline-card" tabindex="0" aria-label=${title} aria-description=${label || nothing} @click=${open} @keydown=${open}>
      ${wholeCover(projectFolders(), event, openCover)}${label ? html`<small>${label}</small>` : nothing}
      <h3>${title}</h3>
      ${description ? html`<div class="item-text">${unsafeHTML(parseMarkdown(description))}</div>` : nothing}${timeline.isReadonly ? nothing : tools}
    </article>
    <i></i>
  </li>`;
}

/**
 * The button holds just an icon, so the label is what names it to a screen reader.
 */
const tool = (label: string, name: IconName, press: () => void) =>
  html`<button class="qz-tool is-small is-item" aria-label=${label} @click=${press}>${icon(name)}</button>`;
