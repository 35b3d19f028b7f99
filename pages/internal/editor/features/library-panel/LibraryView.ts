/*
 * Draws the library panel from the state of its browser, and hands what the user does back to the
 * browser or the panel. Each renderNow renders the head and content first and then fills the grid,
 * a lasting element that the template only puts in its place. The number of the listing tells a
 * new list from one that has grown. Items leave through take, which also looks after the keys and
 * the focus until they have arrived.
 */
import { html, nothing, render } from 'lit';
import { icon } from '#common/icons.ts';
import { problemText } from '#common/problems.ts';
import type { Point } from '#common/utils/geometry.ts';
import { leaveControl } from '#common/widgets/canvas-focus.ts';
import { checkBox, searchField, toolButton } from '#common/widgets/controls.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { focusByArrow } from '#common/widgets/lists/arrow-keys.ts';
import { TileGrid, type TileGroup } from '#common/widgets/lists/TileGrid.ts';
import { skeleton } from '#common/widgets/progress.ts';
import type { LibraryItem } from '../../components/library/LibraryProvider.ts';
import { type Follower, followers, type Redrawable } from '../../model/render-queue.ts';
import { choosePack, packPicture, packSign } from './choose-pack.ts';
import { openFrameList } from './frame-list.ts';
import { drawnPicture, followMotion } from './motion.ts';
import { placePanel } from './place-panel.ts';
import type { QZ_FramePaletteController } from './QZ_FramePaletteController.ts';
import { templatesTabId } from './templates-tab.ts';

/** Draws the library panel. */
export class LibraryView implements Redrawable {
  readonly element = Object.assign(document.createElement('aside'), {
    id: 'qzFramePalettePanel',
    className: 'qz-float library-panel',
    ariaLabel: 'Library',
  });
  private readonly grid: TileGrid<LibraryItem>;
  /**
   * The browser counts from 0, so the first drawing is taken for a new listing.
   */
  private listing = -1;
  /** What has been clicked and is not in the frame yet. */
  private arriving = 0;

  constructor(private readonly panel: QZ_FramePaletteController) {
    const { editor, browser } = panel;
    this.element.dataset.stage = '';
    this.grid = new TileGrid({
      label: 'What can go into the frame',
      name: ({ label }) => label,
      face: (item) => this.face(item),
      take: (item) => this.take(item),
      press: (event, item) => panel.press(event, item),
      tool: (item) =>
        browser.tab.staff
          ? html`<button class="qz-btn" title="Edit name, category, group and tags" @click=${() => panel.curate(item)}>Edit</button>`
          : '',
      // May be called freely: fetchMore does nothing while a page is on its way or when there is
      // no next one.
      nearEnd: () => void browser.fetchMore(),
    });
    followMotion(this.grid.element);
    // While an item is on its way, keys pressed in the grid do not bubble to handlers further up.
    // Listeners on the grid itself still hear them.
    this.grid.element.addEventListener('keydown', (event) => this.arriving > 0 && event.stopPropagation());
    addEventListener('resize', () => panel.isFloating && placePanel(this.element), { signal: editor.lifetime });
    // The frame may get another name.
    let title = '';
    const follower: Follower = {
      // A getter, because the panel may turn to another frame, and the list has to name the
      // present one.
      get followed() {
        return panel.comp ? [panel.comp] : [];
      },
      renderNow() {
        // The frame reports other changes as well, and only a new title is worth a redraw.
        if (panel.title !== title) panel.redraw();
        title = panel.title;
      },
    };
    followers.add(follower);
    editor.lifetime.addEventListener('abort', () => followers.delete(follower));
  }

  renderNow(): void {
    const { panel } = this;
    const { browser } = panel;
    render(
      [this.head(), panel.comp && !panel.awaited ? this.content() : html`<div class="qz-tiles-note">${skeleton()}</div>`],
      this.element,
    );
    if (panel.isFloating) placePanel(this.element);
    // Further items from fetchMore keep the listing number, so the grid is updated in place. A new
    // request or a search raises it, and the grid then shows from the beginning with its folds set
    // anew.
    if (this.listing === browser.listing) this.grid.update(this.groups());
    else this.grid.show(this.groups(), this.folded());
    this.listing = browser.listing;
  }

  /**
   * Brings an item into the frame. After a click or a drag the keys belong to what has come: before that they would move or delete the
   * frame.
   */
  async take(item: LibraryItem, at?: Readonly<Point>): Promise<void> {
    const { activeElement } = document;
    this.arriving++;
    await this.panel.take(item, at);
    this.arriving--;
    // The focus leaves only if it is still on the same element in the grid. A user who has gone on
    // to the search field meanwhile keeps the focus there.
    if (activeElement && activeElement === document.activeElement && this.grid.element.contains(activeElement)) leaveControl(activeElement);
  }

  private head(): unknown {
    const { panel } = this;
    return html`<header class="qz-side-head">
      <span class="qz-tag">Library</span>
      <button
        class="qz-btn is-plain library-title"
        title="Jump to another frame on this board"
        aria-haspopup="dialog"
        @click=${({ currentTarget }: Event) => openFrameList(panel, currentTarget as HTMLElement)}
      >
        <span class="qz-clip">${panel.title}</span>${icon('chevron-down')}
      </button>
      ${toolButton('Hide library', 'x', () => panel.close())}
    </header>`;
  }

  private content(): unknown {
    const { browser } = this.panel;
    const { tab, tabs, search, searchesAll } = browser;
    // A group that is alone has no head to fold it by.
    const hasFolds = this.groups().length > 1;
    return html`${tabs.length > 1 ? this.tabRow() : nothing}
      <div class="qz-side-tools" @keydown=${(event: KeyboardEvent) => this.useKey(event)}>
        ${tab.packs.length > 1 ? this.packRow() : nothing}
        <div class="library-search">
          ${searchField(tab.searchPlaceholder ?? 'Search', { value: search, write: (text) => browser.type(text) })}
          ${hasFolds ? toolButton('Open or close all groups', 'fold', () => this.grid.toggleGroups()) : nothing}
        </div>
        ${tab.searchServer ? checkBox('Search all packs', { value: searchesAll, write: (isAll) => browser.searchAll(isAll) }) : nothing}
      </div>
      ${this.note()}${this.grid.element}
      ${tab.canSubmit ? html`<button class="qz-btn library-submit" @click=${() => this.panel.curate()}>Submit this frame as a template</button>` : nothing}
      <p class="library-hint">Drag onto the frame · click to place inside</p>`;
  }

  private tabRow(): unknown {
    const { browser } = this.panel;
    // Only the chosen tab can be reached with the Tab key; the arrow keys lead to the others.
    const tab = ({ id, label }: { id: string; label: string }) =>
      html`<button role="tab" aria-selected=${browser.tab.id === id} tabindex=${browser.tab.id === id ? 0 : -1} @click=${() => browser.chooseTab(id)}>
        ${label || id}
      </button>`;
    // An arrow key chooses a tab as well as focusing it, through the click on the tab that
    // focusByArrow returns.
    return html`<div class="qz-tabs" role="tablist" aria-label="Library" @keydown=${(event: KeyboardEvent) => focusByArrow(event)?.click()}>
      ${browser.tabs.map(tab)}
    </div>`;
  }

  private packRow(): unknown {
    const { browser } = this.panel;
    const { shownPack, pack, tab } = browser;
    // Once a pack is chosen, the user can type a search in it straight away.
    const open = ({ currentTarget }: Event) => choosePack(currentTarget as HTMLElement, browser, () => this.focusSearch());
    return html`<button class="qz-field library-pack" aria-label="Pack" title=${tab.packHint ?? nothing} aria-haspopup="dialog" @click=${open}>
      ${shownPack ? packSign(shownPack) : nothing}
      <span class="qz-grow qz-clip">${shownPack?.name ?? pack}${tab.packHint ? html`<small>${tab.packHint}</small>` : nothing}</span>${icon('chevron-down')}
    </button>`;
  }

  private note(): unknown {
    const { browser, config } = this.panel;
    const { items, problem, search, pack } = browser;
    const again = html`<button class="qz-btn" @click=${browser.retry}>Try again</button>`;
    // Comes before the check for items: a failed first request leaves none, and would otherwise
    // look as if it were still loading. When only a further page fails, this stands above the
    // tiles that are already there.
    if (problem) return emptyState('This could not be fetched', { icon: 'wifi-off', text: problemText(problem), actions: again });
    if (!items) return html`<div class="qz-tiles-note">${skeleton()}</div>`;
    // Asks for groups and not for items, since a search by name can leave none of the items that
    // were fetched.
    if (browser.groups.length > 0) return nothing;
    const empty = pack === config?.usedPack ? 'What you add most often comes here.' : 'This pack is empty.';
    return html`<p class="qz-tiles-note" role="status">${search.trim() ? `Nothing is called “${search.trim()}”.` : empty}</p>`;
  }

  /** Escape leaves a search first, and then the panel. */
  private useKey(event: KeyboardEvent): void {
    const { browser, config } = this.panel;
    const isSearch = event.target instanceof HTMLInputElement && event.target.type === 'search';
    // The last letters may still be waiting for the typing pause. Searching now makes the key act
    // on what they find, and not on the list before them.
    if (isSearch && (event.key === 'Enter' || event.key === 'ArrowDown')) browser.findNow();
    if (isSearch && event.key === 'Enter') {
      event.preventDefault();
      if (config?.enterAddsFirst) browser.takeFirst();
    } else if (isSearch && event.key === 'Escape' && browser.search) {
      // The first Escape only empties the field. At the next one the search is empty, so the key
      // goes on to the grid.
      event.preventDefault();
      browser.type('');
    } else this.grid.followSearch(event);
  }

  private focusSearch(): void {
    this.element.querySelector<HTMLElement>('input[type="search"]')?.focus();
  }

  /**
   * Also sets the picture height and a class on the grid, so it has to run whenever the tile or
   * the tab may have changed; renderNow sees to that.
   */
  private groups(): TileGroup<LibraryItem>[] {
    const { browser } = this.panel;
    const { size, hasCaption } = browser.tile;
    // What the tile leaves for the picture: a height of 128 gives 100px with a caption and 120px
    // without.
    this.grid.element.style.setProperty('--picture', `${size[1] - (hasCaption ? 28 : 8)}px`);
    this.grid.element.classList.toggle('has-pages', browser.tab.id === templatesTabId);
    const { groups } = browser;
    // One group alone needs no head.
    return groups.map(({ title, items }) => ({ ...(groups.length > 1 && title && { title }), items, size }));
  }

  private folded(): string[] {
    const { tab, search } = this.panel.browser;
    // Groups A, B and C give B and C, so only A starts open. During a search nothing is folded, or
    // matches would be hidden. A group without a title is passed over, as folds go by title.
    return tab.opensFirstGroup && !search.trim() ? this.groups().flatMap(({ title }, index) => (index > 0 && title) || []) : [];
  }

  private face({ thumb, thumbMotion, drawMotion, label, payload }: LibraryItem): unknown {
    const { browser, provider } = this.panel;
    const { hasCaption } = browser.tile;
    // A thumb that begins with "<" is drawn as markup, and other text goes to packPicture. An
    // empty one leaves the face to the provider, if it can draw one.
    const picture = thumb.startsWith('<')
      ? drawnPicture(thumb, drawMotion)
      : thumb
        ? packPicture(thumb, thumbMotion)
        : provider?.face?.(payload);
    return html`${picture}${hasCaption ? html`<span class="qz-clip">${label}</span>` : nothing}`;
  }
}
