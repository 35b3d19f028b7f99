/*
 * Times the slow frames of dragging a section that holds a page of shapes, against shifting one
 * clipping container with clones of the same elements. The section is laid over the shapes once at
 * import, and the bare side builds its container anew for each run and takes it away afterwards.
 */
import type { Benchmark } from './benchmark.ts';
import { dragInEditor, openCanvas, slowFrame } from './support/dragging.ts';

const { editor, show } = await openCanvas(200);
await show(200);
/**
 * A copy of the list, taken before the section joins the page.
 */
const children = editor.page?.childComponents.data.slice() ?? [];
const section = await editor.invokeComponent('QZ_Section', 'new', -10, -60, { values: { esize: { width: 1520, height: 400 } } });
// The section itself and its 200 children.
if (!section || editor.withContents([section]).length !== 201) throw new Error('The section does not hold its children');

/** A slow frame while a section with 200 children is dragged, against moving one element that clips copies of them. */
export default { limit: 1.3, pairs: 5, ours: () => dragInEditor(editor, 1), bare: dragContainer } satisfies Benchmark;

async function dragContainer(): Promise<number> {
  const container = Object.assign(document.createElement('div'), {
    style: 'position: absolute; width: 1480px; height: 340px; overflow: clip',
  });
  const layer = editor.page?.element as HTMLElement;
  container.append(...[section, ...children].flatMap((component) => component?.element.cloneNode(true) ?? []));
  layer.before(container);
  layer.hidden = true;
  const time = await slowFrame((step) => {
    requestAnimationFrame(() => {
      container.style.translate = `${step * 3}px ${step * 2}px`;
    });
  });
  container.remove();
  // The real page must show again, since the next run of ours drags on it.
  layer.hidden = false;
  return time;
}
