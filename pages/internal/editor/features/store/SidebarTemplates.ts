/*
 * Draws the side panel of store templates and brings a chosen one onto the page. Typing, the
 * category list and scrolling change one listing, which redraws the editor when it has news. A
 * click, Enter or a drop on the canvas meet in importDesignStoreItem, which asks first and then
 * hands the item to the store controller through its currentStoreItem field. Two timers are shared
 * by the handlers, one delaying the search and one the hover picture, and a handler that overtakes
 * a timer clears it.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import type { QZ_StoreTemplate } from '#common/records/stored-components.ts';
import { offersAI } from '#common/utils/ai.ts';
import { dropDown, searchField } from '#common/widgets/controls.ts';
import { confirm } from '#common/widgets/questions.ts';
import { storeCategories } from '#contract/store.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { storeItemPicture } from './cards.ts';
import { StoreTemplateListing } from './StoreTemplateListing.ts';

const categories = { all: 'All Templates', ...storeCategories };

/** The first of these that the name of the palette's pack holds is searched for when the panel first opens. */
const firstTerms = 'sketchy material iphone ios mobile android ipad macos windows tailwind watch chart bootstrap website webapp'.split(' ');
const otherWords: Record<string, string> = { macos: 'mac', chart: 'dashboard' };

/**
 * The order of the terms decides, not their place in the name: "Android Material" gives
 * "material", as that term stands earlier in the list. "MacOS Charts" finds "macos", which is then
 * replaced by "mac". A name with none of the terms, or no name, gives an empty search.
 */
export function getInitListing(packName = ''): string {
  const part = firstTerms.find((term) => packName.toLowerCase().includes(term)) ?? '';
  return otherWords[part] ?? part;
}

const typingPause = 300;
const hoverDelay = 500;

/** The panel with the store's templates. A click imports one, a drag imports it where it is dropped. */
export class SidebarTemplates {
  private readonly listing = new StoreTemplateListing('template', () => this.editor.redraw());
  /**
   * Taken once, when the panel is made; a later change of the palette's pack does not alter it.
   */
  private search = getInitListing(qz_main.componentList?.currentCategoryObj?.name);
  private searchTimeout = 0;
  private hoverTimeout = 0;
  private previewed: QZ_StoreTemplate | undefined;
  /** The browser says that a pointer has come which only rests there, once the question about the template is answered by keyboard. */
  private pressedAt = '';

  constructor(readonly editor: EditorController) {
    void this.listing.restart({ searchText: this.search });
  }

  draw(): unknown {
    const { listing, previewed } = this;
    const category = { value: listing.query.category, write: (key: string) => this.changeDesignerCategoryHandler(key) };
    const openStore = async () => (await this.editor.use('storeController'))?.openStore();
    return html`<div class="qz-side-tools" @keydown=${(event: KeyboardEvent) => this.useKey(event)}>
        ${dropDown<string>('Template category', category, categories)}
        ${searchField('Search templates', { value: this.search, write: (text) => this.type(text) })}
      </div>
      <div class="qz-scroll store-templates" @scroll=${listing.followScroll}>${this.generateEntry()}${listing.items.map((item) => this.item(item))}${listing.status()}</div>
      <div class="qz-packs"><button class="qz-btn qz-grow" @click=${openStore}>${icon('gift')}Open the store</button></div>
      ${previewed ? html`<div class="store-hover qz-card-picture">${storeItemPicture(previewed, previewed.imageURL)}</div>` : nothing}`;
  }

  changeDesignerCategoryHandler(category: string): void {
    // A search still waiting for its pause would otherwise list a second time after this restart.
    clearTimeout(this.searchTimeout);
    this.search = '';
    void this.listing.restart({ category, searchText: '' });
  }

  handleSearchChange(): Promise<void> {
    // Enter can get here before the pause is over, so the waiting timer is dropped. The promise
    // lets useKey wait for the new items.
    clearTimeout(this.searchTimeout);
    return this.listing.restart({ searchText: this.search.trim() });
  }

  async importDesignStoreItem(item: QZ_StoreTemplate, x?: number, y?: number): Promise<void> {
    // Takes the hover picture away, or stops one that is due, before the question appears.
    this.preview();
    if (!(await confirm('Do you want to import this design?', { action: 'Import' }))) return;
    const store = await this.editor.use('storeController');
    if (!store) return;
    // The import reads the item from this field, so it has to be set before the call. A click
    // passes no coordinates, a drop passes both.
    store.currentStoreItem = item;
    await store.importTemplateHandler(null, x, y);
  }

  /** What the store lacks can be asked for. */
  private generateEntry(): unknown {
    const { editor } = this;
    const words = this.search.trim();
    if (!words || !editor.hasFeature('hvoController') || !offersAI()) return nothing;
    const generate = async () => (await editor.use('hvoController'))?.openWithPrompt(`Generate wireframe of ${words}`);
    return html`<button class="qz-btn" id="qzSidebarTemplateItemListGenerate" @click=${generate}>
      ${icon('sparkles')}<span class="qz-clip">Generate “${words}”</span>
    </button>`;
  }

  private type(text: string): void {
    this.search = text;
    clearTimeout(this.searchTimeout);
    this.searchTimeout = window.setTimeout(() => this.handleSearchChange(), typingPause);
  }

  /** Enter uses the first match of what is typed. */
  private async useKey(event: KeyboardEvent): Promise<void> {
    this.preview();
    if (event.key !== 'Enter' || !(event.target instanceof HTMLInputElement) || !this.search.trim()) return;
    event.preventDefault();
    // Enter may come within the typing pause. If "login" is typed and Enter follows after 100 ms,
    // the listing still holds the older text, and its first item would be the wrong one; so the
    // search runs now and is awaited.
    if (this.listing.query.searchText !== this.search.trim()) await this.handleSearchChange();
    const [first] = this.listing.items;
    if (first) await this.importDesignStoreItem(first);
  }

  private item(item: QZ_StoreTemplate): unknown {
    return html`<button
      class="store-template"
      draggable="true"
      @click=${(event: MouseEvent) => {
        this.pressedAt = placeOf(event);
        void this.importDesignStoreItem(item);
      }}
      @dragstart=${(event: DragEvent) => this.drag(event, item)}
      @pointerenter=${(event: PointerEvent) => placeOf(event) !== this.pressedAt && this.preview(item)}
      @pointerleave=${() => this.preview()}
    >
      <span class="qz-card-picture">${storeItemPicture(item, item.thumbnailURL)}</span><span class="qz-clip">${item.name}</span>
    </button>`;
  }

  /**
   * Without an item it hides the picture at once. With one it hides the old picture and shows the
   * new after 500 ms, and a further call in that time cancels it, so sweeping over the cards shows
   * nothing.
   */
  private preview(item?: QZ_StoreTemplate): void {
    const show = (previewed?: QZ_StoreTemplate) => {
      // Hiding is asked for on key presses and pointer moves alike, so a redraw is requested only
      // when the shown item differs.
      if (previewed !== this.previewed) this.editor.redraw();
      this.previewed = previewed;
    };
    clearTimeout(this.hoverTimeout);
    show();
    if (item) this.hoverTimeout = window.setTimeout(() => show(item), hoverDelay);
  }

  private drag({ currentTarget }: DragEvent, item: QZ_StoreTemplate): void {
    const { canvas } = this.editor;
    // The canvas listens for the length of one drag. Aborting at its end removes the three
    // listeners together; left in place, they would import this item again on a later drop.
    const end = new AbortController();
    const { signal } = end;
    const drop = (event: DragEvent) => {
      const { x, y } = canvas.toPage(event, this.editor.SCALE);
      event.preventDefault();
      // Whole page coordinates, not below zero: a drop at -12.4, 80.6 imports at 0, 81.
      void this.importDesignStoreItem(item, Math.max(0, Math.round(x)), Math.max(0, Math.round(y)));
    };
    this.preview();
    // Browsers allow a drop only where dragover has been cancelled.
    canvas.holder.addEventListener('dragover', (event) => event.preventDefault(), { signal });
    canvas.holder.addEventListener('drop', drop, { signal });
    currentTarget?.addEventListener('dragend', () => end.abort(), { signal });
  }
}

/**
 * One string such as "120 48" lets two places be compared with ===. The empty start value of
 * pressedAt equals none of them.
 */
const placeOf = ({ clientX, clientY }: MouseEvent) => `${clientX} ${clientY}`;

declare global {
  interface QZ_Main {
    sidebarTemplatesController?: SidebarTemplates;
  }
}
