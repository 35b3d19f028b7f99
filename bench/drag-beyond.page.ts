/*
 * Sets up one board of scattered notes and drags all of them at two places on it, so that only
 * their distance from the origin differs.
 */
import { openTestBoard, storedNote } from '#mindcove/testing/openTestBoard.ts';
import { amount, type Benchmark } from './benchmark.ts';
import { dragInEditor } from './support/dragging.ts';

const count = amount(300, 30);
const notes = Array.from({ length: count }, (_, index) =>
  storedNote(`Idea-${index}`, (index % 20) * 450 + (index % 7) * 20, Math.floor(index / 20) * 600 + (index % 11) * 30),
);
const { editor, page } = await openTestBoard(notes.join(''));

/** Dragging 300 notes that lie beyond the first 10,000 units of their board, against the same notes within them. */
export default { limit: 1.3, pairs: 5, ours: () => dragAt(20_000), bare: () => dragAt(0) } satisfies Benchmark;

async function dragAt(place: number): Promise<number> {
  // Measured from where the leftmost note is now, so the runs may come in any order: after a run
  // at 20,000, the way back to 0 is -20,000.
  const way = place - Math.min(...page.childComponents.data.map(({ x }) => x));
  for (const component of page.childComponents) component.moveBy(way, way);
  editor.zoomFit();
  return dragInEditor(editor, count);
}
