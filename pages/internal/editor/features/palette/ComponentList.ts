import './palette.css';
import { html, nothing } from 'lit';
import { icon } from '../../../common/icons.ts';
import { withOperations } from '../../../common/with-operations.ts';
import { ComponentListState } from './ComponentListState.ts';
import { categoryOperations } from './categories.ts';
import { listingOperations } from './listing.ts';
import { PaletteView } from './PaletteView.ts';
import { placementOperations } from './placement.ts';

/** The component palette, `qz_main.componentList`: what it offers, and where new components go. */
export class ComponentList extends withOperations(ComponentListState, categoryOperations, listingOperations, placementOperations) {
  private view: PaletteView | undefined;

  /** The content of the palette's panel, made when it is first shown. */
  get element(): HTMLElement {
    this.view ??= new PaletteView(this);
    const { element } = this.view;
    if (this.view.project !== this.editor.projectObj) this.redraw();
    this.openProjectCategory();
    if (!element.isConnected) queueMicrotask(() => this.view?.restorePlace());
    return element;
  }

  /** The buttons beside the title of that panel. */
  get tools(): unknown {
    if (Object.keys(this.groups ?? {}).length < 2) return nothing;
    const label = 'Open or close all groups';
    return html`<button class="qz-tool is-small" title=${label} aria-label=${label} @click=${() => this.toggleCategoryHandler()}>
      ${icon('fold')}
    </button>`;
  }

  /** Opens the panel; what the user types next replaces the last search. */
  focusSearch(): void {
    this.editor.openNavBarContent('qzNavElementBtn');
    this.editor.view?.renderNow();
    const field = this.element.querySelector<HTMLInputElement>('input[type="search"]');
    field?.focus();
    field?.select();
  }

  override renderNow(): void {
    this.view?.renderNow();
  }
}

declare global {
  interface QZ_ComponentList extends ComponentList {}
}
