/*
 * Turns components into a tree of Figma nodes and copies it to the clipboard, as JSON or as SVG.
 * The two entry points gather components from the selection or the page and open a dialog, whose
 * buttons start `exportComponents`. That converts one component after another, keeps its progress
 * in the fields and redraws the dialog through `show`. The order of the components is kept
 * throughout, since later nodes lie above earlier ones.
 */
import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { isCopied } from '#common/utils/clipboard.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { checkBox } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { busyLine, progressBar } from '#common/widgets/progress.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { drawSheetPicture } from '#editor/canvas/sheets/draw-sheet.ts';
import { backgroundOf, itemsSheet } from '#editor/canvas/sheets/sheets.ts';
import { isGroup, type Owner } from '#editor/model/PropertyStore.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { charts, convert, isConverted, labelOf } from './converters.ts';
import { drawnPage, isDrawn } from './drawn-page.ts';
import { embedImages } from './embed-images.ts';
import { FigmaFrame, type FigmaNode } from './nodes.ts';
import { solidFill } from './paints.ts';
import { svgOf } from './svg.ts';
import { figmaImages } from './wireframe.ts';

/** The kinds whose node carries their picture as `imageData`: always, and when the user includes images. */
const alwaysPictured = ['Icon', 'SVGIcon', 'PieChart', ...charts].map((type) => `QZ_${type}`);
const images = ['QZ_ImageComp', 'QZ_Illustration', 'QZ_Draw'];

/** An export of components as a tree of Figma nodes, which goes to the clipboard as JSON. */
export class QZ_FigmaExporter {
  /**
   * Goes from `start` to `working`, and from there to `success`, or to `manual` when the clipboard
   * refuses. Both `body` and the footer choose what they show by it.
   */
  private screen: 'start' | 'working' | 'success' | 'manual' = 'start';
  private includeImages = true;
  /**
   * The part of the components already done, from 0 to just below 1.
   */
  private share = 0;
  private jsonText = '';
  private isSVG = false;
  private dialog: Dialog<void> | undefined;

  constructor(private readonly editor: EditorController) {}

  exportSelectedToFigma(): void {
    const { selectedItems } = this.editor;
    const components = this.collectComponents(selectedItems);
    if (selectedItems.length === 0) display_ActionIndicator('No components selected. Select components to export.');
    else if (components.length === 0) display_ActionIndicator('No valid components found in selection.');
    else this.showFigmaStartScreen(components);
  }

  /**
   * For a page P whose masters are given as M1 and M2, the components come in the order M2, M1, P.
   */
  exportPageToFigma(): void {
    const { page } = this.editor;
    // What stands on a master lies below the page.
    const pages = page && [page, ...this.editor.mastersOf(page)].reverse();
    // Without a page this stays `undefined`, which is told apart from the empty array of a page
    // without components.
    const components = pages?.flatMap(({ childComponents }) => childComponents.data);
    if (!components) display_ActionIndicator('No page loaded.');
    else if (components.length === 0) display_ActionIndicator('No components on this page.');
    else this.showFigmaStartScreen(components);
  }

  /** All components of the items, with what lies in groups and sections, bottom first: the order of the nodes is their stacking. */
  collectComponents(items: readonly Owner[]): QZ_Component[] {
    // The set drops what was reached twice, say through its group and by itself. Filtering the
    // page's own list then restores the stacking order, whatever the order of selection, and
    // leaves out what is not on the page.
    const collected = new Set(this.editor.withContents(items).flatMap((item) => (isGroup(item) ? item.components : item)));
    return this.editor.page?.childComponents.data.filter((component) => collected.has(component)) ?? [];
  }

  /**
   * Works on one component at a time, so progress can be shown and closing the dialog takes effect
   * after the current one. Without an open dialog it runs to its end just the same.
   */
  async exportComponents(components: readonly QZ_Component[], includeImages: boolean, isSVG = false): Promise<void> {
    const nodes: FigmaNode[] = [];
    for (const component of components) {
      const { NAME } = component;
      // A kind without a converter gets a picture even when images are not included, as it would
      // otherwise arrive without its look.
      const isPictured = alwaysPictured.includes(NAME) || !isConverted(component) || (includeImages && images.includes(NAME));
      // Counted before the component is converted: the third of four shows 0.5.
      this.share = components.indexOf(component) / components.length;
      this.show('working');
      const drawn = isSVG && isDrawn(component) && (await drawnPage(component));
      // A drawn page, tried only for SVG, replaces both conversion and picture. If there is none,
      // the component is converted as for JSON, and its picture is laid over the converted
      // options.
      const node = drawn || { ...convert(component), ...(isPictured && (await this.pictureOf(component))) };
      if (includeImages) await embedImages(node);
      else for (const { node: picture } of figmaImages(node)) delete picture.imageUrl;
      // A component may have no label, one or several; all cases become a flat list. Labels follow
      // their node and so lie above it.
      nodes.push(node, ...[labelOf(component) ?? []].flat());
      // Leaves before the clipboard is touched, so cancelling keeps what the user had copied
      // earlier.
      if (this.dialog?.lifetime.aborted) return;
    }
    const root = this.buildExportJSON(nodes);
    this.isSVG = isSVG;
    this.jsonText = isSVG ? svgOf(root) : JSON.stringify(root);
    this.show((await isCopied(this.jsonText)) ? 'success' : 'manual');
  }

  /** The nodes keep their places on the page. */
  buildExportJSON(children: FigmaNode[]): FigmaNode {
    const { page } = this.editor;
    const background = page ? backgroundOf(page) : '#ffffff';
    // The farthest edge, rounded up, plus a margin of 20: a node at x 30 that is 100.5 wide gives
    // 131 and so a width of 151. The search starts from 0, so nodes at negative places do not
    // enlarge the frame; they stay visible because it does not clip.
    const reach = (edge: (node: FigmaNode) => number) => Math.ceil(children.reduce((most, node) => Math.max(most, edge(node)), 0)) + 20;
    const size = { width: reach(({ x, width }) => x + width), height: reach(({ y, height }) => y + height) };
    const fills = background === 'transparent' ? [] : solidFill(background);
    return FigmaFrame({ name: 'Quazel Export', ...size, fills, children, clipsContent: false });
  }

  /** A node whose picture cannot be made goes without. */
  private async pictureOf(component: QZ_Component): Promise<{ imageData?: string }> {
    const { onPage, x, y, width, height } = component;
    // `area` comes after the spread, so the picture covers exactly the component's box, as its
    // node does.
    const sheet = onPage && { ...itemsSheet([component], onPage), area: { x, y, width, height }, isUpright: true };
    // `console.warn` returns nothing, so a failed drawing ends as an empty object and the export
    // goes on.
    const drawn = sheet && (await drawSheetPicture(this.editor, sheet, 2).catch(console.warn));
    return drawn ? { imageData: `data:image/png;base64,${drawn.bytes.toBase64()}` } : {};
  }

  private show(screen: typeof this.screen): void {
    this.screen = screen;
    this.dialog?.redraw();
  }

  private showFigmaStartScreen(components: readonly QZ_Component[]): void {
    const footer = (dialog: Dialog<void>) => {
      const start = (isSVG: boolean) => () => this.exportComponents(components, this.includeImages, isSVG);
      const isOver = this.screen === 'success' || this.screen === 'manual';
      // The dialog is first handed over here, while its footer is drawn; until then `show` has
      // nothing to redraw.
      this.dialog = dialog;
      // The start buttons are hidden once work begins, so a second export cannot run into the same
      // fields.
      return html`<button class="qz-btn is-large ${isOver ? 'is-main' : ''}" @click=${() => dialog.close()}>${isOver ? 'Done' : 'Cancel'}</button>
        <button class="qz-btn is-large" id="qzExportFigmaStartBtn" ?hidden=${this.screen !== 'start'} @click=${start(false)}>Copy for Figma</button>
        <button class="qz-btn is-large is-main" ?hidden=${this.screen !== 'start'} @click=${start(true)}>Copy as SVG</button>`;
    };
    void openDialog({ title: 'Export to Figma', body: () => this.body(components.length), footer });
  }

  private body(count: number): unknown {
    const amount = count === 1 ? 'One component' : `${count} components`;
    if (this.screen === 'working')
      return html`<div class="export-stage">${busyLine('Converting')}${progressBar('Export', this.share)}</div>`;
    if (this.screen === 'success') {
      return html`<div class="export-stage" role="status">
        ${icon('circle-check', 'large')}<p><b>Copied to the clipboard</b></p>
        <p class="qz-quiet">${this.isSVG ? 'Paste it onto a page in Figma.' : 'Paste it into a Figma plugin that reads nodes as JSON.'}</p>
      </div>`;
    }
    if (this.screen === 'manual') {
      const selectAll = ({ currentTarget }: Event) => (currentTarget as HTMLTextAreaElement).select();
      return html`<label class="qz-label">The clipboard refused. Copy this text yourself.
        <textarea class="qz-field qz-scroll export-json" readonly .value=${this.jsonText} @focus=${selectAll}></textarea>
      </label>`;
    }
    // Needs no redraw, since the start buttons read `includeImages` only when they are clicked.
    const write = (isOn: boolean) => {
      this.includeImages = isOn;
    };
    return html`<div class="export-options" id="qzExportFigmaStart">
      <p class="qz-quiet">${amount} will be copied. Icons, charts and whatever Figma does not know go as pictures.</p>
      <p class="qz-quiet">“Copy as SVG” can be pasted right onto a page in Figma. “Copy for Figma” is JSON for a plugin that reads nodes.</p>
      ${checkBox('Include images', { value: this.includeImages, write }, { id: 'qzExportFigmaIncludeImages' })}
    </div>`;
  }
}
