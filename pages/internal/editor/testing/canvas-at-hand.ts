import type { Point } from '#common/utils/geometry.ts';
import type { Change } from '#contract/rooms/changes.ts';
import type { Feature } from '../features/Feature.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import '../window/editor.css';
import { EditorWindow } from '../window/EditorWindow.ts';
import { nextFrame } from './next-frame.ts';
import { openTestEditor } from './openTestEditor.ts';

export { nextFrame };

/** Opens a whole editor window for tests, with an empty page and a pointer that goes by page units. `sent` has the changes that co-editors get, `told` what the room hears besides. */
export async function canvasAtHand(...features: Feature[]) {
  const { editor, pageOf } = await openTestEditor({ page: '' }, undefined, undefined, undefined, { features });
  const sent: Change[] = [];
  const told: object[] = [];
  const root = Object.assign(document.createElement('div'), { style: 'height: 100vh' });
  document.body.replaceChildren(root);
  new EditorWindow(editor, root);
  editor.start();
  const tell = (cmd: string, fields: object) => told.push({ cmd, ...fields });
  Object.assign(qz_main, {
    rtc: {
      changeSync: (change: Change) => sent.push(change),
      send: tell,
      announce: tell,
      isKept: () => false,
      nextEdit: () => undefined,
      settled: async () => {},
      memberCollection: { data: [] },
    },
  });
  const page = pageOf('page');

  const send = (type: string, { x, y }: Point, more: PointerEventInit = {}) => {
    const { left, top } = editor.canvas.area.getBoundingClientRect();
    const [clientX, clientY] = [left + x * editor.SCALE, top + y * editor.SCALE];
    const event = new PointerEvent(type, { clientX, clientY, bubbles: true, cancelable: true, ...more });
    document.elementFromPoint(clientX, clientY)?.dispatchEvent(event);
  };
  /** Presses at the first point and releases at the last. */
  const drag = async (...points: Point[]) => {
    await nextFrame();
    for (const [index, point] of points.entries()) send(index === 0 ? 'pointerdown' : 'pointermove', point, { buttons: 1 });
    send('pointerup', points.at(-1) as Point);
    await nextFrame();
  };
  return {
    editor,
    page,
    sent,
    told,
    send,
    drag,
    async doubleClick(point: Point) {
      await drag(point);
      await drag(point);
      send('dblclick', point);
      await nextFrame();
    },
    /** Adds a component without an undo step. */
    async add<Kind extends QZ_Component>(type: string, values: Partial<Kind> = {}): Promise<Kind> {
      const component = Object.assign((await editor.newComponent(type)) as Kind, values);
      page.addComponent(component);
      return component;
    },
  };
}
