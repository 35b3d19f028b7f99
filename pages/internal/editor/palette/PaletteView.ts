import { html, nothing, render, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { leaveControl } from '../../common/widgets/canvas-focus.ts';
import { searchField } from '../../common/widgets/controls.ts';
import { panelSection } from '../../common/widgets/section.ts';
import { runGesture } from '../frames/run-gesture.ts';
import type { ComponentList } from './ComponentList.ts';
import type { QZ_ComponentItem } from './catalogue.ts';
import { startPlacing } from './start-placing.ts';

/** Draws the palette: the search field, and the items in their groups or as the search has found them. */
export class PaletteView {
  readonly element = Object.assign(document.createElement('div'), { className: 'palette' });

  constructor(private readonly list: ComponentList) {
    this.renderNow();
  }

  renderNow(): void {
    const { list } = this;
    const search = { value: list.search, write: (text: string) => list.searchComponentHandler(text) };
    const addFirst = ({ key }: KeyboardEvent) => key === 'Enter' && list.addComponentHandler();
    render(
      html`<div class="qz-side-tools" @keydown=${addFirst}>${searchField('Search elements', search)}</div>
        <div class="qz-scroll">${list.search.trim() ? this.found() : this.groups()}</div>`,
      this.element,
    );
  }

  private found(): TemplateResult {
    const { found, search } = this.list;
    return found.length > 0 ? this.grid(found) : html`<p class="palette-nothing qz-quiet">Nothing is called “${search.trim()}”</p>`;
  }

  private groups(): unknown {
    const { groups, openGroups } = this.list;
    const names = Object.keys(groups);
    if (names.length === 1) return this.grid(Object.values(groups).flat());
    const isOpen = (name: string) => ({
      value: openGroups.has(name),
      write: (opens: boolean) => {
        if (opens) openGroups.add(name);
        else openGroups.delete(name);
        this.list.redraw();
      },
    });
    return repeat(names, (name) => panelSection(name, isOpen(name), openGroups.has(name) ? this.grid(groups[name] ?? []) : nothing));
  }

  private grid(items: readonly QZ_ComponentItem[]): TemplateResult {
    return html`<div class="qz-palette">${repeat(
      items,
      ({ n }) => n,
      (item) => this.item(item),
    )}</div>`;
  }

  private item(item: QZ_ComponentItem): TemplateResult {
    const { list } = this;
    const press = (event: PointerEvent) => {
      if (event.button === 0 && list.canAdd) runGesture(event, list.editor.lifetime, () => startPlacing(list.editor, list.load(item)));
    };
    const add = ({ currentTarget }: Event) => {
      void list.addItem(item);
      leaveControl(currentTarget);
    };
    return html`<button id="qzComponentItem_${item.n}" class="qz-element" @pointerdown=${press} @click=${add}>
      <svg viewBox="0 0 96 56" aria-hidden="true"><path class="is-solid" d=${item.solid ?? ''} /><path d=${item.outline} /></svg>${item.l}
    </button>`;
  }
}
