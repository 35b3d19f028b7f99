/*
 * Opens a real Stage in the document over one of three kinds of content: plain boxes, wireframe
 * widgets or a floor plan. Each opener builds a scene and a form that turns stored text into a
 * document and back, and leaves the rest to stageOver. There a single text is the whole truth:
 * changes, undo and store all replace it, and read parses it anew, so a document held from before
 * doesn't follow. Opening a stage replaces what the body held.
 */
import { svg } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { inNextFrame } from '#common/utils/next-frame.ts';
import { cleanDoc, type DesignDocument, type DesignElement, designChanges } from '#contract/powerups/design.ts';
import { type FloorPlan, floorPlanChanges, floorPlanForm, readFloorPlan, U } from '#contract/powerups/floor-plan.ts';
import { readWireframe } from '#contract/powerups/wireframe.ts';
import { renderSVG } from '#stage/render-svg.ts';
import type { Scene } from '#stage/Scene.ts';
import { Stage } from '#stage/Stage.ts';
import type { Work } from '#stage/Work.ts';
import { DesignScene, type PageDrawing } from '../powerups/design/DesignScene.ts';
import { drawPlan } from '../powerups/floor-plan/drawing/draw-plan.ts';
import { themeOf } from '../powerups/floor-plan/drawing/look.ts';
import { planExtent } from '../powerups/floor-plan/extent.ts';
import { PlanCanvas } from '../powerups/floor-plan/PlanCanvas.ts';
import { PlanScene } from '../powerups/floor-plan/PlanScene.ts';
import { wireframeChanges } from '../powerups/wireframe/document/changes.ts';
import { screenGround, type WireframeScreen } from '../powerups/wireframe/document/screen.ts';
import { storedForm } from '../powerups/wireframe/drawing/stored.ts';
import { arrangeScreen } from '../powerups/wireframe/layout/arrange.ts';
import { ScreenCanvas } from '../powerups/wireframe/ScreenCanvas.ts';
import { WireframeScene } from '../powerups/wireframe/WireframeScene.ts';

interface Options {
  readonly scale?: number;
  readonly angle?: number;
  readonly width?: number;
  readonly height?: number;
}

/** Opens a stage over plain boxes for tests, at any zoom and angle, with an undo that keeps whole texts. */
export function stageAtHand(els: readonly object[], { width = 400, height = 300, ...options }: Options = {}) {
  const picture = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  picture.setAttribute('viewBox', `0 0 ${width} ${height}`);
  picture.style.cssText = 'position: absolute; inset: 0; overflow: visible';
  // Turns about the middle of the box: at x 10 with w 40, about 30. The data-id is what elementOf
  // looks for.
  const shape = ({ id, x, y, w, h, rot = 0, hidden }: DesignElement) =>
    svg`<g data-id=${id} display=${hidden ? 'none' : 'inline'}><rect x=${x} y=${y} width=${w} height=${h} fill="#cfd8ff" transform="rotate(${rot} ${x + w / 2} ${y + h / 2})" /></g>`;
  let elements: readonly DesignElement[] = [];
  const draw = (changed: readonly DesignElement[]) => {
    elements = changed;
    // Keyed by id, so an element keeps its node when the order changes, and references to the node
    // stay right.
    renderSVG(svg`${repeat(elements, ({ id }) => id, shape)}`, picture);
  };
  const drawing: PageDrawing = {
    draw: (shown) => draw(shown?.els ?? []),
    // Goes through the elements drawn before, so the order stays and changes for unknown ids are
    // dropped.
    drawSome: (some) => draw(elements.map((element) => some.find(({ id }) => id === element.id) ?? element)),
    elementOf: (id) => picture.querySelector(`[data-id="${id}"]`),
  };
  const page = { id: 'page', w: width, h: height, els };
  const form = { changes: designChanges, read: (text: string) => cleanDoc(JSON.parse(text)), write: JSON.stringify };
  // Cleaned before it is written, as each read cleans too, so the text starts in the form that
  // `change` compares with.
  const text = form.write(cleanDoc({ pages: [page] }));
  const { read, ...rest } = stageOver<DesignDocument>(new DesignScene(drawing), picture, text, form, { width, height, ...options });
  return { ...rest, element: (id: string) => read().pages[0]?.els.find((each) => each.id === id) };
}

/** Opens a stage over widgets on a bare screen, for tests. */
export function screenAtHand(nodes: readonly object[], { width = 400, height = 300, ...options }: Options = {}) {
  const canvas = new ScreenCanvas(
    () => {},
    () => {},
  );
  canvas.svg.style.cssText = 'position: absolute; inset: 0; width: 100%; height: 100%';
  const look = { theme: 'outline', mode: 'light', accent: '', font: '' } as const;
  const setting = { device: 'none', sizeMode: 'free', hand: { w: width, h: height } };
  const arranged = (document: object): WireframeScreen => arrangeScreen(readWireframe(structuredClone(document)), setting, look);
  const scene = new WireframeScene({
    arranged,
    draw: (screen, moving) => canvas.draw(screen, { edit: true, ...(moving && { moving }) }),
    elementOf: (id) => canvas.elementOf(id),
    hideWords: (words) => canvas.hideWords(words),
  });
  const form = {
    changes: wireframeChanges,
    // Arranges anew at each read, as the text holds what storedForm gives for the screen.
    read: (text: string) => arranged(JSON.parse(text)),
    write: (document: WireframeScreen) => JSON.stringify(storedForm(document)),
  };
  const text = form.write(arranged({ nodes, device: 'none' }));
  const { read, ...rest } = stageOver<WireframeScreen>(scene, canvas.svg, text, form, { width, height, ...options });
  // The ground is worked out once at the opening, while node and nodes read the current text.
  return {
    ...rest,
    ground: screenGround(read()),
    node: (id: string) => read().nodes.find((each) => each.id === id),
    nodes: () => read().nodes,
  };
}

/** Opens a stage over a floor plan whose stamps all have this drawing, for tests. */
export function planAtHand(plan: object, inner: string, options: Options = {}) {
  const canvas = new PlanCanvas();
  canvas.svg.style.cssText = 'position: absolute; inset: 0; width: 100%; height: 100%; overflow: visible';
  const look = { theme: 'soft', showDims: false, units: 'm', fontScale: 'm' };
  const text = floorPlanForm.write(readFloorPlan(plan));
  const form = { changes: floorPlanChanges, read: (text: string) => readFloorPlan(floorPlanForm.read(text)), write: floorPlanForm.write };
  // Taken once from the plan at the start: later drawings work out their plates anew, but keep
  // this frame.
  const { frame } = planExtent(form.read(text), look);
  const drawn = (plan: FloorPlan, written?: string) => {
    const { plates } = planExtent(plan, look);
    const artwork = () => ({ viewBox: '0 0 40 40', inner });
    canvas.draw(drawPlan(plan, look, { plates, written, artwork }), frame, themeOf(look.theme), true);
    return plates;
  };
  const scene = new PlanScene({ canvas, frame, look, drawPlan: drawn });
  // The frame is in grid units: 14 of them make a holder 14 * U pixels wide. Width and height in
  // the options win over it.
  return { ...stageOver<FloorPlan>(scene, canvas.svg, text, form, { width: frame.w * U, height: frame.h * U, ...options }), scene };
}

/**
 * Writing an unchanged document must give the same text again, since `change` compares texts to
 * see whether anything is new.
 */
interface Form<Document> {
  readonly changes: object;
  read(text: string): Document;
  write(document: Document): string;
}

function stageOver<Document>(
  scene: Scene<Document>,
  picture: Element,
  text: string,
  form: Form<Document>,
  { scale = 1, angle = 0, width, height }: Options,
) {
  const holder = document.createElement('div');
  // Scale and rotation act about the middle, so a holder of 400 by 300 has its middle at 280, 210
  // at any zoom and angle.
  holder.style.cssText = `position: absolute; left: 80px; top: 60px; width: ${width}px; height: ${height}px; scale: ${scale}; rotate: ${angle}deg`;
  holder.tabIndex = -1;
  document.body.replaceChildren(holder);
  const state = { text, undo: [] as string[], left: false };
  const read = () => form.read(state.text);
  const work: Work<Document> = {
    get document() {
      return read();
    },
    draft: read,
    change(name, ...fields) {
      const document = read();
      // The change alters the document in place. If it throws, neither the text nor the undo list
      // is touched.
      const answer = Reflect.get(form.changes, name)(document, ...fields);
      const next = form.write(document);
      if (next !== state.text) state.undo.push(state.text);
      state.text = next;
      return answer as never;
    },
    room: { x: 0, y: 0, width: innerWidth, height: innerHeight },
    leave: () => {
      state.left = true;
    },
  };
  const stage = new Stage(holder, scene, work);
  holder.append(picture, stage.tools);
  /** What a co-editor does. As in the window, the next frame draws it. */
  const store = (change: (document: Document) => void) => {
    const document = read();
    change(document);
    state.text = form.write(document);
    // Reads when the frame comes, so after several stores in a row the last text is drawn.
    inNextFrame(() => stage.show(read()));
  };
  const undo = () => {
    // Puts back a whole text, so it also takes away what `store` has added since: after a change
    // from A to B and a co-editor's from B to C, it returns to A. With nothing to undo, the text
    // stays.
    state.text = state.undo.pop() ?? state.text;
    stage.show(read());
  };
  return { stage, state, store, undo, holder, read };
}
