/*
 * Draws the body and the footer of the template store from a `DesignStoreController` and its
 * listing. No state is kept here: each drawing reads the store anew, and clicks, keys and drags go
 * back to the store or the listing as calls. An open preview changes both halves, as the body lays
 * a stage over the listing and the footer turns into steps and a button to use the template. The
 * arrow keys and the arrow buttons share `step`, so both move through the items in the order of
 * the listing.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { ref } from 'lit/directives/ref.js';
import { type IconName, icon } from '#common/icons.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { rows } from '#common/templates.ts';
import { focusWhenShown } from '#common/utils/focus.ts';
import { card } from '#common/widgets/card.ts';
import { choice, searchField } from '#common/widgets/controls.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { pictureIfAny } from '#common/widgets/picture-if-any.ts';
import { tabs } from '#common/widgets/tabs.ts';
import { boardCategories } from '#contract/store.ts';
import { categoryName } from '#subjects/workspaces/create/starts.ts';
import type { DesignStoreController } from './DesignStoreController.ts';
import { type BoardTemplate, frameKinds, frameShapes, selectedFrame, type TemplateShape } from './frame-templates.ts';
import type { TemplateTab } from './TemplateListing.ts';

const tabNames: Record<TemplateTab, string> = { store: 'Quazel templates', team: 'Team templates' };
/**
 * The order of the keys is the order of the rows in the navigation. The preview's way back takes
 * its label from here too.
 */
const categories = { all: 'All templates', ...boardCategories, ...frameKinds };

/** The listing stays beneath a preview, and so keeps its place. */
export function storeBody(store: DesignStoreController): unknown {
  const { listing, preview } = store;
  const search = (text: string) => {
    // Closes the preview first, as the results would otherwise change beneath it.
    store.showPreview();
    listing.search(text, 250);
  };
  const useKey = ({ key, target }: KeyboardEvent) => {
    // Other keys give `undefined` and do nothing. In a field the arrows move the caret, and on a
    // tab they belong to the tabs, so both are left alone.
    const by = { ArrowLeft: -1, ArrowRight: 1 }[key];
    if (by && preview && !(target as Element).matches('input, [role="tab"]')) step(store, by);
  };
  // While a preview is open, `inert` keeps focus and clicks out of the listing, though it is still
  // drawn.
  const content = html`<div class="board-template-listing" ?inert=${preview !== undefined}>
      ${listing.tab === 'store' ? categoryList(store) : nothing}
      <div class="qz-scroll" @scroll=${listing.followScroll}>
        ${shapeChoice(store)}<div class="board-template-grid">${rows(listing.items, (item) => tile(store, item))}</div>${status(store)}
      </div>
    </div>
    ${preview ? stage(store, preview) : nothing}`;
  const chosen = { value: listing.tab, write: (tab: TemplateTab) => store.setTab(tab) };
  // Keys are heard on the wrappers, as they bubble up from the search field and from the preview.
  // Without a session there are no tabs, and a plain panel holds the same content.
  return html`<div class="board-templates" id="qzMindcoveTemplatesModal" @keydown=${useKey}>
    <div class="board-template-search" @keydown=${listing.takeFirst((item) => store.useItem(item))}>${searchField('Search templates', { value: listing.typed, write: search })}</div>
    ${QZ_UserSession.isSignedIn() ? tabs('Templates', chosen, tabNames, content) : html`<div role="tabpanel">${content}</div>`}
  </div>`;
}

export function storeFooter(store: DesignStoreController): unknown {
  const { preview, listing } = store;
  // A preview takes the whole footer. Otherwise the hint names the search, if there is one, and
  // saving is offered only to those signed in.
  if (preview) return previewFooter(store, preview);
  const hint = listing.searchText ? `Results for “${listing.searchText}”` : 'Click a template to add it, or drag it onto the board.';
  const save = html`<button class="qz-btn is-large" @click=${() => store.openSave()}>${icon('plus')}Save board as template</button>`;
  return html`<span class="qz-grow qz-quiet qz-clip board-template-hint" role="status">${hint}</span>${QZ_UserSession.isSignedIn() ? save : nothing}`;
}

function categoryList({ listing }: DesignStoreController): TemplateResult {
  // During a search "All templates" is marked, whatever category was chosen before. That choice
  // stays in `listing.category`, so its mark returns when the search is emptied.
  const current = listing.searchText ? 'all' : listing.category;
  const row = ([id, name]: [string, string]) =>
    html`<button class="qz-row" aria-current=${id === current ? 'page' : nothing} @click=${() => listing.showCategory(id)}>${name}</button>`;
  return html`<nav aria-label="Categories">${Object.entries(categories).map(row)}</nav>`;
}

function tile(store: DesignStoreController, item: BoardTemplate): TemplateResult {
  const isOfTeam = store.listing.tab === 'team';
  const tool = (verb: string, name: IconName, press: () => unknown) =>
    html`<button class="qz-tool is-small" aria-label="${verb} ${item.name}" @click=${press}>${icon(name)}</button>`;
  // Editing needs three things: the store tab, a member of staff, and an item without a `template`
  // of its own.
  const tools = [
    isOfTeam ? tool('Delete', 'trash', () => store.deleteTeamTemplate(item)) : nothing,
    !isOfTeam && store.isStaff && !item.template ? tool('Edit', 'pencil', () => store.openStaffEdit(item)) : nothing,
    tool('Preview', 'eye', () => store.showPreview(item)),
  ];
  const content = { name: item.name, detail: detailOf(store, item), picture: picture(item.thumbnailURL), tools };
  // A press on a tool must not begin a drag. `closest` finds the button even when the press lands
  // on the icon within it.
  const press = (event: PointerEvent) => (event.target as Element).closest('.qz-tool') || store.drag(event, item);
  return html`<div @pointerdown=${press}>${card(content, () => store.useItem(item))}</div>`;
}

/** Among designs, of which there are all shapes. */
function shapeChoice({ listing, editor }: DesignStoreController): unknown {
  if (listing.tab !== 'store' || listing.category !== 'design' || listing.searchText) return nothing;
  // `fits` is taken out and put back, at the end, only if the selected design frame can tell a
  // size for templates. Without such a frame there is nothing to fit.
  const { fits, ...others } = frameShapes;
  const offered = selectedFrame(editor, 'design')?.getTemplateSize?.() ? { ...others, fits } : others;
  const chosen = { value: listing.shape, write: (shape: TemplateShape) => void listing.showShape(shape) };
  return choice('Shape', chosen, offered as typeof frameShapes);
}

/**
 * An item with its own `template` shows its type as it stands. In the team tab it is the author,
 * such as "ada (you)"; elsewhere the name of the first type, so "retro, brainstorm" is shown as
 * the category `retro`.
 */
const detailOf = ({ listing }: DesignStoreController, { author, isOwn, type, template }: BoardTemplate) =>
  template ? type : listing.tab === 'team' ? `${author}${isOwn ? ' (you)' : ''}` : categoryName(type.split(',')[0]?.trim() ?? '');

/** A sign shows where the picture cannot be had. */
function picture(address: string): TemplateResult {
  return html`${pictureIfAny(address)}<span class="board-template-sign">${icon('template', 'large')}</span>`;
}

function status({ listing }: DesignStoreController): unknown {
  const { tab, searchText, items, isFullyLoaded } = listing;
  // The search comes first, as its message fits either tab. The invitation to the team waits until
  // the list is fully loaded and empty; before that `drawFoot` has the say, so that a list still
  // on its way isn't called empty.
  if (searchText) return listing.drawFoot(`Nothing matches “${searchText}”. Try another word.`);
  if (tab === 'store' || items.length > 0 || !isFullyLoaded) return listing.drawFoot('There are no templates here yet');
  const text = 'Use “Save board as template” and everyone in your team sees it here.';
  return emptyState('No team templates yet', { icon: 'template', text });
}

function stage(store: DesignStoreController, item: BoardTemplate): TemplateResult {
  // The negative `tabindex` lets a script focus the section. With focus inside the preview, the
  // arrow keys reach the listener of the body at once.
  return html`<section class="board-template-preview" aria-label="Preview" tabindex="-1" ${ref(focusWhenShown)}>
    <div class="qz-card-picture" @pointerdown=${(event: PointerEvent) => store.drag(event, item)}>${picture(item.imageURL)}</div>
    <div>
      <h3 class="qz-heading">${item.name}</h3>
      <p class="qz-quiet">${detailOf(store, item)}</p>
      <p>${item.description}</p>
    </div>
  </section>`;
}

function previewFooter(store: DesignStoreController, item: BoardTemplate): TemplateResult {
  const { items, tab, searchText, category } = store.listing;
  // Counts from 1 for the reader, so the neighbours are at `place - 1 + by`. For the first item,
  // Previous looks at index -1, finds `undefined` and is disabled. The total covers the items
  // listed so far.
  const place = items.indexOf(item) + 1;
  const back = searchText ? 'Results' : tab === 'team' ? tabNames.team : Reflect.get(categories, category);
  const arrow = (label: string, name: IconName, by: number) =>
    html`<button class="qz-tool" aria-label=${label} ?disabled=${!items[place - 1 + by]} @click=${() => step(store, by)}>${icon(name)}</button>`;
  const steps = html`${arrow('Previous', 'chevron-left', -1)}<span class="qz-quiet">${place} / ${items.length}</span>${arrow('Next', 'chevron-right', 1)}`;
  return html`<button class="qz-btn is-large is-plain" @click=${() => store.showPreview()}>${icon('arrow-left')}${back}</button>
    <span class="qz-grow qz-line board-template-steps">${items.length > 1 ? steps : nothing}</span>
    <button class="qz-btn is-large is-main" @click=${() => store.useItem(item)}>Use template</button>`;
}

function step(store: DesignStoreController, by: number): void {
  const { preview, listing } = store;
  // Stops at both ends, since an index outside the list gives `undefined`. The preview is looked
  // up by identity, so it has to be the very object in `items`.
  const next = preview && listing.items[listing.items.indexOf(preview) + by];
  if (next) store.showPreview(next);
}
