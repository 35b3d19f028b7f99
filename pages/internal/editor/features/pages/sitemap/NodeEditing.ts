/*
 * Turns double clicks, drags and button presses on the drawn sitemap into changes of its tree. The
 * listeners sit on the view's holder and find the node through `data-nodeid`, so they outlast each
 * redraw. While something is edited or dragged, the fields here say what to draw, and `nameBox`
 * and `moveGuide` draw it. A drag runs from `startDrag` through `dragOver` to `handleNodeDrop`,
 * and `StopDrag` clears its state.
 */
import { html, nothing } from 'lit';
import { ref } from 'lit/directives/ref.js';
import { icon } from '#common/icons.ts';
import { startTyping } from '#common/templates.ts';
import { htmlEscape, htmlUnescape } from '#common/utils/escaping.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { config } from './Layout.ts';
import type { QZ_Node } from './QZ_Node.ts';
import type { SitemapTree } from './SitemapTree.ts';
import type { SitemapView } from './SitemapView.ts';

/** Nodes are added, deleted, renamed in place and dragged. A tree that is read-only offers none of it. */
export class NodeEditing {
  /**
   * The node whose name is being typed, or undefined when there is none.
   */
  currentEditedNode: QZ_Node | undefined;
  /** The dragged node would come under this one, or else behind `selectedMoveNode`. */
  dropTarget: QZ_Node | undefined;
  /**
   * Set only while `dropTarget` is not, so a drop has one meaning.
   */
  private selectedMoveNode: QZ_Node | undefined;
  private dragged: QZ_Node | undefined;

  constructor(
    private readonly tree: SitemapTree,
    private readonly view: SitemapView,
    signal: AbortSignal,
  ) {
    // All listeners end with the signal that the caller passes in.
    const { holder } = view;
    holder.addEventListener('dblclick', (event) => this.handledblClickOnNode(event), { signal });
    holder.addEventListener('dragstart', (event) => this.startDrag(event), { signal });
    holder.addEventListener('dragover', (event) => this.dragOver(event), { signal });
    holder.addEventListener('drop', () => this.handleNodeDrop(), { signal });
    holder.addEventListener('dragend', () => this.StopDrag(), { signal });
  }

  buttons({ id, parent }: QZ_Node): unknown {
    const { tree } = this;
    if (tree.readonly) return nothing;
    // Shown only for a node with a parent, so the root cannot be deleted here.
    const remove = html`<button class="qz-tool is-small DelB" aria-label="Delete node" @click=${() => tree.deleteNode(id)}>${icon('trash')}</button>`;
    return html`<button class="qz-tool is-small AddB" aria-label="Add node" @click=${() => tree.addNodeUI(guidGenerator(), id)}>${icon('plus')}</button>
      ${parent ? remove : nothing}`;
  }

  nameBox({ name }: QZ_Node): unknown {
    const save = ({ target }: Event) => this.saveNewInPlaceEditedNodeName((target as HTMLInputElement).value);
    const press = (event: KeyboardEvent) => {
      // Keeps typed keys from handlers further up, which could take them for shortcuts.
      event.stopPropagation();
      if (event.key === 'Enter') save(event);
    };
    return html`<span class="qz-field">
      <input aria-label="Name of the node" value=${htmlUnescape(name)} ${ref(startTyping)} @keydown=${press} @blur=${save} />
    </span>`;
  }

  moveGuide(): unknown {
    if (!this.selectedMoveNode) return nothing;
    const { XPos, YPos, width, height } = this.selectedMoveNode;
    // The line stands in the middle of the gap between siblings: for a node at 100 with a width of
    // 80 and a gap of 24, at 192.
    return html`<i id="SiteMapVLine" style="left: ${XPos + width + config.iSiblingSeparation / 2}px; top: ${YPos}px; height: ${height}px"></i>`;
  }

  private handledblClickOnNode(event: Event): void {
    // A quick double press on a button is not meant as a wish to rename.
    if ((event.target as Element).closest('.sitemap-fold, .qz-tool')) return;
    this.currentEditedNode = this.nodeAt(event);
    this.view.drawSoon();
  }

  /** Once, though the box is left after Enter. */
  private saveNewInPlaceEditedNodeName(name: string): void {
    const node = this.currentEditedNode;
    // Cleared before anything is saved: when Enter has stored the name, the blur that follows
    // finds no node and stops.
    this.currentEditedNode = undefined;
    if (!node || this.tree.readonly) return;
    // Names are held escaped, `A & B` as `A &amp; B`; `nameBox` turns them back for typing.
    node.name = htmlEscape(name);
    this.tree.Save();
  }

  private startDrag(event: DragEvent): void {
    this.dragged = this.nodeAt(event);
  }

  private dragOver(event: DragEvent): void {
    const drawing = this.view.holder.querySelector('#qzSiteMapContainer')?.getBoundingClientRect();
    if (!this.dragged || !drawing) return;
    // Without this the browser refuses the drop. It is not reached when no node is dragged, so
    // other things cannot be dropped.
    event.preventDefault();
    const { layout, zoom } = this.view;
    // From the screen to the drawing: 300 pixels from its left edge at a zoom of 1.5 are 200 in
    // the layout.
    const nearest = layout.ComputeNearestNode((event.clientX - drawing.left) / zoom, (event.clientY - drawing.top) / zoom);
    this.dropTarget = this.nodeAt(event);
    // A node right under the pointer wins over a gap, and nothing can go beside the root.
    this.selectedMoveNode = this.dropTarget || !nearest?.parent ? undefined : nearest;
    this.view.drawSoon();
  }

  private handleNodeDrop(): void {
    // Taken out first, because `StopDrag` empties these fields before the tree is changed.
    const { dragged, dropTarget, selectedMoveNode, tree } = this;
    this.StopDrag();
    if (dragged && dropTarget) tree.dropNodeUI(dragged, dropTarget);
    if (dragged && selectedMoveNode) tree.moveNodeUI(dragged.id, selectedMoveNode.id);
  }

  private StopDrag(): void {
    this.dragged = this.dropTarget = this.selectedMoveNode = undefined;
    this.view.drawSoon();
  }

  /** None in a tree that is read-only. */
  private nodeAt({ target }: Event): QZ_Node | undefined {
    // The target of an event need not be an element, and only elements have `closest`.
    const id = target instanceof Element && target.closest('[data-nodeid]')?.getAttribute('data-nodeid');
    return id && !this.tree.readonly ? this.tree.findNodebyID(id) : undefined;
  }
}
