import { render, svg } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { changes, cleanDoc, type DesignDocument, type DesignElement } from '../../../../contract/powerups/design.ts';
import { Stage } from '../../stage/Stage.ts';
import type { Work } from '../../stage/Work.ts';
import { DesignScene, type PageDrawing } from '../components/powerups/design/DesignScene.ts';

/** For tests: a stage over plain boxes, at any zoom and angle, with an undo that keeps whole texts. */
export function stageAtHand(els: readonly object[], { scale = 1, angle = 0, width = 400, height = 300 } = {}) {
  const holder = document.createElement('div');
  holder.style.cssText = `position: absolute; left: 80px; top: 60px; width: ${width}px; height: ${height}px; scale: ${scale}; rotate: ${angle}deg`;
  holder.tabIndex = -1;
  document.body.replaceChildren(holder);
  const picture = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  picture.setAttribute('viewBox', `0 0 ${width} ${height}`);
  picture.style.cssText = 'position: absolute; inset: 0; overflow: visible';
  const page = { id: 'page', w: width, h: height, els };
  const state = { text: JSON.stringify(cleanDoc({ pages: [page] })), undo: [] as string[], left: false };
  const read = () => cleanDoc(JSON.parse(state.text));

  const shape = ({ id, x, y, w, h, rot = 0, hidden }: DesignElement) =>
    svg`<g data-id=${id} display=${hidden ? 'none' : 'inline'}><rect x=${x} y=${y} width=${w} height=${h} fill="#cfd8ff" transform="rotate(${rot} ${x + w / 2} ${y + h / 2})" /></g>`;
  let elements: readonly DesignElement[] = [];
  const draw = (changed: readonly DesignElement[]) => {
    elements = changed;
    render(svg`${repeat(elements, ({ id }) => id, shape)}`, picture);
  };
  const drawing: PageDrawing = {
    draw: (shown) => draw(shown?.els ?? []),
    drawSome: (some) => draw(elements.map((element) => some.find(({ id }) => id === element.id) ?? element)),
    elementOf: (id) => holder.querySelector(`[data-id="${id}"]`),
  };
  const scene = new DesignScene(drawing);
  const work: Work<DesignDocument> = {
    get document() {
      return read();
    },
    draft: read,
    change(name, ...fields) {
      const document = read();
      const answer = Reflect.get(changes, name)(document, ...fields);
      const text = JSON.stringify(document);
      if (text !== state.text) state.undo.push(state.text);
      state.text = text;
      return answer as never;
    },
    room: { x: 0, y: 0, width: innerWidth, height: innerHeight },
    leave: () => {
      state.left = true;
    },
  };
  const stage = new Stage(holder, scene, work);
  holder.append(picture, stage.tools);
  const element = (id: string) => read().pages[0]?.els.find((each) => each.id === id);
  const store = (change: (document: DesignDocument) => void) => {
    const document = read();
    change(document);
    state.text = JSON.stringify(document);
    stage.show(read());
  };
  const undo = () => {
    state.text = state.undo.pop() ?? state.text;
    stage.show(read());
  };
  return { stage, state, element, store, undo, holder };
}
