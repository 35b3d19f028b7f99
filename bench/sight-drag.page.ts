import { amount, type Benchmark } from './benchmark.ts';
import { dragInEditor, openWindow, settled } from './support/dragging.ts';
import { halfYearBoard } from './support/half-year.ts';

const [many, few] = [amount(3000, 100), amount(300, 50)];
const { editor, pageOf } = await openWindow({ many: halfYearBoard(many), few: halfYearBoard(few) });

/** Dragging one thing of a team's board of 3,000 that is seen as a whole, against one of 300: a frame must not cost the square of what shows. */
export default { limit: 1.4, pairs: 5, ours: () => dragOn('many'), bare: () => dragOn('few') } satisfies Benchmark;

async function dragOn(page: string): Promise<number> {
  await editor.viewPage(pageOf(page));
  editor.zoomFit();
  await settled();
  return dragInEditor(editor, 1);
}
