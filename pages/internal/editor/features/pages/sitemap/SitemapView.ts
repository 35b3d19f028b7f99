/*
 * Draws the laid-out tree into a scrolling holder and turns wheel and pointer input into zooming
 * and panning. `positionTree` makes a new layout from the controller's root, and `renderNow` draws
 * the part of it that lies near the view. Scrolling asks for another drawing, and a change of the
 * holder's size makes one at once. Positions in the layout are unzoomed, while scroll offsets are
 * screen pixels, so each calculation between them multiplies or divides by `zoom`. All listeners
 * end with the `lifetime` signal.
 */
import { clamp } from '#contract/clamp.ts';
import '#editor/components/base/control.css';
import { html, nothing, render, type TemplateResult } from 'lit';
import { classMap } from 'lit/directives/class-map.js';
import { repeat } from 'lit/directives/repeat.js';
import { styleMap } from 'lit/directives/style-map.js';
import { icon } from '#common/icons.ts';
import { htmlUnescape } from '#common/utils/escaping.ts';
import { glyph } from '#editor/components/base/glyph.ts';
import { QZ_PagePool } from '#editor/model/QZ_PagePool.ts';
import { renderSoon } from '#editor/model/render-queue.ts';
import { pagePicture } from '#editor/window/page-picture.ts';
import { Layout } from './Layout.ts';
import { NodeEditing } from './NodeEditing.ts';
import { QZ_Node } from './QZ_Node.ts';
import type { SitemapController } from './SitemapController.ts';

/** Nodes are drawn this far around what is in view, so that Tab always finds a next one. */
const nearby = 400;

/** The drawing of the sitemap, which scrolls, pans and zooms. Only the nodes near the view exist. */
export class SitemapView {
  readonly holder = Object.assign(document.createElement('div'), { id: 'qzSiteMapHolder', className: 'qz-well sitemap' });
  /**
   * An empty tree stands in until the first `positionTree`, so that drawing works from the start.
   */
  layout = new Layout(new QZ_Node());
  zoom = 1;
  private readonly editing: NodeEditing;
  private links = '';
  /** The root has not been brought into view yet. */
  private isNew = true;

  constructor(
    private readonly sitemap: SitemapController,
    lifetime: AbortSignal,
  ) {
    const { holder } = this;
    this.editing = new NodeEditing(sitemap, this, lifetime);
    holder.addEventListener('scroll', () => this.drawSoon(), { signal: lifetime });
    // Not passive, because `pinchToZoom` calls `preventDefault`, which a passive listener may not
    // do.
    holder.addEventListener('wheel', (event) => this.pinchToZoom(event), { signal: lifetime, passive: false });
    holder.addEventListener('pointerdown', (event) => this.startPanning(event), { signal: lifetime });
    // Also makes the first drawing when the holder gets a width. An observer takes no signal, so
    // it is disconnected by hand.
    const size = new ResizeObserver(() => this.renderNow());
    size.observe(holder);
    lifetime.addEventListener('abort', () => size.disconnect());
  }

  /** Lays the tree out and draws it. `steady` keeps its place on the screen. */
  positionTree(steady?: QZ_Node): void {
    // Must be measured before the new layout overwrites `XPos`. If the node stood 300 pixels from
    // the edge and now stands at 340, the view scrolls 40 further.
    const before = steady && this.screenLeftOf(steady.XPos);
    this.layout = new Layout(this.sitemap.rootnode);
    this.links = this.layout.links;
    this.renderNow();
    if (steady && before !== undefined) this.scrollTo(this.holder.scrollLeft + this.screenLeftOf(steady.XPos) - before);
  }

  /** Brings the root to the middle as soon as the drawing is on the screen. */
  CenterRootNode(): void {
    this.isNew = true;
    this.drawSoon();
  }

  /** Zooms in tenths, from 0.1 to 2, about the middle of the view's top edge. */
  zoomBy(tenths: number): void {
    const { holder } = this;
    // The point of the drawing that is in the middle now, in unzoomed units. With a view 400 wide,
    // scrolled to 800 at zoom 1, it is 1000; at zoom 1.1 the view then scrolls to 1100 - 200 =
    // 900.
    const middle = (holder.clientWidth / 2 - this.screenLeftOf(0)) / this.zoom;
    const top = holder.scrollTop / this.zoom;
    // Counts in whole tenths, so that repeated steps gather no rounding error.
    this.zoom = clamp(Math.round(this.zoom * 10) + tenths, 1, 20) / 10;
    // The drawing needs its new size first, or the browser would limit the scroll position to the
    // old one.
    this.renderNow();
    this.scrollTo(middle * this.zoom - holder.clientWidth / 2, top * this.zoom);
    this.sitemap.redraw();
  }

  zoomToOriginal(): void {
    this.zoom = 1;
    this.CenterRootNode();
    this.sitemap.redraw();
  }

  /** A pinch arrives as Ctrl and the wheel. */
  pinchToZoom(event: WheelEvent): void {
    if (!event.ctrlKey) return;
    event.preventDefault();
    event.stopPropagation();
    // One step for each event, however far the wheel turned. A negative `deltaY` zooms in.
    if (event.deltaY !== 0) this.zoomBy(-Math.sign(event.deltaY));
  }

  drawSoon(): void {
    renderSoon(this);
  }

  renderNow(): void {
    const { holder, zoom } = this;
    const { clientWidth, clientHeight } = holder;
    // A holder that is not on the screen has no width. Leaving here keeps `isNew` set, so the root
    // is still centred by the first drawing that has one.
    if (clientWidth === 0) return;
    const { nodes, width, height } = this.layout;
    const { rootnode } = this.sitemap;
    // For a root 176 wide at 900, zoom 1 and a view of 400, this is 988 - 200 = 788. The nodes are
    // picked for this position before the holder has scrolled there.
    const wanted = this.isNew ? (rootnode.XPos + rootnode.width / 2) * zoom - clientWidth / 2 : holder.scrollLeft;
    const left = clamp(wanted, 0, width * zoom - clientWidth);
    const top = this.isNew ? 0 : holder.scrollTop;
    // Compares in unzoomed units: at zoom 0.5 a view of 400 from 800 covers 1600 to 2400, and with
    // the margin 1200 to 2800. Only a node's left and top edges are tested, so the margin must
    // stay larger than a node, or one that is partly in view would vanish.
    const isNear = (place: number, start: number, length: number) =>
      place > start / zoom - nearby && place < (start + length) / zoom + nearby;
    const near = nodes.filter(({ XPos, YPos }) => isNear(XPos, left, clientWidth) && isNear(YPos, top, clientHeight));
    // The outer box has the zoomed size, because `scale` does not change the room that the inner
    // one takes up, and scrolling needs the real extent. Dividing the stroke by the zoom keeps
    // lines one pixel wide: at 0.1 it is 10 units. Keys by id keep a node's elements with it as
    // others come and go.
    const drawing = html`<div id="qzsmCon" style="width: ${width * zoom}px; height: ${height * zoom}px">
      <div id="qzSiteMapContainer" style="scale: ${zoom}">
        <svg aria-hidden="true" width=${width} height=${height}><path d=${this.links} stroke-width=${1 / zoom} /></svg>
        ${repeat(
          near,
          ({ id }) => id,
          (node) => this.getNodeHtml(node),
        )}${this.editing.moveGuide()}
      </div>
    </div>`;
    render(drawing, holder);
    // Only possible after `render`, which gives the holder something to scroll.
    if (this.isNew) holder.scrollTo(left, top);
    this.isNew = false;
  }

  private getNodeHtml(node: QZ_Node): TemplateResult {
    const { sitemap, editing } = this;
    const { id, XPos, YPos, width, height, backgroundColor, fontColor, thumbnailType, url } = node;
    // Names are held escaped and lit escapes text again, so without this an ampersand would show
    // as its entity.
    const name = htmlUnescape(node.name);
    const page = thumbnailType === 'page' ? QZ_PagePool.getPage(id) : null;
    const box = { left: `${XPos}px`, top: `${YPos}px`, width: `${width}px`, height: `${height}px`, backgroundColor, color: fontColor };
    const pictureURL = sitemap.pictureOf(node);
    const face = pictureURL ? pagePicture({ pictureURL }) : icon('folder', 'large');
    const picture = page
      ? html`<button class="sitemap-picture" aria-label="Open ${name}" @click=${() => sitemap.pages.goToPage(page)}>${face}</button>`
      : html`<div class="sitemap-picture">${face}</div>`;
    const label = html`<button class="Nodes" title=${url ? htmlUnescape(url) : nothing} @click=${() => sitemap.openNodeUrl(node)}>
      ${glyph(node.icon)}<span class="qz-clip" id="${id}N">${name}</span>${url ? icon('external-link') : nothing}
    </button>`;
    // While its name is edited, a node shows the input in place of label and buttons, and cannot
    // be dragged.
    const isRenamed = node === editing.currentEditedNode;
    const marks = { selectedNode: id === sitemap.selectedNode?.id, NodeOverColor: node === editing.dropTarget, editmode: isRenamed };
    return html`<div class="WrapperSiteMap ${classMap(marks)}" id="${id}W" data-nodeid=${id} draggable=${!sitemap.readonly && !isRenamed} style=${styleMap(box)}>
      <div class="qzNodeHeader">
        ${isRenamed ? editing.nameBox(node) : [label, editing.buttons(node)]}
        ${url ? html`<button class="qz-tool is-small" aria-label="Details of ${name}" @click=${() => sitemap.openEditorSidebar(node)}>${icon('note')}</button>` : nothing}
      </div>
      ${node.thumbnail ? picture : nothing}${this.foldButton(node, name)}
    </div>`;
  }

  private foldButton(node: QZ_Node, name: string): unknown {
    // Counts direct children only. Above zero the number itself is the button's face; otherwise it
    // is a minus.
    const folded = node._children.size();
    if (folded + node.getChildrenCount() === 0) return nothing;
    const label = `${folded > 0 ? 'Expand' : 'Collapse'} ${name}`;
    return html`<button class="sitemap-fold" aria-label=${label} @click=${() => this.sitemap.toggleNode(node)}>${folded || icon('minus')}</button>`;
  }

  /** What comes into view is there in the same frame. */
  private scrollTo(left: number, top = this.holder.scrollTop): void {
    this.holder.scrollTo(left, top);
    this.renderNow();
  }

  /** The distance of a point of the drawing from the left edge of the view. A narrow drawing stands in the middle. */
  private screenLeftOf(x: number): number {
    const { clientWidth, scrollLeft } = this.holder;
    // A drawing 600 wide in a view of 1000 starts at 200, so point 50 lies at 250. For a wider
    // drawing the first term is 0 and only the scroll position counts.
    return Math.max(0, (clientWidth - this.layout.width * this.zoom) / 2) + x * this.zoom - scrollLeft;
  }

  private startPanning(start: PointerEvent): void {
    const { holder } = this;
    // A press beyond the client area of the holder itself is on a scroll bar, which must keep
    // working as one.
    const isOnScrollBar = start.target === holder && (start.offsetX >= holder.clientWidth || start.offsetY >= holder.clientHeight);
    // The left and middle buttons pan. Draggable nodes are left to drag and drop; in a read-only
    // tree nodes are not draggable, so panning can start on them too.
    if (isOnScrollBar || start.button > 1 || (start.target as Element).closest('button, input, [draggable="true"]')) return;
    const { scrollLeft, scrollTop } = holder;
    const drag = new AbortController();
    // Reckoned from where the press began and not from the last move, so limits at the edges leave
    // no lasting offset.
    const pan = ({ clientX, clientY }: PointerEvent) =>
      holder.scrollTo(scrollLeft + start.clientX - clientX, scrollTop + start.clientY - clientY);
    // Capture brings the moves also from outside the holder. It is lost on release or cancel, and
    // that ends the pan by removing both listeners.
    holder.setPointerCapture(start.pointerId);
    holder.addEventListener('pointermove', pan, { signal: drag.signal });
    holder.addEventListener('lostpointercapture', () => drag.abort(), { signal: drag.signal });
  }
}
