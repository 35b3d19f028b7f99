import { clamp } from '#contract/clamp.ts';
import './minimap.css';
import { html, render } from 'lit';
import { icon } from '#common/icons.ts';
import type { Box } from '#common/utils/geometry.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { centerOnPlace } from '../../canvas/view/page-layer.ts';
import { boxAround } from '../../model/box-around.ts';

const size = { width: 232, height: 148 };
/** How near to the right edge a name stands left of its arrow, in pixels. */
const nameRoom = 50;

/** The page, the part of it that is in view, and where the others point. A press or a drag on it moves the canvas. */
export class MinimapController {
  readonly cursorMarkers = new Map<string, HTMLElement>();
  /** Pixels of the map for each page unit. */
  scaleFactor = 1;
  /** The place of the page in the map's top left corner. */
  private origin = { x: 0, y: 0 };
  private readonly element = Object.assign(document.createElement('div'), { className: 'minimap', ariaHidden: 'true' });
  private readonly viewport = Object.assign(document.createElement('div'), { className: 'minimap-viewport' });

  constructor(private readonly editor: EditorController) {
    const options = { signal: editor.lifetime };
    Object.assign(this.element.style, { width: `${size.width}px`, height: `${size.height}px` });
    editor.canvas.holder.addEventListener('scroll', () => this.element.isConnected && this.updateViewport(), options);
    this.element.addEventListener('pointerdown', (event) => this.drag(event), options);
  }

  plotMap(): HTMLElement {
    const { editor } = this;
    const components = editor.loadedPages.toReversed().flatMap((page) => page.childComponents.data);
    const whole = boxAround([editor.boxToFit, ...components]);
    const scale = Math.min(1, (size.width - 8) / whole.width, (size.height - 8) / whole.height);
    this.scaleFactor = scale;
    this.origin = { x: whole.x - (size.width / scale - whole.width) / 2, y: whole.y - (size.height / scale - whole.height) / 2 };
    this.clearMap();
    this.element.append(this.picture(editor.boxToFit, components), this.viewport);
    this.updateViewport();
    for (const sessionID of qz_main.cursorController?.remoteCursors.keys() ?? []) this.placeCursor(sessionID);
    return this.element;
  }

  clearMap(): void {
    this.element.replaceChildren();
    this.cursorMarkers.clear();
  }

  /** Draws the view as a box that stays inside the map. */
  updateViewport(): void {
    const seen = this.toMap(this.editor.areaAround(0));
    const [width, height] = [Math.min(seen.width, size.width), Math.min(seen.height, size.height)];
    const [left, top] = [clamp(seen.x, 0, size.width - width), clamp(seen.y, 0, size.height - height)];
    Object.assign(this.viewport.style, { width: `${width}px`, height: `${height}px`, translate: `${left}px ${top}px` });
  }

  /** This point of the map comes to the middle of the canvas. */
  updateWhiteboardPosition(x: number, y: number): void {
    centerOnPlace(this.editor, this.origin.x + x / this.scaleFactor, this.origin.y + y / this.scaleFactor);
  }

  cursorMoved(sessionID: string): void {
    if (this.element.isConnected) this.placeCursor(sessionID);
  }

  hideCursor(sessionID: string): void {
    this.cursorMarkers.get(sessionID)?.toggleAttribute('hidden', true);
  }

  private placeCursor(sessionID: string): void {
    const cursors = qz_main.cursorController;
    const pointer = cursors?.remoteCursors.get(sessionID);
    if (!pointer || pointer.gone || !cursors?.displayCursors) return;
    let marker = this.cursorMarkers.get(sessionID);
    if (!marker) {
      marker = this.element.appendChild(Object.assign(document.createElement('div'), { className: 'qz-cursor' }));
      marker.style.setProperty('--peer', pointer.color);
      marker.classList.toggle('is-speaking', pointer.clientid === cursors.speakingClient);
      render(html`${icon('pointer-filled')}<span>${pointer.name}</span>`, marker);
      this.cursorMarkers.set(sessionID, marker);
    }
    const { x, y } = this.toMap({ x: pointer.left, y: pointer.top, width: 0, height: 0 });
    marker.classList.toggle('is-flipped', x > size.width - nameRoom);
    marker.style.translate = `${x - 2}px ${y - 2}px`;
    marker.hidden = false;
  }

  /** The rectangle is held where it was taken; beside it, it comes to the pointer. */
  private drag(press: PointerEvent): void {
    const { element } = this;
    const { left, top } = element.getBoundingClientRect();
    const seen = this.toMap(this.editor.areaAround(0));
    const middle = { x: seen.x + seen.width / 2 - press.clientX, y: seen.y + seen.height / 2 - press.clientY };
    const offset = press.target === this.viewport ? middle : { x: -left, y: -top };
    const move = ({ clientX, clientY }: PointerEvent) => this.updateWhiteboardPosition(clientX + offset.x, clientY + offset.y);
    element.setPointerCapture(press.pointerId);
    element.onpointermove = (event) => event.buttons === 1 && move(event);
    element.onlostpointercapture = () => {
      element.onpointermove = null;
    };
    move(press);
  }

  /** Boxes are enough at this size, and cost next to nothing on a page of thousands. */
  private picture(paper: Box, components: readonly Box[]): HTMLCanvasElement {
    const canvas = Object.assign(document.createElement('canvas'), { width: size.width * 2, height: size.height * 2 });
    const pen = canvas.getContext('2d') as CanvasRenderingContext2D;
    pen.scale(2, 2);
    const fill = (box: Box, color: string) => {
      const { x, y, width, height } = this.toMap(box);
      pen.fillStyle = color;
      pen.fillRect(x, y, Math.max(width, 1), Math.max(height, 1));
    };
    fill(paper, '#ffffff');
    for (const component of components) fill(component, '#19211e38');
    return canvas;
  }

  private toMap({ x, y, width, height }: Box): Box {
    const { origin, scaleFactor: scale } = this;
    return { x: (x - origin.x) * scale, y: (y - origin.y) * scale, width: width * scale, height: height * scale };
  }
}

declare global {
  interface QZ_Main {
    minimapController?: MinimapController;
  }
}
