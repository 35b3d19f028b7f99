/*
 * Runs spec mode: a click on a component shows its sheet with position, picture, colours, font,
 * text and CSS, and a click elsewhere or on a group shows the style guide. Changes of the subject
 * go through show, which swaps the outline and the picture part and then draws; later changes
 * reach renderNow through the render queue, as the controller is a follower while the mode is on.
 * The abort controller stands for the mode itself: it is set on entry, checked before a sheet
 * opens, and its signal takes the listeners down.
 */
import './specs.css';
import { html, nothing, render } from 'lit';
import { icon } from '#common/icons.ts';
import { panelSection, toolButton } from '#common/widgets/controls.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { QZ_Selector } from '../../canvas/selection/QZ_Selector.ts';
import { getCompText } from '../../components/base/layers.ts';
import { isOpen } from '../../components/base/sections.ts';
import { isGroup } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { type Follower, followers, type Redrawable, renderSoon } from '../../model/render-queue.ts';
import { colorEntriesOf } from './colors.ts';
import { colorPart, fontPart, specsText, transformPart } from './parts.ts';
import { type Pictured, QZ_ImageContentSpecs } from './QZ_ImageContentSpecs.ts';
import { getContent, getCSSCode, specifiedFont } from './sheet.ts';

/** Spec mode, `qz_main.specController`: the sheet of the component that was clicked, or else the style guide of the page. */
export class SpecController implements Follower {
  readonly element = Object.assign(document.createElement('div'), { id: 'qzComponentSpecs', className: 'editor-settings' });
  currentComponent: QZ_Component | null = null;
  private outline: QZ_Selector | null = null;
  /**
   * Made anew for each component shown, so a palette never carries over to the next sheet.
   */
  private image: QZ_ImageContentSpecs | null = null;
  private mode: AbortController | null = null;

  constructor(private readonly editor: EditorController) {}

  /** A co-editor may change or delete what the sheet shows. */
  get followed(): Redrawable[] {
    return [...this.editor.loadedPages, ...(this.currentComponent ? [this.currentComponent] : [])];
  }

  setMode(): void {
    const { editor } = this;
    // Entering twice would register a second set of listeners.
    if (this.mode) return;
    this.mode = new AbortController();
    // Ends with the mode or with the editor, whichever comes first, so the cleanup below also runs
    // when the editor goes away.
    const signal = AbortSignal.any([this.mode.signal, editor.lifetime]);
    // Read before the mode is entered. Only a single selected component that is no group opens its
    // sheet straight away.
    const [selected, other] = editor.selectedItems;
    editor.enterMode('specs');
    editor.followChoosing(signal, false, (item) => (item && !isGroup(item) ? this.openSpecSheet(item) : this.showBrandGuide()));
    followers.add(this);
    // The zoom gives the page another size.
    const size = new ResizeObserver(() => this.outline?.draw(editor.SCALE));
    size.observe(editor.canvas.area);
    signal.addEventListener('abort', () => {
      size.disconnect();
      followers.delete(this);
    });
    // Until the style guide has loaded there is nothing to draw for it. followPage checks the mode
    // again, as the user may have left in the meantime.
    void editor.use('specsController').then(() => this.followPage());
    if (selected && !other && !isGroup(selected)) this.openSpecSheet(selected);
  }

  unsetMode(): void {
    if (!this.mode) return;
    // The abort stops the observer and the following at once, before the outline is removed.
    this.mode.abort();
    this.mode = null;
    this.show(null);
    this.editor.leaveMode();
  }

  openSpecSheet(component: QZ_Component): void {
    // A click on the component already shown changes nothing, so its scroll position and palette
    // stay.
    if (this.mode && component !== this.currentComponent) this.show(component);
  }

  showBrandGuide(): void {
    this.show(null);
  }

  /** Goes from a sheet to the style guide, and from there out of the mode. */
  stepBack(): void {
    if (this.currentComponent) this.showBrandGuide();
    else this.unsetMode();
  }

  followPage(): void {
    if (this.mode) this.renderNow();
  }

  renderNow(): void {
    const { editor, currentComponent: component } = this;
    // The component was deleted or its page is no longer loaded. show(null) clears it and calls
    // renderNow again, which then gets past this check, so the recursion ends after one step.
    if (component && !editor.loadedPages.some((page) => page === component.onPage)) {
      this.show(null);
      return;
    }
    this.outline?.draw(editor.SCALE);
    render(component ? this.sheet(component) : qz_main.specsController?.render(), this.element);
  }

  private show(component: (QZ_Component & Pictured) | null): void {
    this.currentComponent = component;
    this.outline?.element.remove();
    // With null both the outline and its element are absent, which the optional chaining below
    // relies on.
    this.outline = component && new QZ_Selector([component]);
    this.outline?.element.classList.add('is-choosing');
    if (this.outline) this.editor.canvas.outlines.append(this.outline.element);
    // The picture part asks for a redraw through the queue instead of drawing directly.
    this.image = component?.imageID ? new QZ_ImageContentSpecs(component, () => renderSoon(this)) : null;
    this.renderNow();
    // lit reuses the scrolling element for the next sheet, which would otherwise open where the
    // last one was left.
    this.element.querySelector('.qz-scroll')?.scrollTo({ top: 0 });
  }

  private sheet(component: QZ_Component): unknown {
    const { editor, image } = this;
    // The picture's colours come after the component's own and are missing until the image has
    // loaded; the redraw that follows adds them.
    const colors = [...colorEntriesOf(component), ...(image?.palette ?? [])];
    const [font, content] = [specifiedFont(component), getContent(component)];
    const areOpen = editor.toggleSettingSectionState;
    // The open state belongs to the editor, so a toggle has to draw the sheet again itself.
    const toggle = () => {
      editor.toggleSettingSections();
      this.renderNow();
    };
    return html`<button id="qzSpecBackBtn" class="specs-back" @click=${() => this.showBrandGuide()}>
        ${icon('chevron-left')}Back to Style Guide
      </button>
      <header class="qz-side-head">
        <h2 class="qz-heading qz-grow qz-clip">${getCompText(component)}</h2>
        ${toolButton(areOpen ? 'Close all sections' : 'Open all sections', areOpen ? 'chevrons-up' : 'chevrons-down', toggle)}
      </header>
      <div class="qz-scroll specs-sheet">
        ${this.section('Position and size', 'TransformSpecs', transformPart(component))}
        ${this.section('Image', 'ImageContentSpecs', image?.content())}
        ${this.section('Colours', 'ColorSpecs', colors.length > 0 && colorPart(colors))}
        ${this.section('Font', 'FontSpecs', font && fontPart(font))}
        ${this.section('Text', 'TextContentSpecs', content !== undefined && specsText('text', content, content.includes('\t') ? 'is-table' : ''))}
        ${this.section('CSS', 'CodeSpecs', specsText('CSS', getCSSCode(component), 'is-code'))}
      </div>`;
  }

  private section(title: string, NAME: string, content: unknown): unknown {
    // Missing content, be it undefined, null or false, leaves out the whole section with its
    // title.
    return content ? panelSection(title, isOpen(this.editor, NAME), content) : nothing;
  }
}

declare global {
  interface QZ_Main {
    specController?: SpecController;
  }
}
