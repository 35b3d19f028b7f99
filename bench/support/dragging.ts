import type { EditorController } from '#editor/canvas/EditorController.ts';
import { openTestEditor } from '#editor/testing/openTestEditor.ts';
import { EditorWindow } from '#editor/window/EditorWindow.ts';
import { amount } from '../benchmark.ts';
import '#editor/window/editor.css';
import { painted } from './editor.ts';
import { storedPage } from './stored-page.ts';

const steps = amount(60, 12);

/** A whole editor window with a page for each of these numbers of components. */
export async function openCanvas(...counts: number[]) {
  const { editor, pageOf } = await openWindow(Object.fromEntries(counts.map((count) => [`with${count}`, storedPage(count)])));
  return { editor, show: (count: number) => editor.viewPage(pageOf(`with${count}`)) };
}

/** A whole editor window with these pages, each a saved form by its id. */
export async function openWindow(pages: Record<string, string>) {
  const opened = await openTestEditor(pages);
  document.body.replaceChildren();
  new EditorWindow(opened.editor, document.body);
  opened.editor.start();
  opened.editor.showPageStart();
  return opened;
}

/** Selects so many components and presses the first. Answers what sends the pointer's further events, so far from the press. */
export function pressFirst(editor: EditorController, count: number): (type: string, x: number, y: number) => void {
  const components = editor.page?.childComponents.data.slice(0, count) ?? [];
  if (editor.selectedItems.length !== count) editor.selectItems(components);
  const { element } = components[0] as (typeof components)[0];
  const { left, top } = element.getBoundingClientRect();
  const send = (type: string, x: number, y: number) =>
    element.dispatchEvent(new PointerEvent(type, { clientX: left + 10 + x, clientY: top + 10 + y, buttons: 1, bubbles: true }));
  send('pointerdown', 0, 0);
  return send;
}

/** A page that has just opened is still being painted. */
export async function settled(): Promise<void> {
  for (let frame = 0; frame < amount(10, 2); frame++) await painted();
}

/** Drags so many components about. Answers the 95th percentile of the frame times. */
export async function dragInEditor(editor: EditorController, count: number): Promise<number> {
  const send = pressFirst(editor, count);
  send('pointermove', 5, 5);
  const time = await slowFrame((step) => send('pointermove', 5 + step * 3, 5 + step * 2));
  dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  return time;
}

/** Gives the elements of as many components their places directly. */
export const dragByHand = (editor: EditorController, count: number): Promise<number> =>
  moveByHand((editor.page?.childComponents.data.slice(0, count) ?? []).map(({ element }) => element));

/** Gives these elements their places directly. In a drawing that shows smaller they go farther by `factor`. */
export async function moveByHand(elements: readonly (HTMLElement | SVGElement)[], factor = 1): Promise<number> {
  const time = await slowFrame((step) => {
    requestAnimationFrame(() => {
      for (const element of elements) element.style.translate = `${step * 3 * factor}px ${step * 2 * factor}px`;
    });
  });
  for (const element of elements) element.style.translate = '';
  return time;
}

/** Drags what is selected on a stage, drawn in these elements. The first is pressed, so far from its corner. Answers as `dragInEditor`. */
export async function dragOnStage(elements: readonly SVGElement[], inset = { x: 5, y: 5 }): Promise<number> {
  const [element] = elements as [SVGElement];
  const { x, y } = element.getBoundingClientRect();
  const send = (type: string, dx: number, dy: number) =>
    element.dispatchEvent(new PointerEvent(type, { clientX: x + inset.x + dx, clientY: y + inset.y + dy, buttons: 1, bubbles: true }));
  send('pointerdown', 0, 0);
  send('pointermove', 5, 5);
  if (elements.some(({ style }) => !style.translate)) throw new Error('Nothing moves');
  const time = await slowFrame((step) => send('pointermove', 5 + step * 3, 5 + step * 2));
  dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  return time;
}

/**
 * The times from one picture to the next while something moves; nine of ten good frames do not make up for a slow one. Two neighbours count
 * together: much work after little ends late, but no picture is missed for it.
 */
export async function slowFrame(move: (step: number) => void): Promise<number> {
  return (await frameTimes(move))[Math.floor(steps * 0.95)] as number;
}

/** The mean of the slowest tenth of such times, for a way on which few steps take much longer than the others: one of them would stand for all. */
export async function slowFrames(move: (step: number) => void): Promise<number> {
  const slowest = (await frameTimes(move)).slice(-steps / 10);
  return slowest.reduce((sum, time) => sum + time) / slowest.length;
}

/** The shortest first. */
async function frameTimes(move: (step: number) => void): Promise<number[]> {
  const times: number[] = [];
  await settled();
  let [former, last] = [await nextFrame(), await nextFrame()];
  for (let step = 0; step < steps; step++) {
    move(step);
    const now = await nextFrame();
    times.push((now - former) / 2);
    [former, last] = [last, now];
  }
  return times.sort((one, other) => one - other);
}

/** Answers the time at which the browser has finished the picture. */
const nextFrame = async (): Promise<number> => {
  await painted();
  return performance.now();
};
