/*
 * Renders the palette with lit into one lasting element, from state that the list holds. What the
 * user does changes the list or hands it an item to load or add, and renderNow then picks between
 * a failure, a skeleton, an empty state, the groups and the search results. The view itself keeps
 * little: scroll positions, miniatures, and a click that may still turn into a double click.
 */
import { html, nothing, render, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { keyName } from '#common/utils/key-name.ts';
import { ctrl, searchByKey } from '#common/utils/platform.ts';
import { onSingleClick } from '#common/utils/single-click.ts';
import { leaveControl } from '#common/widgets/canvas-focus.ts';
import { searchField } from '#common/widgets/controls.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { panelSection } from '#common/widgets/fields/section.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { skeleton } from '#common/widgets/progress.ts';
import { runGesture } from '#stage/run-gesture.ts';
import { startPlacing } from '../../canvas/input/start-placing.ts';
import type { QZ_ComponentItem } from '../../components/base/family.ts';
import { fidelitySwitch } from '../../window/fidelity-switch.ts';
import type { ComponentList } from './ComponentList.ts';
import { previewOnHover } from './hover-preview.ts';
import { packChooser, recentPackBar } from './pack-bar.ts';

/** Draws the palette: the items of a category in their groups, or as the search has found them. */
export class PaletteView {
  readonly element = Object.assign(document.createElement('div'), { className: 'palette' });
  /** The one whose categories are shown. */
  project: QZ_Project | null = null;
  /**
   * The category whose items were drawn last. It lags behind currentCategory while groups is null,
   * which tells renderNow that a scroll position is still to be restored.
   */
  private shown = 'featured';
  private click?: AbortController;
  /** The scroll position of each category. */
  private readonly scrolled = new Map<string, number>();
  private readonly miniatures = new WeakMap<QZ_ComponentItem, HTMLElement>();

  constructor(private readonly list: ComponentList) {
    this.element.addEventListener('keydown', (event) => this.useKey(event));
    this.renderNow();
  }

  renderNow(): void {
    const { list, scrolled } = this;
    const { currentCategory, groups } = list;
    this.project = list.editor.projectObj;
    // Has to compare before the next line updates shown, and waits a frame so that the new items
    // are in place and the area can scroll that far. Going from featured to a fetched pack, the
    // render with null groups schedules nothing; the one with the pack's items does.
    if (groups && this.shown !== currentCategory) requestAnimationFrame(() => this.restorePlace());
    if (groups) this.shown = currentCategory;
    const search = { value: list.search, write: (text: string) => list.searchComponentHandler(text) };
    // While groups is null, scrolling is ignored, or the skeleton would overwrite the place kept
    // for the category that is being fetched.
    const keepPlace = ({ currentTarget }: Event) => list.groups && scrolled.set(list.currentCategory, (currentTarget as Element).scrollTop);
    render(
      html`<div class="qz-side-tools">
          ${packChooser(list)}
          ${qz_main.IDEAMODE || !['featured', 'qzofflineform'].includes(currentCategory) ? nothing : fidelitySwitch(list.editor, true)}
          ${searchField('Search elements', search, qz_main.IDEAMODE ? {} : { shortcut: ctrl('K'), ...searchByKey() })}
        </div>
        <div class="qz-scroll" @scroll=${keepPlace}>${this.content()}</div>
        ${recentPackBar(list)}`,
      this.element,
    );
  }

  /** An element that comes back to the window has lost its scroll position. */
  restorePlace(): void {
    this.element.querySelector('.qz-scroll')?.scrollTo({ top: this.scrolled.get(this.list.currentCategory) ?? 0, behavior: 'instant' });
  }

  private content(): unknown {
    const { problem, groups, compArray, search, found, currentCategory } = this.list;
    const again = html`<button class="qz-btn" @click=${() => this.list.addComponents(currentCategory)}>Try again</button>`;
    // A failed fetch of another category leaves groups null, so the problem has to be tested
    // first; otherwise the skeleton would stay.
    if (problem) return emptyState('The components could not be fetched', { icon: 'wifi-off', text: problem, actions: again });
    if (!groups) return html`<div class="palette-text">${skeleton()}</div>`;
    // Only a blank search ends here: with a text, found can still offer built-in items for an
    // empty category.
    if (!search.trim() && compArray.length === 0) return emptyState('No saved components', { icon: 'components', text: saving });
    if (!search.trim()) return this.groups(groups);
    return found.length > 0 ? this.grid(found) : html`<p class="palette-text qz-quiet">No element is called “${search.trim()}”.</p>`;
  }

  private groups(groups: NonNullable<ComponentList['groups']>): unknown {
    const { openGroups } = this.list;
    const all = Object.entries(groups);
    // A lone group, such as "Saved" of a pack without filters, is drawn without a heading, whether
    // openGroups has it or not.
    if (all.length === 1) return this.grid(this.list.compArray);
    const isOpen = (name: string) => ({
      value: openGroups.has(name),
      write: (opens: boolean) => {
        if (opens) openGroups.add(name);
        else openGroups.delete(name);
        this.list.redraw();
      },
    });
    // A closed group gets no buttons at all, so useKey steps over it.
    return all.map(([name, items]) => panelSection(name, isOpen(name), openGroups.has(name) ? this.grid(items) : nothing));
  }

  private grid(items: readonly QZ_ComponentItem[]): TemplateResult {
    const draw = (item: QZ_ComponentItem, index: number) => this.item(item, index === 0);
    // The key pairs packid with n, so an equal n in two packs stays apart and a button follows its
    // item when a search reorders the list.
    return html`<div class="qz-palette">${repeat(items, ({ n, packid }) => `${packid} ${n}`, draw)}</div>`;
  }

  /** The Tab key stops at the first item of a group, and arrow keys go on from there. */
  private item(item: QZ_ComponentItem, isTabStop: boolean): TemplateResult {
    const { list } = this;
    const { editor } = list;
    const press = (event: PointerEvent) => {
      if (event.button === 0 && editor.isHandlingPointer) runGesture(event, editor.lifetime, () => startPlacing(editor, list.load(item)));
    };
    const isSymbol = item.pack && item.packid === editor.projectObj?.id;
    const add = (event: MouseEvent) => {
      const { currentTarget, detail } = event;
      leaveControl(currentTarget);
      // The detail of a click is 0 from the keyboard, 1 for a first click and 2 for the second. An
      // ordinary item is added at 0 or 1 and ignores 2. A symbol is added at once at 0 and waits
      // at 1; at 2 this abort ends that wait, so that the symbol is edited without being added
      // too.
      this.click?.abort();
      // A double click adds one, or edits a symbol.
      if (detail === 0 || (detail === 1 && !isSymbol)) void list.addItem(item);
      else if (detail === 1) this.click = onSingleClick(event, () => list.addItem(item));
      else if (isSymbol) void list.withPacks((packs) => packs.openSymbolEditor(item.n));
    };
    const menu = (event: MouseEvent) => {
      if (!item.pack) return;
      event.preventDefault();
      void list.withPacks((packs) => openMenu(event, packs.actionsOf(item)));
    };
    return html`<button
      id="qzComponentItem_${item.n}"
      class="qz-element"
      tabindex=${isTabStop ? 0 : -1}
      @pointerdown=${press}
      @pointerenter=${(event: PointerEvent) => previewOnHover(event, () => list.load(item), list.keyOf(item))}
      @click=${add}
      @contextmenu=${menu}
    >
      ${item.pack ? this.miniatureOf(item) : list.drawingOf(item)}<span class="qz-clip">${item.l}</span>
    </button>`;
  }

  /** Handles the keys: Enter in the search field adds the best match, and the arrow goes down to the items. */
  private useKey(event: KeyboardEvent): void {
    const items = [...this.element.querySelectorAll<HTMLElement>('.qz-element')];
    const at = items.indexOf(event.target as HTMLElement);
    const isSearch = event.target instanceof HTMLInputElement;
    const steps: Record<string, number> = isSearch ? { ArrowDown: 1 } : { ArrowRight: 1, ArrowLeft: -1, ArrowDown: 2, ArrowUp: -2 };
    const step = steps[event.key];
    if (isSearch && event.key === 'Enter') {
      // What it adds may take the focus at once, and would get a line of this key.
      event.preventDefault();
      this.list.addComponentHandler();
    }
    if (isSearch && keyName(event) === 'Ctrl+k') {
      event.preventDefault();
      event.target.select();
    }
    if (!step || (at === -1 && !isSearch)) return;
    event.preventDefault();
    event.stopPropagation();
    // From the search field at is -1, so a step of 1 leads to item 0. ArrowUp on item 1 gives -1
    // and returns to the field. Past the last item there is nothing to focus, and the focus stays.
    const next = at + step < 0 ? this.element.querySelector('input') : items[at + step];
    next?.focus();
  }

  private miniatureOf(item: QZ_ComponentItem): HTMLElement {
    // Keeping the element spares a new pictureOf at each redraw, and the WeakMap lets it go
    // together with its item.
    const element = this.miniatures.get(item) ?? this.list.pictureOf(item);
    this.miniatures.set(item, element);
    return element;
  }
}

const saving = 'Select something on the page, and choose “Save as Component” in its menu.';
