/*
 * Draws an automation as one page: the sentence whose parts open menus, then warnings, ideas or a
 * field mapping, instructions and the side column. The view functions read the builder at each
 * render and return lit templates, so nothing is remembered between renders here. Edits go back to
 * the builder, mostly as a new copy spread from the one read at render. The page has to be drawn
 * again before an edit shows.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { live } from 'lit/directives/live.js';
import { icon } from '#common/icons.ts';
import { appEventOf, contentTypeOf, queryOf } from '#contract/automations/catalogue.ts';
import { longest } from '#contract/automations/limits.ts';
import { aiSay } from '#contract/automations/remarks.ts';
import { readApp, readsSomething } from '#contract/automations/source.ts';
import { volumeOf } from '#contract/automations/volume.ts';
import { readSay } from '#contract/automations/wordings.ts';
import { withSmallFirst } from '#contract/automations/words.ts';
import type { AutomationBuilder } from '../AutomationBuilder.ts';
import { mappingView } from './mapping.ts';
import { menuView } from './menu.ts';
import { moreOptions } from './more-options.ts';
import { typePicture } from './pictures.ts';
import { sentenceView } from './sentence.ts';
import { sideColumn } from './side.ts';
import { valueIn } from './value-in.ts';

/** The parts of the page that stand around a builder. */
export interface BuilderFrame {
  readonly head: unknown;
  /**
   * Left out of the page while the automation is new.
   */
  readonly recentRuns: unknown;
  /**
   * The page does not read this or the two fields below; they reach the side column because the
   * whole frame is passed on.
   */
  readonly runCard: unknown;
  readonly usualRun: string | undefined;
  readonly isRunning: boolean;
}

/** The page of an automation, as one sentence whose parts open menus. */
export function builderPage(builder: AutomationBuilder, frame: BuilderFrame): TemplateResult {
  const { copy, around, isNew } = builder;
  // A build that places items shows the mapping and drops both the ideas and the instructions box.
  // Any other build shows those two and no mapping.
  const isPlacing = copy.make.build === 'place';
  const ai = aiSay(copy, around.catalogue);
  return html`${frame.head}
    <div class="builder">
      <div class="builder-main">
        ${sentenceView(builder)}
        ${volumeView(builder)}
        ${ai ? html`<p class="builder-note">${icon('alert-triangle')}<span><b>${ai.who}</b> ${ai.rest}</span></p>` : nothing}
        ${isPlacing ? mappingView(builder) : ideasView(builder)}
        ${onlyView(builder)}
        ${isPlacing ? nothing : instructions(builder)}
        ${moreOptions(builder)}
        ${isNew ? nothing : frame.recentRuns}
      </div>
      ${sideColumn(builder, frame)}
      ${menuView(builder.menu)}
    </div>`;
}

/**
 * Takes fixVolume off the builder and calls it without a receiver, so that method must not depend
 * on being called as builder.fixVolume().
 */
function volumeView({ copy, around, fixVolume }: AutomationBuilder): unknown {
  const volume = volumeOf(copy, around.catalogue);
  if (!volume) return nothing;
  const { title, text, fixes, runs } = volume;
  // Puts the separator in front of each link except the first: two fixes give '', A, ' or ', B,
  // which reads "A or B" before the full stop in the template.
  const links = fixes.flatMap(({ id, label }, index) => [
    index > 0 ? ' or ' : '',
    html`<button class="qz-link" @click=${() => fixVolume(id)}>${label}</button>`,
  ]);
  // Shows the monthly cap against the expected runs: a cap of 50 with 200 runs fills a quarter of
  // the meter.
  const share = runs && html`<meter aria-label="Runs this month" min="0" max=${runs} value=${copy.monthlyCap}></meter>`;
  return html`<div class="qz-message is-warning builder-volume">
    ${icon('alert-triangle')}<span class="qz-grow"><b>${title}</b> ${text} ${links}.${share ?? nothing}</span>
  </div>`;
}

function ideasView(builder: AutomationBuilder): unknown {
  const { ideas, copy, around, areIdeasOpen } = builder;
  if (ideas.length === 0) return nothing;
  // An idea counts as used while the prompt equals its text exactly, so one edited character
  // removes the mark. An idea without a type matches whatever type is chosen.
  const used = ideas.find(({ prompt, type }) => prompt === copy.make.prompt && (!type || type === copy.make.type));
  // The open state is kept on the builder, so it outlasts this render. The flag is set before the
  // redraw because the new template reads it.
  const toggle = () => {
    builder.areIdeasOpen = !areIdeasOpen;
    around.redraw();
  };
  const cards = ideas.map((idea) => {
    // Looks up the type with the idea's own type put in place of the chosen one. Null stands in
    // when the idea names none, so a card does not take on the type the automation has now.
    const type = contentTypeOf(around.catalogue, { make: { ...copy.make, type: idea.type ?? null } });
    return html`<button class="builder-idea" aria-pressed=${idea === used} @click=${() => builder.useIdea(idea)}>
      ${type ? typePicture(type) : html`<span class="builder-look">${icon('square')}</span>`}<span class="qz-grow"><b>${idea.label}</b><small>${idea.sub}</small></span>${type ? html`<span class="qz-tag">${type.label}</span>` : nothing}${idea === used ? icon('check') : nothing}
    </button>`;
  });
  const { read } = copy.make;
  // Not every form of read has a query, hence the check with "in" before reading it. The query's
  // name is the fallback for the heading when readSay gives no text, and "this" is the last
  // resort.
  const query = queryOf(readApp(copy, around.catalogue), read && 'query' in read ? read.query : undefined);
  const fact = used ? `Using ${used.label}` : `${ideas.length} to start from, change anything after`;
  return html`<section class="builder-section">
    <button class="builder-fold" aria-expanded=${areIdeasOpen} @click=${toggle}>${icon('chevron-right')}<b>Ideas for ${readSay(copy, around.catalogue) || withSmallFirst(query?.name ?? 'this')}</b><span class="qz-quiet">${fact}</span></button>
    ${areIdeasOpen ? html`<div class="builder-ideas">${cards}</div>` : nothing}
  </section>`;
}

/** Waits for one value of a column of the watched database. */
function onlyView(builder: AutomationBuilder): unknown {
  const { copy, around } = builder;
  const { when } = copy;
  // The row appears just for app events whose catalogue entry allows such a condition; other
  // triggers get nothing.
  if (when?.kind !== 'app' || !appEventOf(around.catalogue, when)?.only) return nothing;
  const { columns } = builder;
  const row = (content: unknown) => html`<div class="builder-only qz-line"><b>Only when</b>${content}</div>`;
  if (!columns) return row(html`<span class="qz-quiet">(pick the database first)</span>`);
  // The states are checked in order: loading, failed, empty, then the two selects. An error that
  // is an empty string still counts as a failure and gets the general text, which is why it is
  // compared with undefined.
  const { value = [], isLoading, error } = columns;
  if (isLoading) return row(html`<i class="qz-spinner"></i><span class="qz-quiet">Getting the columns...</span>`);
  if (error !== undefined) return row(html`<span class="qz-error" role="alert">${error || 'Could not get the columns.'}</span>`);
  if (value.length === 0) return row(html`<span class="qz-quiet">This database has no status or select column to wait for.</span>`);
  // Stays undefined when the saved column is not in the list. The first select then shows "Pick a
  // column" and the second has no options and is disabled.
  const column = value.find(({ id }) => id === when.only?.propertyId);
  const set = (propertyId: string, text: string) => {
    // Removes the old condition before adding a new one, so choosing the blank column leaves the
    // event with no "only" at all. Choosing another column passes an empty text, because a value
    // of the old column need not exist in the new one.
    const { only: _, ...rest } = when;
    const propertyName = value.find(({ id }) => id === propertyId)?.name ?? '';
    builder.change({ ...copy, when: propertyId ? { ...rest, only: { propertyId, propertyName, value: text } } : rest });
  };
  const options = column?.options ?? [];
  // The value select is keyed by the column id, so a change of column builds a new element. A
  // reused one could keep the choice the user made in the browser for the previous column.
  return row(html`<select class="qz-select" aria-label="Column" .value=${live(column?.id ?? '')} @change=${(event: Event) => set(valueIn(event), '')}>
      <option value="" ?selected=${!column}>Pick a column</option>${value.map(({ id, name }) => html`<option value=${id} ?selected=${id === column?.id}>${name}</option>`)}
    </select>
    changes to
    ${keyed(
      column?.id,
      html`<select class="qz-select" aria-label="Value" ?disabled=${options.length === 0} @change=${(event: Event) => set(column?.id ?? '', valueIn(event))}>
      <option value="" ?selected=${!when.only?.value}>Pick a value</option>${options.map((option) => html`<option value=${option} ?selected=${option === when.only?.value}>${option}</option>`)}
    </select>`,
    )}`);
}

function instructions(builder: AutomationBuilder): TemplateResult {
  const { copy, status, ideas } = builder;
  // With nothing to read, the prompt is all the AI has to work from, so the label asks for it.
  // Otherwise the text is marked optional.
  const isNeeded = !readsSomething(copy);
  const isMissing = status.at?.at === 'prompt';
  const help = `Say who it is for, what matters, and what to leave out.${ideas.length > 0 ? ' Picking an idea fills it in.' : ''}`;
  // The live binding compares with what the textarea really holds. Typing therefore does not write
  // the same text back, while a prompt filled in by an idea does replace it.
  return html`<label class="qz-label builder-section"
    ><span>${isNeeded ? 'Tell Quazel AI what to put on the board' : html`Add any additional instructions to AI <span class="qz-quiet">(optional)</span>`}</span
    ><textarea
      class="qz-field qz-scroll"
      id="builderPrompt"
      rows="3"
      maxlength=${longest.prompt}
      placeholder=${isNeeded ? 'Like: the five things to check before we publish, as a checklist' : 'Like: only what customers ask for, with the most wanted first'}
      aria-invalid=${isMissing}
      .value=${live(copy.make.prompt)}
      @input=${(event: Event) => builder.changeMake({ prompt: valueIn(event) })}
    ></textarea
    ><small class="qz-quiet">${help}</small></label
  >`;
}
