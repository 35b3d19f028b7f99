/*
 * Turns presses on the canvas into strokes or erasures while the draw mode is on. The mode adds a
 * pointerdown listener, and press starts a gesture for the stroke or the eraser, as eraseMode
 * says. Both gestures convert the pointer to page units with toPage and report their way to
 * co-editors through startTelling. A finished stroke becomes a QZ_Draw component, and the eraser
 * deletes such components. The toolbar writes the settings; colour, width and opacity are read
 * when a gesture starts, so a later change leaves a running stroke as it is.
 */
import './pencil.css';
import { html, nothing } from 'lit';
import { hexToRGB } from '#common/utils/colours.ts';
import type { Point } from '#common/utils/geometry.ts';
import { distance, towards } from '#common/utils/points.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { colorButton, numberBox, type Property, toggleButton } from '#common/widgets/controls.ts';
import type { ChangeFields } from '#contract/rooms/changes.ts';
import { type Gesture, runGesture, type ScreenPoint } from '#stage/run-gesture.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { inPercent } from '../../components/base/rows.ts';
import { QZ_Draw } from '../../components/lines/QZ_Draw.ts';
import { OthersStrokes } from './OthersStrokes.ts';
import { PencilStroke } from './PencilStroke.ts';

/** How near to a stroke the eraser takes it, in page units. */
const eraserReach = 5;

/** The pencil. While its mode is on, the pointer draws or erases on the page, and each stroke becomes a component. */
export class DrawController {
  eraseMode = false;
  STRAIGHT = false;
  lineThickness = 3;
  lineColor = '#333333';
  /**
   * A fraction, 1 for full ink. The toolbar shows it through inPercent, from 5 to 100.
   */
  drawOpacity = 1;
  readonly others: OthersStrokes;
  /**
   * Null while the mode is off. Aborting it also removes the pointerdown listener.
   */
  private mode: AbortController | null = null;
  /** Keeps the pointer from what lies on the page. */
  private readonly sheet = Object.assign(document.createElement('div'), { className: 'editor-sketch' });

  constructor(private readonly editor: EditorController) {
    this.others = new OthersStrokes(editor);
  }

  /** The user may draw: while they edit, and on a board that is played where one may add to it. */
  private get mayDraw(): boolean {
    const { isHandlingPointer, PLAYMODE, rights } = this.editor;
    return isHandlingPointer || (PLAYMODE && rights.mayAdd);
  }

  get DRAWMODE(): boolean {
    return this.mode !== null;
  }

  toggleDrawMode(): void {
    // The result of hideDrawMode tells whether there was a mode to end, so a new one starts only
    // when there was none.
    if (!this.hideDrawMode()) this.showDrawMode();
  }

  showDrawMode(): void {
    const { editor } = this;
    editor.closeCompMode();
    // A second call while the mode is on stops here, or the listener would be added twice and a
    // press would draw two strokes.
    if (this.mode || !this.mayDraw) return;
    this.mode = new AbortController();
    // The listener ends with the mode or with the editor, whichever comes first. It captures, so
    // that press runs before the handlers of elements inside the holder and can keep the event
    // from them.
    const options = { capture: true, signal: AbortSignal.any([this.mode.signal, editor.lifetime]) };
    editor.canvas.holder.addEventListener('pointerdown', (event) => this.press(event), options);
    editor.canvas.area.append(this.sheet);
    editor.clearSelection();
    editor.redraw();
  }

  /** False when it was off. */
  hideDrawMode(): boolean {
    if (!this.mode) return false;
    this.mode.abort();
    this.mode = null;
    this.sheet.remove();
    this.editor.clearSelection();
    this.editor.redraw();
    return true;
  }

  /** The bar with pencil, eraser, colour, width and opacity. */
  tools(): unknown {
    if (!this.mode) return nothing;
    // The three buttons are one choice over two fields. Eraser sets STRAIGHT to false as well,
    // since its button shows as chosen only with that pair of values.
    const tool = (eraseMode: boolean, STRAIGHT: boolean): Property<boolean> => ({
      value: this.eraseMode === eraseMode && this.STRAIGHT === STRAIGHT,
      write: () => this.choose(eraseMode, STRAIGHT),
    });
    const setting = <Name extends 'lineColor' | 'lineThickness' | 'drawOpacity'>(name: Name): Property<this[Name]> => ({
      value: this[name],
      // Changing a setting leaves the eraser but keeps STRAIGHT: a new width picked after Eraser
      // leads back to Pencil, one picked during Straight line stays with it.
      write: (value) => {
        this[name] = value;
        this.choose(false);
      },
    });
    return html`<div class="qz-float editor-pencil" id="qzContentDraw" role="toolbar" aria-label="Drawing">
      ${toggleButton('Pencil', tool(false, false), 'pencil')} ${toggleButton('Straight line', tool(false, true), 'line')}
      ${toggleButton('Eraser', tool(true, false), 'eraser')}
      <i class="qz-split"></i>
      ${colorButton('Pencil colour', setting('lineColor'))}
      ${numberBox('Pencil width', setting('lineThickness'), { icon: null, unit: 'px', min: 1, max: 100, decimals: 0 })}
      ${numberBox('Pencil opacity', inPercent(setting('drawOpacity')), { icon: null, unit: '%', min: 5, max: 100, decimals: 0 })}
      <i class="qz-split"></i>
      <button class="qz-btn" @click=${() => this.hideDrawMode()}>Done</button>
    </div>`;
  }

  private choose(eraseMode: boolean, STRAIGHT = this.STRAIGHT): void {
    this.eraseMode = eraseMode;
    this.STRAIGHT = STRAIGHT;
    this.editor.redraw();
  }

  private press(event: PointerEvent): void {
    const { canvas, lifetime } = this.editor;
    const { mayDraw } = this;
    // The user may no longer edit the page.
    if (!mayDraw) this.hideDrawMode();
    // The client size leaves out the scroll bars. With a clientWidth of 800, a press on the holder
    // at an offsetX of 805 is on the bar and must scroll, not draw.
    const isOnScrollBar =
      event.target === canvas.holder && (event.offsetX > canvas.holder.clientWidth || event.offsetY > canvas.holder.clientHeight);
    // Returns before stopPropagation, so that these presses still reach the other handlers.
    if (!mayDraw || event.button !== 0 || isOnScrollBar || (event.target as Element).matches('.editor-hand')) return;
    event.stopPropagation();
    focusCanvas(canvas.holder);
    const start = () => (this.eraseMode ? this.startErasing(event) : this.startStroke(event));
    // The last function is a whole gesture without a move: it leaves a dot, or erases at the one
    // place that was pressed.
    runGesture(event, lifetime, start, () => start().end());
  }

  /** Shift draws straight. */
  private startStroke(from: ScreenPoint): Gesture {
    const stroke = new PencilStroke(this.toPage(from), hexToRGB(this.lineColor, this.drawOpacity), this.lineThickness);
    const telling = this.startTelling(stroke.start);
    this.editor.canvas.pages.append(stroke.element);
    return {
      cursor: 'crosshair',
      move: (event) => {
        // Read again at each move, so Shift can change in the middle of a stroke. PencilStroke
        // keeps the points in between, and letting go of Shift brings the curve back.
        const isStraight = this.STRAIGHT || event.shiftKey;
        // A quick pointer passes several points between two frames.
        const passed = [...event.getCoalescedEvents().slice(0, -1), event];
        stroke.extend(
          passed.map((each) => this.toPage(each)),
          isStraight,
        );
        // Co-editors get one point for a move, without the coalesced ones, which keeps the
        // messages few and their line a little coarser.
        telling.move(this.toPage(event), isStraight);
      },
      end: () => {
        telling.end();
        const { element } = this.drawComponent(stroke);
        // The stroke stays until its picture shows, so that nothing flickers.
        void Promise.allSettled([element.querySelector('img')?.decode()]).then(() => stroke.element.remove());
      },
      cancel() {
        telling.end();
        stroke.element.remove();
      },
    };
  }

  /**
   * Hands over the centre of the box, not its corner: a box that starts at 97 and is 106 wide is
   * loaded at 97 + 53 = 150.
   */
  private drawComponent(stroke: PencilStroke): QZ_Draw {
    const { box, dataUrl } = stroke.toPicture();
    const esize = { width: box.width, height: box.height };
    const drawing = Object.assign(new QZ_Draw(), { dataUrl, esize, originalEsize: esize });
    this.editor.loadNewComponent(drawing, box.x + box.width / 2, box.y + box.height / 2);
    // The panels of the drawing would be in the way of the next stroke.
    if (this.editor.isEditing) this.editor.outlineItems([drawing]);
    return drawing;
  }

  /** Whole drawings go as soon as they are touched, also between two places of a quick pointer. */
  private startErasing(from: ScreenPoint): Gesture {
    let last = this.toPage(from);
    const telling = this.startTelling(last);
    const erase = (to: Point) => {
      // Tests points 5 units apart, so that a fast move cannot jump over a thin line. A way of 12
      // units gives ceil(12 / 5) = 3 points, at 0, 5 and 10, and isHit adds the end. Without any
      // distance the list is empty and the end alone is tested.
      const way = Array.from({ length: Math.ceil(distance(last, to) / eraserReach) }, (_, step) => towards(last, to, step * eraserReach));
      const isHit = (drawing: QZ_Draw) => [...way, to].some((point) => drawing.hasInkAt(point, eraserReach));
      const drawings = this.editor.page?.childComponents.data.filter((component) => component instanceof QZ_Draw) ?? [];
      // The ink is tested last, as it takes a check for each point of the way. Locked, hidden and
      // not yet drawn components are left alone.
      const hit = drawings.filter((drawing) => drawing.isDrawn && !drawing.transformLock && !drawing.element.hidden && isHit(drawing));
      if (hit.length > 0) this.editor.editManager.deleteComponent(hit);
      last = to;
    };
    // Erases at the place of the press too, before the pointer moves.
    erase(last);
    const move = (event: PointerEvent) => {
      erase(this.toPage(event));
      // The call above has moved last on to the new point, so this reports the current place.
      telling.move(last, false);
    };
    return { cursor: 'crosshair', move, end: telling.end, cancel: telling.end };
  }

  /** Co-editors see the stroke while it is drawn. */
  private startTelling(start: Point) {
    // Taken once, so that the messages of a gesture keep naming the page on which it began.
    const { page } = this.editor;
    const { lineThickness: lineWidth, drawOpacity, eraseMode } = this;
    const send = (fields: ChangeFields['updateDraw']) => page && qz_main.rtc?.changeSync({ type: 'updateDraw', ...fields }, page);
    const [origX, origY] = [Math.round(start.x), Math.round(start.y)];
    const pen = { origX, origY, lineWidth, strokeStyle: hexToRGB(this.lineColor, drawOpacity), eraseMode, drawOpacity };
    // Each message also carries the rounded place of the one before. After 100, 100 and 100, 140,
    // the message for 100, 180 has a last_mouseY of 140.
    let last = { last_mouseX: origX, last_mouseY: origY };
    const tell = (event: 'mousedown' | 'mousemove', point: Point, STRAIGHT: boolean) => {
      const [x, y] = [Math.round(point.x), Math.round(point.y)];
      send({ event, x, y, ...last, STRAIGHT, ...pen });
      last = { last_mouseX: x, last_mouseY: y };
    };
    tell('mousedown', start, this.STRAIGHT);
    return {
      move: (point: Point, isStraight: boolean) => tell('mousemove', point, isStraight),
      end: () => send({ event: 'mouseup', drawOpacity }),
    };
  }

  private toPage(pointer: ScreenPoint): Point {
    return this.editor.keepOnPage(this.editor.canvas.toPage(pointer, this.editor.SCALE));
  }
}

declare global {
  interface QZ_Main {
    drawController?: DrawController;
  }
}
