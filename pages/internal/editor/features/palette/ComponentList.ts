import './palette.css';
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { withOperations } from '#common/with-operations.ts';
import type { QZ_ComponentItem } from '../../components/base/family.ts';
import { handDrawn, seedOf } from '../../components/base/hand-drawn.ts';
import { ComponentListState } from './ComponentListState.ts';
import { catalogue } from './catalogue.ts';
import { categoryOperations } from './categories.ts';
import { paletteListingOperations } from './listing.ts';
import { miniature, whenSeen } from './miniature.ts';
import { PaletteView } from './PaletteView.ts';
import { placementOperations } from './placement.ts';

/** The component palette, `qz_main.componentList`: what it offers, and where new components go. */
export class ComponentList extends withOperations(ComponentListState, categoryOperations, paletteListingOperations, placementOperations) {
  private view: PaletteView | undefined;
  private hadService = this.hasService;

  /** The content of the palette's panel, made when it is first shown. */
  get element(): HTMLElement {
    this.view ??= new PaletteView(this);
    const { element } = this.view;
    if (this.view.project !== this.editor.projectObj) this.redraw();
    this.openProjectCategory();
    if (this.hadService !== this.hasService) {
      this.hadService = this.hasService;
      void this.refreshPacks();
      this.redraw();
    }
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

  /** The item of a kind that comes with the editor. */
  offered(type: string): QZ_ComponentItem | undefined {
    return Object.values(catalogue)
      .flat()
      .find(({ n }) => n === type);
  }

  /** Opens the panel; what the user types next replaces the last search. */
  focusSearch(): void {
    this.editor.openNavBarContent('qzNavElementBtn');
    this.editor.view?.renderNow();
    const field = this.element.querySelector<HTMLInputElement>('input[type="search"]');
    field?.focus();
    field?.select();
  }

  /** What changes packs, once it has been used. */
  get packController(): QZ_Main['packController'] {
    return qz_main.packController;
  }

  async withPacks(action: (packs: NonNullable<QZ_Main['packController']>) => unknown): Promise<void> {
    const packs = await this.editor.use('packController');
    if (packs) await action(packs);
  }

  /** The picture of a saved component: the one that was chosen for it, or itself made small. */
  pictureOf(item: QZ_ComponentItem): HTMLElement {
    if (item.thumbnail) return Object.assign(new Image(), { src: item.thumbnail, alt: '', draggable: false, className: 'palette-picture' });
    const draw = async () => {
      const placeable = await this.load(item);
      return placeable && miniature(placeable, 82, 45);
    };
    return Object.assign(whenSeen(draw), { className: 'palette-picture', ariaHidden: 'true' });
  }

  /** The drawing of an item that comes with the editor. It is by hand if the item places a hand-drawn twin. */
  drawingOf(item: QZ_ComponentItem, redraw = () => this.redraw()): TemplateResult {
    const { n, data, outline = '', solid = '' } = item;
    const isByHand = data === undefined ? this.editor.inFidelity(n).startsWith('QZ_Sketch') : this.editor.isSketchy;
    return isByHand ? drawing(handDrawn({ render: redraw }, outline + solid, seedOf(n))) : drawing(outline, solid);
  }

  /** The key that draws one. */
  keyOf({ n }: QZ_ComponentItem): string | undefined {
    const { drawingKeys } = this.editor;
    return Object.keys(drawingKeys).find((key) => drawingKeys[key] === n);
  }

  override renderNow(): void {
    this.view?.renderNow();
  }
}

const drawing = (outline: string, solid = '') =>
  html`<svg viewBox="0 0 96 56" aria-hidden="true"><path class="is-solid" d=${solid} /><path d=${outline} /></svg>`;

declare global {
  interface QZ_ComponentList extends ComponentList {}
}
