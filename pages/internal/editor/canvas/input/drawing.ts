import type { Point } from '#common/utils/geometry.ts';
import { boxBetween } from '#common/utils/geometry.ts';
import { keysWaitFor } from '#common/utils/keys.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { announce } from '#common/widgets/announce.ts';
import { endNotice } from '#common/widgets/notice.ts';
import { type Gesture, runGesture, type ScreenPoint } from '#stage/run-gesture.ts';
import { kindTitleOf } from '../../components/base/layers.ts';
import { twins } from '../../components/base/twins.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { EditorController } from '../EditorController.ts';
import { startGuides } from '../selection/guiding.ts';
import type { WritableEditor } from '../WritableEditor.ts';
import { type Placeable, startPlacing } from './start-placing.ts';

let mode: AbortController | undefined;
let invitation = '';

/** What a kind may have a say in when the user places it. */
export interface PlacedByHand {
  /** The pointer holds the new component by its middle, and not by its corner. */
  readonly isHeldByMiddle?: boolean;
  /** Gives it the size of its words, and from then on with each change of them. It has to stand in the document. */
  hugWords?(): void;
}

/** Components are drawn on the page with the pointer. */
export const drawingOperations = {
  /**
   * The next drag on the canvas draws a component of this kind, and a click places one of its usual size. Escape ends it.
   */
  async drawThisComp(type: string, sketchType = twins[type], values: object = {}): Promise<void> {
    const endWaiting = catchPress(this);
    const component = await keysWaitFor(this.newComponent(this.inFidelity(type, sketchType)));
    const pressed = endWaiting();
    if (!component || !this.mayDraw()) return;
    this.startWith(component, values);
    qz_main.drawController?.hideDrawMode();
    this.putSelectionAway();
    if (pressed) {
      const [from, to] = await pressed;
      if (!from) return;
      if (!to) return this.placeComponent(component, placeInHand(this, component, from));
      const drawing = startDrawing(this, from, component);
      drawing.move(to);
      return drawing.end();
    }
    this.closeCompMode();
    this.openCompMode(type);
    invitation = `Now draw ${this.compShortcutNames[type] ?? kindTitleOf(component)} on page`;
    display_ActionIndicator(invitation);
    announce('Enter places it');
    this.redraw();
    mode = new AbortController();
    const options = { signal: AbortSignal.any([mode.signal, this.lifetime]) };
    const { holder } = this.canvas;
    const press = (event: PointerEvent) => {
      const isOnCanvas = event.button === 0 && holder.contains(event.target as Node);
      const placeHere = () => {
        this.closeCompMode();
        this.placeComponent(component, placeInHand(this, component, event));
      };
      // The corner lies where the button was pressed, not where the movement counted as a drag.
      if (isOnCanvas) runGesture(event, this.lifetime, () => startDrawing(this, event, component), placeHere);
      else this.closeCompMode();
    };
    // The component follows the pointer, so that one sees where a click would place it. A line has two ends to draw first.
    const { element } = component;
    const follow = (event: PointerEvent) => {
      if (event.buttons > 0 || component.TRANSFORM) return;
      const isOnCanvas = holder.contains(event.target as Node);
      element.toggleAttribute('data-in-hand', isOnCanvas);
      if (!isOnCanvas) element.remove();
      else if (!element.isConnected) this.canvas.pages.append(element);
      component.ecoordinates = placeInHand(this, component, event);
    };
    const letGo = () => {
      element.removeAttribute('data-in-hand');
      element.remove();
    };
    mode.signal.addEventListener('abort', letGo);
    addEventListener('pointermove', follow, options);
    addEventListener('pointerdown', press, options);
    const useKey = (event: KeyboardEvent) => {
      if (event.key === 'Escape') {
        this.closeCompMode();
        // The next one leaves play mode. An open menu takes it for itself.
        if (this.PLAYMODE && !(event.target as Element).closest('.qz-popover')) event.preventDefault();
      }
      if (event.key !== 'Enter' || !(event.target as Element).matches('body, #qzclipboard')) return;
      event.preventDefault();
      event.stopPropagation();
      void placeByKey(this, component);
    };
    addEventListener('keydown', useKey, { ...options, capture: true });
  },

  /** Whether the next press may be that of a tool. */
  mayDraw(): boolean {
    return this.isHandlingPointer;
  },

  /** What is placed by hand starts with these values, and else with those that the editor has for its kind. */
  startWith(component: QZ_Component, values: object): void {
    Object.assign(component, this.startingValues[component.NAME], values);
  },

  /** Clears the selection for a tool. If that was a frame, what the tool adds without the pointer goes into it. */
  putSelectionAway(): void {
    const selected = this.selectorResize.selector?.component;
    if (selected?.SECTION) this.frameBeforeTool = selected;
    this.clearSelection();
  },

  /** A press on a control that offers a kind: dragged, it brings a new one to where it is dropped. */
  dragThisComp(press: PointerEvent, type: string): void {
    if (press.button !== 0) return;
    const load = async (): Promise<Placeable | null> => {
      const component = await this.newComponent(type);
      return component && { components: [component], add: (x, y) => this.placeComponent(component, { x, y }) };
    };
    runGesture(press, this.lifetime, () => {
      this.clearSelection();
      return startPlacing(this, load());
    });
  },

  /** Whether the sketchy kit is chosen. A board has only the clean one. */
  get isSketchy(): boolean {
    return this.fidelityType === 'sketch' && !qz_main.IDEAMODE;
  },

  /** The kind that is placed for a clean one: its twin, where it has one and the sketchy kit is chosen. */
  inFidelity(type: string, sketchType = twins[type]): string {
    return (this.isSketchy && sketchType) || type;
  },

  /** Chooses the kit that palette, launcher and keys place from. The project keeps it, whichever co-editor saves next. */
  setFidelityType(fidelityType: 'wire' | 'sketch'): void {
    if (fidelityType === this.fidelityType) return;
    this.closeCompMode();
    takeFidelityType(this, fidelityType);
    qz_main.rtc?.sectionSync('fidelity', `<fidelity>${fidelityType}</fidelity>`);
    QZ_ChangeManager.CHANGED(true);
  },

  /** A component of this kind waits for a press on the page, until `closeCompMode()`. */
  openCompMode(type: string): void {
    this.compMode = type;
    this.canvas.holder.classList.add('is-drawing');
  },

  closeCompMode(): void {
    mode?.abort();
    if (this.compMode) {
      endNotice(invitation);
      this.redraw();
    }
    this.compMode = null;
    this.canvas.holder.classList.remove('is-drawing');
  },

  /** As long as it is selected, letters write in it, and the next one goes beneath it. */
  notePlaced(component: QZ_Component | null): void {
    this.justPlaced = component;
  },

  /**
   * Adds a component with its corner at this place, and selects it. In a text one can write at once; it is as wide as its words, unless it was
   * given a width or its box `isDrawn`. What it takes `besides` is a part of the same step.
   */
  placeComponent(component: QZ_Component & PlacedByHand, { x, y }: Readonly<Point>, isDrawn = false, besides?: () => void): void {
    qz_main.drawController?.hideDrawMode();
    this.foldFloatingSide();
    if (component.hugWords && !isDrawn && component.width === component.defaults.esize.width) {
      this.canvas.pages.append(component.element);
      component.hugWords();
      component.element.remove();
    }
    const add = () => {
      this.loadNewComponent(component, x + component.width / 2, y + component.height / 2);
      besides?.();
    };
    QZ_ChangeManager.edit([component], add);
    this.selectComponent(component);
    this.notePlaced(component);
    if (component.growsWithText) this.editText();
  },
} satisfies ThisType<WritableEditor>;

/** The corner of a new component that the pointer holds. */
export function placeInHand(editor: EditorController, component: QZ_Component & PlacedByHand, event: ScreenPoint): Point {
  const { x, y } = editor.canvas.toPage(event, editor.SCALE);
  if (!component.isHeldByMiddle) return rounded({ x, y });
  const corner = { x: x - component.width / 2, y: y - component.height / 2 };
  return rounded(editor.page?.frames?.bringIn(component, corner) ?? corner);
}

/** The project has another kit, whoever has chosen it. */
export function takeFidelityType(editor: WritableEditor, fidelityType: string): void {
  if (fidelityType === 'wire' || fidelityType === 'sketch') editor.fidelityType = fidelityType;
  qz_main.componentList?.redraw();
  editor.redraw();
}

/** A quick user presses on the page before the code of a tool is there: that click or drag is the tool's. Ends with its two ends. */
function catchPress(editor: EditorController): () => Promise<PointerEvent[]> | undefined {
  const waiting = new AbortController();
  let pressed: Promise<PointerEvent[]> | undefined;
  const press = (event: PointerEvent) => {
    if (event.button !== 0) return;
    event.stopPropagation();
    pressed = new Promise((resolve) => {
      const ends = [event];
      const end = () => resolve(ends);
      const move = (to: PointerEvent) => {
        ends[1] = to;
      };
      runGesture(event, editor.lifetime, () => ({ cursor: 'crosshair', move, end, cancel: () => resolve([]) }), end);
    });
  };
  editor.canvas.holder.addEventListener('pointerdown', press, {
    capture: true,
    signal: AbortSignal.any([waiting.signal, editor.lifetime]),
  });
  return () => {
    waiting.abort();
    return pressed;
  };
}

/** Enter places the component where the pointer holds it, or else where there is room. */
async function placeByKey(editor: EditorController, component: QZ_Component): Promise<void> {
  const { x, y } = component;
  const isHeld = component.element.isConnected;
  editor.closeCompMode();
  if (isHeld) return editor.placeComponent(component, { x, y });
  const list = await editor.use('componentList');
  list?.place({ components: [component], add: (x, y) => editor.placeComponent(component, { x, y }) });
}

/** Shift keeps both sides equal. */
function startDrawing(editor: EditorController, from: ScreenPoint, component: QZ_Component): Gesture {
  const guides = startGuides(editor);
  const pressed = rounded(editor.canvas.toPage(from, editor.SCALE));
  component.element.removeAttribute('data-in-hand');
  editor.canvas.pages.append(component.element);
  const finish = () => {
    guides.remove();
    editor.closeCompMode();
  };
  return {
    cursor: 'crosshair',
    move: (event) => {
      // The corner at which the drawing began lines up as well.
      const first = guides.snap({ ...pressed, width: 0, height: 0 }, event, { x: [0], y: [0] });
      const start = rounded({ x: pressed.x + (first.x ?? 0), y: pressed.y + (first.y ?? 0) });
      const free = editor.canvas.toPage(event, editor.SCALE);
      const moving = { x: [free.x < start.x ? 0 : 1], y: [free.y < start.y ? 0 : 1] } as const;
      const snap = guides.snap(boxBetween(start, free), event, moving);
      const end = rounded({ x: free.x + (snap.x ?? 0), y: free.y + (snap.y ?? 0) });
      const side = Math.max(Math.abs(end.x - start.x), Math.abs(end.y - start.y));
      const square = { x: start.x + side * (end.x < start.x ? -1 : 1), y: start.y + side * (end.y < start.y ? -1 : 1) };
      span(component, start, event.shiftKey ? square : end);
    },
    end: () => {
      finish();
      editor.placeComponent(component, component, true);
    },
    cancel: finish,
  };
}

const rounded = ({ x, y }: Point): Point => ({ x: Math.round(x), y: Math.round(y) });

function span(component: QZ_Component, start: Point, end: Point): void {
  const { x, y, width, height } = boxBetween(start, end);
  if (component.TRANSFORM) component.ecoordinates = { startX: start.x, startY: start.y, endX: end.x, endY: end.y };
  else Object.assign(component, { ecoordinates: { x, y }, esize: { width, height } });
}
