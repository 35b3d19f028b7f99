/*
 * Turns the state of an AIBox into lit templates, with one pane for writing a prompt and one for
 * browsing the library. The templates keep no state: handlers change the box or its library, and
 * what is shown changes when the box renders again. The active skill and the connectors are read
 * from qz_main at each render, so a change to them needs a render too.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { live } from 'lit/directives/live.js';
import { icon } from '#common/icons.ts';
import { rows } from '#common/templates.ts';
import { dropDown, searchField, switchBox, toolButton } from '#common/widgets/controls.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { type AIType, QZ_AITypes } from '#subjects/assistant/types.ts';
import { categoryName } from '#subjects/workspaces/create/starts.ts';
import type { AIBox } from './AIBox.ts';
import { type LibraryPrompt, promptFilters } from './PromptLibrary.ts';

/**
 * Finds a type by its ex. The type is spread after the category's icon, so its own icon wins where
 * it has one.
 */
const all = new Map(QZ_AITypes.flatMap(({ children, icon }) => children.map((type): [string, AIType] => [type.ex, { icon, ...type }])));

/** What people ask for most. The others are in a menu. */
const shown = ['mindmap', 'flowchart', 'kanban', 'gantt', 'whiteboard', 'document', 'charts'];

export const drawBox = (box: AIBox): TemplateResult => (box.pane === 'library' ? libraryPane(box) : promptPane(box));

function promptPane(box: AIBox): TemplateResult {
  const { text, picked, takesBoard, currentPromptType, prompts } = box;
  const skill = qz_main.hvoController?.activeSkill;
  // Stores the text without rendering: the field already shows it, and nothing else in the pane
  // depends on it.
  const type = ({ currentTarget }: Event) => {
    box.text = (currentTarget as HTMLTextAreaElement).value;
  };
  // Enter sends and Shift+Enter breaks the line. Without preventDefault, Enter would also put a
  // line break into the field.
  const press = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey) return;
    event.preventDefault();
    void box.generateAI();
  };
  // The examples come first, then a way into the library. Picking an example replaces the whole
  // text of the prompt.
  const examples = ({ currentTarget }: Event) =>
    openMenu(currentTarget as HTMLElement, [
      ...(prompts?.prompts ?? []).map(({ label, prompt }) => ({ label, run: () => box.write(prompt) })),
      'line',
      { label: 'More...', icon: 'list-search', run: () => box.openPromptLibrary() },
    ]);
  // live compares with what the field really holds. If '' was rendered and the user then typed
  // 'bees', clearing the text would look unchanged to lit without it, and 'bees' would stay. The
  // placeholder is the skill's, else the hint of the connectors, else a fixed word; an empty one
  // falls through to the next.
  return html`<div class="qzHVOTypeRow" role="group" aria-label="What to make">
      ${shown.map((ex) => typeCard(box, all.get(ex)))}${moreTypes(box)}
    </div>
    <textarea id="qzDerezMindcoveAIInput" class="qz-field qz-scroll" rows="3" aria-label="Prompt" placeholder=${skill?.placeholderText || qz_main.aiConnectorsController?.hintOf('chat') || 'Create...'}
      .value=${live(text)} @input=${type} @keydown=${press}></textarea>
    ${picked ? switchBox('Take the finished board of this prompt', { value: takesBoard, write: (isOn) => box.takeBoard(isOn) }, { id: 'qzMindcovePromptCacheSwitch' }) : nothing}
    <div class="qz-line">
      ${
        currentPromptType && prompts && prompts.prompts.length > 0
          ? html`<button class="qz-btn" aria-haspopup="menu" @click=${examples}>${prompts.buttonLabel}${icon('chevron-down')}</button>`
          : nothing
      }
      <button class="qz-btn is-plain" @click=${() => box.openPromptLibrary()}>${icon('list-search')}Prompt library</button>
      ${
        skill
          ? html`<span class="qz-tag" id="qzMindcoveAIBoxRecipeIndicator">${icon('wand')}<span class="qz-clip">${skill.name}</span>
              <button class="qz-tool is-small" aria-label="Remove ${skill.name}" @click=${() => removeSkill(box)}>${icon('x')}</button></span>`
          : toolButton('Skills', 'wand', () => void box.openSkills())
      }
      ${qz_main.aiConnectorsController?.pill('chat', () => box.renderNow(), 'qzMindcoveAIBoxSourceIndicator')}
      <span class="qz-grow"></span>
      <button class="qz-btn is-main" @click=${() => box.generateAI()}>${icon('sparkles')}Generate</button>
    </div>`;
}

/**
 * The render must come after the skill is taken off, since the pane reads the active skill anew
 * each time.
 */
function removeSkill(box: AIBox): void {
  qz_main.hvoController?.applySkill(null);
  box.renderNow();
}

/**
 * A name in shown that no category contains arrives here as undefined and simply gets no card.
 */
function typeCard(box: AIBox, type: AIType | undefined): unknown {
  if (!type) return nothing;
  const { ex, name, short, icon: picture = 'sparkles' } = type;
  return html`<button class="qzHVOTypeCard" data-id=${ex} title=${name} aria-pressed=${ex === box.currentPromptType} @click=${() => box.changePrompt(ex)}>
    ${icon(picture, 'large')}<span class="qzHVOTypeCardLabel">${short ?? name}</span>
  </button>`;
}

/** All types by category. One that is chosen there has the place of the button. */
function moreTypes(box: AIBox): TemplateResult {
  // Stays undefined for a type with a card of its own, so that only one button looks pressed:
  // 'mindmap' leaves this one as More, while a type outside shown lends it its label and icon.
  const chosen = shown.includes(box.currentPromptType) ? undefined : all.get(box.currentPromptType);
  // Each category opens a submenu of its types, where a type without an icon takes that of its
  // category.
  const open = ({ currentTarget }: Event) =>
    openMenu(
      currentTarget as HTMLElement,
      QZ_AITypes.map(({ name, icon, children }) => ({
        label: name,
        icon,
        items: children.map(({ name: label, ex, icon: own }) => ({ label, icon: own ?? icon, run: () => void box.changePrompt(ex) })),
      })),
    );
  return html`<button class="qzHVOTypeCard" aria-haspopup="menu" aria-pressed=${chosen !== undefined} title=${chosen?.name ?? 'All types'} @click=${open}>
    ${icon(chosen?.icon ?? 'dots', 'large')}<span class="qzHVOTypeCardLabel">${chosen ? (chosen.short ?? chosen.name) : 'More'}</span>
  </button>`;
}

/**
 * Shows the library's items as they stand, with its own foot below. Scrolling goes to
 * followScroll, and the list is drawn again through the callback that the box gave the library.
 */
function libraryPane(box: AIBox): TemplateResult {
  const { library } = box;
  // Only the pane changes, so the text, the chosen type and a picked prompt are still there on
  // return.
  const back = () => {
    box.pane = 'prompt';
    box.renderNow();
  };
  // Search text and category do not narrow each other: a search covers all categories even while
  // the drop-down names one, and choosing a category empties the search.
  const search = { value: library.typed, write: (text: string) => library.search(text, 300) };
  return html`<div class="qz-line">
      ${toolButton('Back to the prompt', 'chevron-left', back)}
      <span class="qz-grow ai-box-search">${searchField('Search prompts', search, { id: 'qzAIPromptLibrarySearchInput' })}</span>
      ${dropDown<string>('Category', { value: library.filter, write: (filter) => void library.choose(filter) }, promptFilters)}
    </div>
    <div class="qz-scroll ai-box-prompts" id="qzPromptLibraryListing" @scroll=${library.followScroll}>
      ${rows(library.items, (item) => promptRow(box, item))}${library.drawFoot('There are no prompts like that')}
    </div>`;
}

/**
 * Shows just the first category, so 'retro,planning' is labelled with the name for 'retro'. A
 * click leads back to the prompt pane with the item's description written into the field.
 */
const promptRow = (box: AIBox, item: LibraryPrompt): TemplateResult =>
  html`<button class="qz-row" data-id=${item.id} title=${item.description} @click=${() => box.pickPrompt(item)}>
    ${icon('sparkles')}<span class="qz-clip qz-grow">${item.name}</span><small class="qz-quiet">${categoryName(item.catType.split(',')[0]?.trim() ?? '')}</small>
  </button>`;
