import { type TurnedBox, uprightBox } from '../../model/box-around.ts';
import './selection.css';
import { html, render } from 'lit';
import { icon } from '#common/icons.ts';
import { getCorner } from '#common/utils/geometry.ts';
import { cursorOf, type Side, sides } from '#stage/sides.ts';
import type { Handle } from '../../model/Handle.ts';
import { isGroup, isPresent, type Owner } from '../../model/PropertyStore.ts';
import { type Follower, followers, type Redrawable, renderFollowers } from '../../model/render-queue.ts';
import type { EditorController } from '../EditorController.ts';
import { MemberOutlines } from './MemberOutlines.ts';
import { QZ_Selector } from './QZ_Selector.ts';
import { isRotatable, shownSides } from './sides.ts';

/** Draws the outlines of the selection and carries its handles. Whoever changes what is selected, they follow. */
export class QZ_SelectorResize implements Follower {
  /** An outline for each selected item. */
  outlines: QZ_Selector[] = [];
  /** The outline that has the handles: that of the only selected item, or one around all. */
  selector: QZ_Selector | null = null;
  followed: readonly Redrawable[] = [];
  /** Features add theirs, which answer the pointer themselves. */
  readonly moreHandles: ((selector: QZ_Selector) => unknown)[] = [];
  private readonly members = new MemberOutlines();
  /** Stays from one selection to the next, with its handles: the browser only moves it. */
  private readonly frame = Object.assign(document.createElement('div'), { className: 'qz-selection' });
  private readonly handles = Object.assign(document.createElement('div'), { className: 'editor-handles' });
  private readonly label = Object.assign(document.createElement('span'), { className: 'qz-measure editor-size' });
  /** Whether the selection is being moved: its label then says the place, and else the size. */
  isMoving = false;

  constructor(private readonly editor: EditorController) {
    this.frame.append(this.handles);
  }

  /** Outlines these items and no others. */
  attach(items: readonly Owner[]): void {
    const known = new Map(this.outlines.map((outline) => [outline.item, outline]));
    if (items.length === known.size && items.every((item) => known.has(item))) return;
    const isSingle = items.length === 1;
    // One alone has the frame itself.
    if (isSingle || known.size === 1) known.clear();
    this.outlines = items.map((item) => known.get(item) ?? new QZ_Selector([item], isSingle ? this.frame : undefined));
    this.selector = items.length > 1 ? new QZ_Selector(items, this.frame) : (this.outlines[0] ?? null);
    this.followed = [...items.flatMap((item) => (isGroup(item) ? item.components : item)), ...(this.editor.page ? [this.editor.page] : [])];
    this.showFrame();
    followers.add(this);
    this.renderNow();
    renderFollowers(this);
  }

  private showFrame(): void {
    const { selector, frame, label } = this;
    const { outlines } = this.editor.canvas;
    if (this.outlines.length < 2) this.members.element.remove();
    if (!selector) {
      frame.remove();
      label.remove();
      return;
    }
    frame.classList.toggle('is-line', selector.component?.TRANSFORM === true);
    frame.hidden = false;
    this.members.element.removeAttribute('hidden');
    if (!frame.isConnected) outlines.append(frame);
    if (this.outlines.length > 1) frame.before(this.members.element);
    if (selector.component?.LINE_PATH) label.remove();
    else if (!label.isConnected) outlines.append(label);
  }

  setVisible(isVisible: boolean): void {
    this.frame.hidden = !isVisible;
    this.members.element.toggleAttribute('hidden', !isVisible);
    this.label.hidden = !isVisible;
  }

  renderNow(): void {
    const { selector } = this;
    if (!selector) return;
    // An undo or a co-editor may have taken something off the page.
    if (!selector.items.every(isPresent)) {
      this.editor.selectItems(selector.items.filter(isPresent));
      return;
    }
    const { SCALE } = this.editor;
    const { box } = selector;
    selector.draw(SCALE, box);
    // The outlines of the single members are hidden during a drag.
    if (this.outlines.length > 1 && this.editor.draggedComponents.length === 0) {
      this.members.draw(this.outlines, SCALE, this.editor.page?.drawnArea);
    }
    this.handles.classList.toggle('is-cropping', this.editor.CROPMODE);
    render(selector.locked ? '' : [drawHandles(selector, box, SCALE), this.moreHandles.map((draw) => draw(selector))], this.handles);
    const { width, height } = box;
    const { x, y, ...outer } = uprightBox(box);
    if (!this.isMoving) this.say(`${Math.round(width)} × ${Math.round(height)}`);
    // The label stands beneath the handles. Around something small these lie further out.
    const below = (y + outer.height / 2) * SCALE + Math.max(outer.height * SCALE, smallestHandled) / 2;
    this.label.style.transform = `translate(${(x + outer.width / 2) * SCALE}px, ${below}px) translateX(-50%)`;
  }

  /** Called now and then while the selection is moved: with each frame the label would be laid out anew. */
  sayPlace(): void {
    if (!this.isMoving || !this.selector) return;
    const { x, y } = uprightBox(this.selector.box);
    this.say(`${Math.round(x)}, ${Math.round(y)}`);
  }

  private say(words: string): void {
    // Writing the same text again would lay it out again.
    if (this.label.textContent !== words) this.label.textContent = words;
  }
}

/** The handles lie at least so far apart, in screen pixels: `.editor-handles`. */
const smallestHandled = 28;

function drawHandles(selector: QZ_Selector, box: TurnedBox, scale: number): unknown {
  const { component } = selector;
  const place = component?.ecoordinates;
  const own = component?.handles?.().map((handle, index) => drawOwn(handle, index, box, scale));
  if (place && 'startX' in place) {
    if (own) return own;
    const handle = (end: 'start' | 'end', x: number, y: number) =>
      html`<i class="qz-handle" data-end=${end} style="left: ${(x - box.x) * scale}px; top: ${(y - box.y) * scale}px"></i>`;
    return [handle('start', place.startX, place.startY), handle('end', place.endX, place.endY)];
  }
  const shown = shownSides(selector, scale, box);
  const handle = (side: Side) =>
    html`<i class="qz-handle" data-side=${side} ?hidden=${!shown.includes(side)} style="cursor: ${cursorOf(side, box.angle)}"></i>`;
  return [sides.map(handle), html`<i class="editor-rotate" ?hidden=${!isRotatable(selector, scale)}>${icon('rotate-clockwise')}</i>`, own];
}

/** The outline is turned with its component, and the handle lies on the page. */
function drawOwn({ x, y, look, label, cursor = 'move' }: Handle, index: number, box: TurnedBox, scale: number): unknown {
  const own = getCorner(0, 0, x - box.x - box.width / 2, y - box.y - box.height / 2, (-box.angle * Math.PI) / 180);
  const style = `left: calc(50% + ${own.x * scale}px); top: calc(50% + ${own.y * scale}px); cursor: ${cursor}`;
  return html`<i class="qz-handle is-${look}" data-own=${index} title=${label} style=${style}></i>`;
}
