/*
 * Shows a small floating toolbar at the component or group under the pointer, with a button for
 * its link and, where possible, one for focus mode. Pointer moves on the canvas go to follow,
 * which picks the item and either shows the bar or starts a delayed close. Moving onto the bar
 * cancels that close, so its buttons can be reached. The same moves tell viewers' links that the
 * pointer has left them.
 */
import { isWatching } from '#editor/window/presenting.ts';
import './presenting.css';
import { html, nothing, render } from 'lit';
import { icon } from '#common/icons.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { canFocus } from '#editor/canvas/modes/focusing.ts';
import { addPageLayer, pageTranslation } from '#editor/canvas/view/page-layer.ts';
import { outerBox } from '#editor/model/box-around.ts';
import type { Owner } from '#editor/model/PropertyStore.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import { linkName, linkOf } from './board-links.ts';
import type { LinkController } from './LinkController.ts';

/** The pointer has so many milliseconds to get from the component to the bar. */
const closeDelay = 300;
/** In pixels: the bar stays in sight also where the corner of its component is not. */
const [margin, barHeight] = [8, 40];

/** The bar over what the pointer is on: its link, and for viewers the way into focus mode. */
export class HoverBar {
  private readonly element = Object.assign(document.createElement('div'), {
    className: 'qz-float board-hover-bar',
    role: 'toolbar',
    ariaLabel: 'Link and focus',
    hidden: true,
  });
  /**
   * Undefined while the bar is hidden; show compares against it to avoid rendering the same
   * buttons again.
   */
  private shown: Owner | undefined;
  /** The link that the pointer is on. */
  private linked: Owner | undefined;
  /**
   * Zero means that no close is pending, which the ||= in follow relies on.
   */
  private closeTimer = 0;

  constructor(
    private readonly editor: BoardController,
    private readonly links: LinkController,
  ) {
    const { holder } = editor.canvas;
    const options = { signal: editor.lifetime };
    addPageLayer(editor, 'board-hover').append(this.element);
    holder.addEventListener('pointermove', (event) => this.follow(event), options);
    // Without an event, follow finds nothing under the pointer, so leaving the canvas ends the
    // hover and starts the close.
    holder.addEventListener('pointerleave', () => this.follow(), options);
    // Presses on the bar must not bubble to the canvas as well. Moves are let through, since
    // follow needs them to notice the bar.
    for (const type of ['pointerdown', 'click', 'dblclick'])
      this.element.addEventListener(type, (event) => event.stopPropagation(), options);
  }

  close(): void {
    this.keep();
    this.shown = undefined;
    this.element.hidden = true;
  }

  private keep(): void {
    clearTimeout(this.closeTimer);
    this.closeTimer = 0;
  }

  private follow(event?: PointerEvent): void {
    const { editor } = this;
    // Returning here leaves linked untouched, so going from a component to its bar does not count
    // as leaving the link.
    if (event && this.element.contains(event.target as Node)) {
      this.keep();
      return;
    }
    // With a button held the pointer is dragging, and nothing counts as linked.
    const linked = event && !event.buttons ? this.links.linkedAt(event) : undefined;
    // Must run before linked is overwritten, as it plays the mouseout actions of the previous
    // owner.
    if (this.linked && this.linked !== linked && editor.isViewing) this.links.openLink(this.linked, 'qz_event_mouseout');
    this.linked = linked;
    editor.canvas.holder.classList.toggle('is-over-link', editor.isViewing && linked !== undefined);
    const under = event && editor.isViewing ? editor.loadedComponentAt(event) : null;
    const item = this.isOffered && (linked ?? (under && canFocus(under) && under));
    if (item) this.show(item);
    else if (this.shown) this.closeTimer ||= window.setTimeout(() => this.close(), closeDelay);
  }

  /** The toolbar of a selection is never pushed aside. */
  private get isOffered(): boolean {
    const { editor } = this;
    if (isWatching() || editor.focusMode || editor.lastQuickSetting) return false;
    return editor.isViewing || editor.isHandlingPointer;
  }

  private show(item: Owner): void {
    const { editor, element } = this;
    this.keep();
    const { x, y } = outerBox(item);
    const seen = editor.areaAround(-margin);
    // The bar's height is divided by the zoom to get board units: at SCALE 2 it takes 20, so with
    // seen.y at 100 an item at y 50 gets its bar at 120.
    element.style.translate = pageTranslation(Math.max(x, seen.x), Math.max(y, seen.y + barHeight / editor.SCALE));
    // The place is updated on each call because the view may have moved; the buttons are built
    // only for a new item.
    if (item === this.shown) return;
    this.shown = item;
    const link = linkOf(item);
    // Closes first, so the bar is gone before the action changes the view.
    const closing = (action: () => unknown) => () => {
      this.close();
      action();
    };
    const open =
      link &&
      html`<button class="qz-btn" @click=${closing(() => this.links.openLink(item))}>
        ${icon(link.type === 'weblink' ? 'external-link' : 'arrow-right')}<span class="qz-clip">${linkName(editor, link)}</span>
      </button>`;
    const focus =
      canFocus(item) &&
      toolButton(
        'Focus mode',
        'arrows-maximize',
        closing(() => editor.enterFocusMode(item)),
      );
    render([open ?? nothing, focus || nothing], element);
    element.hidden = false;
  }
}
