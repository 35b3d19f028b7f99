import { html, nothing, render } from 'lit';
import { searchField } from '#common/widgets/controls.ts';
import { TileGrid, type TileGroup, type TileOptions } from '#common/widgets/lists/TileGrid.ts';
import { openPopover, popoverElement } from '#common/widgets/popover.ts';
import { type Gesture, runGesture } from '#stage/run-gesture.ts';
import type { Stage } from '#stage/Stage.ts';
import { popupBand, spotForProperties } from './placing.ts';

interface Contents<Item> extends Pick<TileOptions<Item>, 'label' | 'name' | 'face' | 'take'> {
  /** The words in the empty search field, such as "Search widgets". */
  readonly search: string;
  readonly className: string;
  /** What is dragged hangs at the pointer until it is let go. */
  carry(item: Item): Gesture;
  groups(search: string): readonly TileGroup<Item>[];
  /** Stands there when nothing is found. */
  nothingFound?(search: string): string;
}

/** All that can be put on a stage, by its categories. A click adds one, and each can be dragged to its place. */
export class TileDrawer<Item, Document> {
  private search = '';
  private element: HTMLElement | undefined;
  private readonly grid: TileGrid<Item>;

  constructor(
    private readonly stage: Stage<Document>,
    /** What the user sees of the board. */
    private readonly holder: HTMLElement,
    private readonly contents: Contents<Item>,
  ) {
    const { label, name, face, take } = contents;
    const press = (event: PointerEvent, item: Item) => runGesture(event, stage.lifetime, () => contents.carry(item));
    this.grid = new TileGrid<Item>({ label, name, face, take, press });
  }

  open(anchor: HTMLElement): void {
    const element = popoverElement(this.contents.label, `qz-tiles-popover ${this.contents.className}`);
    this.element = element;
    element.addEventListener('keydown', (event) => this.passOn(event), { capture: true });
    this.draw();
    if (!openPopover(anchor, element)) return;
    this.place(element);
    this.find('');
    element.querySelector('input')?.focus();
  }

  /** What it offers may be more now. */
  update(): void {
    if (this.element?.isConnected) this.grid.update(this.contents.groups(this.search));
  }

  private draw(): void {
    const { contents, search, element } = this;
    if (!element) return;
    const isEmpty = search.trim() !== '' && contents.groups(search).length === 0;
    render(
      html`<div class="qz-side-tools" @keydown=${(event: KeyboardEvent) => this.press(event)}>${searchField(contents.search, { value: search, write: (search) => this.find(search) })}</div>
        ${isEmpty && contents.nothingFound ? html`<p class="qz-quiet qz-side-tools" role="status">${contents.nothingFound(search)}</p>` : nothing}
        ${this.grid.element}`,
      element,
    );
  }

  private find(search: string): void {
    this.search = search;
    this.draw();
    this.grid.show(this.contents.groups(search));
  }

  /** Escape leaves a search first, and then the drawer. */
  private press(event: KeyboardEvent): void {
    const field = event.target as HTMLInputElement;
    if (event.key !== 'Escape' || !field.value) {
      this.grid.followSearch(event);
      return;
    }
    event.preventDefault();
    event.stopPropagation();
    field.value = '';
    this.find('');
    this.grid.element.focus();
  }

  /** What a click has just added is selected, and its keys go to it: only arrows and the like are about the tiles. */
  private passOn(event: KeyboardEvent): void {
    const { key, code, ctrlKey, metaKey, shiftKey, altKey } = event;
    if (!(event.target as Element).matches('.qz-tile') || !/^([^ ]|Delete|Backspace)$/.test(key)) return;
    const passed = new KeyboardEvent('keydown', { key, code, ctrlKey, metaKey, shiftKey, altKey, cancelable: true });
    if (this.stage.element.dispatchEvent(passed)) return;
    event.preventDefault();
    event.stopPropagation();
  }

  /** Places the drawer beside the drawing: what a click adds there can be seen. */
  private place(element: HTMLElement): void {
    const boxOf = (each: Element) => each.getBoundingClientRect();
    const { view, scene } = this.stage;
    const ground = view.boxInWindow({ ...scene.ground, angle: 0 });
    const kept = [ground, ...Array.from(document.querySelectorAll('.stage-panel'), boxOf)];
    const { x, y } = spotForProperties(ground, boxOf(element), popupBand(boxOf(this.holder)), kept);
    Object.assign(element.style, { positionArea: 'none', margin: '0', left: `${x}px`, top: `${y}px` });
  }
}
