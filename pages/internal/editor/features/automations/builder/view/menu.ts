/*
 * Draws the open menu as a dialog with a pane and a foot, where the pane holds a head, an optional
 * form and the rows. The menu object holds the state: the open part, the pane, the search text and
 * the number of the marked row. Keys and clicks call its methods, and choices go through inMenu so
 * that the focus returns to the sentence when the menu closes. Focus, scrolling and closing from
 * outside are handled directly on the page's elements.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { live } from 'lit/directives/live.js';
import { ref } from 'lit/directives/ref.js';
import { icon } from '#common/icons.ts';
import { checkBox } from '#common/widgets/controls.ts';
import { readApp } from '#contract/automations/source.ts';
import { zapier } from '../../view/texts.ts';
import type { MenuContent, MenuGroup, MenuRow } from '../menu/MenuContent.ts';
import type { PartMenu } from '../PartMenu.ts';
import { formView } from './forms.ts';
import { inMenu } from './in-menu.ts';
import { menuPicture } from './pictures.ts';
import { valueIn } from './value-in.ts';

/** The open menu, beneath its part of the sentence. */
export function menuView(menu: PartMenu): unknown {
  const { part, state } = menu;
  if (!part) return nothing;
  const { content } = menu;
  // A change of part, pane or depth of picking makes a new key, so the pane is rebuilt and the
  // focus set anew. A search does not change it, so the input stays in place while typing. An
  // absent depth becomes null, as in ["when","root",null].
  const pane = JSON.stringify([part, state.pane, state.pick?.parents.length]);
  return html`<div class="builder-menu" role="dialog" aria-label=${content.title} @keydown=${(event: KeyboardEvent) => useKey(menu, event)} ${ref((element) => element && closeFromOutside(menu, element))}>
    ${keyed(pane, html`<div class="builder-pane" ${ref(startInside)}>${head(menu, content)}${formView(menu, content)}${rowsView(menu, content)}</div>`)}
    ${foot(menu, content)}
  </div>`;
}

/** The focus goes to the first field, once the pane is in the page. */
function startInside(pane?: Element): void {
  // Lit also calls a ref with undefined when the element goes away.
  if (!(pane instanceof HTMLElement)) return;
  queueMicrotask(() => {
    const find = (what: string) => pane.querySelector<HTMLElement>(what);
    // A field marked invalid comes first, then the first field that is no checkbox, then the rows
    // or a button.
    const field = find('[aria-invalid="true"]') ?? find('input:not([type=checkbox]), select, textarea') ?? find('.builder-rows, button');
    field?.focus({ preventScroll: true });
    pane.scrollIntoView({ block: 'nearest' });
  });
}

/**
 * The ref callback in menuView is a new function at each render, so lit runs it again each time.
 * This set keeps that from adding another listener for the same element, and holds it weakly so
 * that a closed menu can be freed.
 */
const followed = new WeakSet<Element>();

function closeFromOutside(menu: PartMenu, element: Element): void {
  if (followed.has(element)) return;
  followed.add(element);
  // Listens in the capture phase, so a handler that stops the event further down cannot hide the
  // press. After the menu has left the page, the next press removes the listener; the same "true"
  // is needed there to match it. Dialogs and popovers do not count as outside.
  const press = ({ target }: Event) => {
    if (!element.isConnected) return document.removeEventListener('pointerdown', press, true);
    // The part of the sentence that has opened the menu also closes it.
    if (target instanceof Element && !element.contains(target) && !target.closest('[data-slot], dialog, [popover]')) menu.close();
  };
  document.addEventListener('pointerdown', press, true);
}

function useKey(menu: PartMenu, event: KeyboardEvent): void {
  // Keeps keys pressed in the menu from reaching handlers further up the page.
  event.stopPropagation();
  const { key } = event;
  if (key === 'Escape') {
    event.preventDefault();
    return void inMenu(menu, () => menu.back());
  }
  const target = event.target as Element;
  // Arrows and Enter steer the rows when pressed on a row, the list or the search field. In the
  // fields of a form they keep their usual meaning, such as a new line in a textarea.
  const isOwn = target.matches('.builder-row, .builder-rows') || target.closest('.builder-search');
  if (!isOwn) return;
  // Gives 1 for down, -1 for up and undefined for other keys, so from here on no step means Enter.
  const step = ({ ArrowDown: 1, ArrowUp: -1 } as const)[key as 'ArrowDown'];
  if (!step && key !== 'Enter') return;
  event.preventDefault();
  // A key that is held would also choose in the next menu.
  if (!step && event.repeat) return;
  if (!step) return void inMenu(menu, () => menu.choose());
  menu.mark(step);
  // The list is taken now because currentTarget is gone after the event. Scrolling waits a frame,
  // since the new mark gets its class when the menu is drawn again.
  const list = (event.currentTarget as Element).querySelector('.builder-rows');
  requestAnimationFrame(() => list?.querySelector('.is-marked')?.scrollIntoView({ block: 'nearest' }));
}

function head(menu: PartMenu, { title, picture, placeholder }: MenuContent): TemplateResult {
  // The first pane has no way back, and its search field takes the place of the title.
  const isRoot = menu.state.pane === 'root';
  // A new search starts again at row 0, since the old number could point at another row or past
  // the end.
  const search =
    placeholder &&
    html`<label class="qz-field builder-search">${icon('search')}<input type="search" aria-activedescendant="builderRow${menu.state.marked}" aria-label=${placeholder} placeholder=${placeholder} .value=${live(menu.state.search)} @input=${(event: Event) => menu.set({ search: valueIn(event), marked: 0 })} /></label>`;
  if (isRoot) return html`${search || html`<b class="builder-menu-title">${title}</b>`}`;
  return html`<div class="qz-line builder-menu-title">
      <button class="qz-tool" aria-label="Back" @click=${() => menu.back()}>${icon('arrow-left')}</button>
      ${picture ? menuPicture(picture) : nothing}<b class="qz-grow qz-clip">${title}</b>
    </div>${search}`;
}

function rowsView(menu: PartMenu, { groups, isLoading, problem, form, hasMoreApps }: MenuContent): unknown {
  // A full form stands alone when there are no rows, while the space choice is a filter above them
  // and leaves the list and its hints in place.
  const hasForm = form !== undefined && form !== 'space';
  if (hasForm && groups.length === 0) return nothing;
  const search = menu.state.search.trim();
  const none = search ? `Nothing matches “${search}”` : 'Nothing here yet';
  // Counts on across the groups, so one number in the state can mark a row: groups of 3 and 2 rows
  // get 0 to 2 and 3 to 4. The groups must be drawn in order for this to hold.
  let index = 0;
  const group = ({ heading, help, rows }: MenuGroup) => html`<div role="group" aria-label=${heading ?? nothing}>
    ${heading ? html`<p class="builder-group">${heading}</p>` : nothing}${help ? html`<p class="builder-group is-help">${help}</p>` : nothing}${rows.map((row) => rowView(menu, row, index++))}
  </div>`;
  return html`<div class="builder-rows qz-scroll" tabindex="-1">
    ${isLoading ? html`<p class="builder-hint" role="status"><i class="qz-spinner"></i>Getting the list…</p>` : nothing}
    ${problem ? html`<p class="builder-hint qz-error" role="alert">${problem}</p>` : nothing}
    ${groups.map(group)}
    ${groups.length === 0 && !isLoading && !problem ? html`<p class="builder-hint">${none}</p>` : nothing}
    ${hasMoreApps ? html`<p class="builder-hint">App not here? Zapier connects thousands more to Quazel. <a class="qz-link" href=${zapier} target="_blank" rel="noopener noreferrer">Open Zapier</a></p>` : nothing}
  </div>`;
}

function rowView(menu: PartMenu, row: MenuRow, index: number): TemplateResult {
  const { label, sub, picture, isSelected = false, isDisabled = false, note, isConnected, isDeeper, flow } = row;
  // A disabled row is not highlighted even when the mark is on its number.
  const isMarked = menu.state.marked === index && !isDisabled;
  const right = note
    ? html`<span class="qz-quiet">${note}</span>`
    : isConnected
      ? html`<i class="builder-dot" title="Connected"></i>`
      : nothing;
  // The second click of a double click has a detail of 2 and is ignored, as the first may already
  // have opened another list under the pointer. The id is the one that the search field's
  // aria-activedescendant refers to.
  return html`<button id="builderRow${index}" class="builder-row ${isMarked ? 'is-marked' : ''}" tabindex="-1" aria-current=${isSelected} aria-disabled=${isDisabled} @click=${({ detail }: MouseEvent) => detail < 2 && inMenu(menu, () => menu.choose(row))}>
    ${menuPicture(picture)}
    <span class="qz-grow"><span>${label}</span>${sub ? html`<small>${sub}</small>` : nothing}${flow ? flowView(flow) : nothing}</span>
    ${right}${isSelected ? icon('check') : nothing}${isDeeper ? icon('chevron-right') : nothing}
  </button>`;
}

const flowView = ({ steps, cost }: NonNullable<MenuRow['flow']>): TemplateResult =>
  html`<span class="builder-flow">${steps.map(({ label, isAI }, at) => [at > 0 ? icon('arrow-right') : nothing, html`<span class="qz-tag ${isAI ? 'is-ai' : ''}">${isAI ? icon('sparkles') : nothing}${label}</span>`])}<span class=${cost === 'No credits' ? 'is-free' : ''}>${cost}</span></span>`;

function foot(menu: PartMenu, { offersNotices, form, hasMoreApps }: MenuContent): TemplateResult {
  if (form && form !== 'space') return html``;
  const { builder, copy } = menu;
  // Notices count as on unless they were set to false, so an automation without the setting shows
  // a ticked box.
  const notify = { value: copy.make.notify !== false, write: (notify: boolean) => builder.changeMake({ notify }) };
  if (offersNotices)
    return html`<footer class="builder-menu-foot">${checkBox('Notify me', notify)}<span>When it makes a board</span></footer>`;
  // Names what Escape does in this pane.
  const away = menu.state.pane === 'root' ? 'close' : 'back';
  const { around, part } = menu;
  // The link to a single app is offered for the two parts that deal with the app being read.
  // Without an app, showApps is called with no id, and the label speaks of apps in general.
  const app = part === 'read' || part === 'when' ? readApp(copy, around.catalogue) : undefined;
  const link = (label: string, id?: string) => html`<button class="qz-link" @click=${() => around.showApps?.(id)}>${label}</button>`;
  return html`<footer class="builder-menu-foot">
    ${app ? link('See everything it can do', app.id) : hasMoreApps ? link('Manage apps') : nothing}
    <span class="qz-grow"></span><span><kbd class="qz-key">↑↓</kbd> move <kbd class="qz-key">Enter</kbd> pick <kbd class="qz-key">Esc</kbd> ${away}</span>
  </footer>`;
}
