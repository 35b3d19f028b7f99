import { openTestBoard } from '#mindcove/testing/openTestBoard.ts';
import { amount, type Benchmark } from './benchmark.ts';
import { dragInEditor, settled } from './support/dragging.ts';
import { until } from './support/editor.ts';
import { storedPage } from './support/stored-page.ts';

const count = amount(12_000, 200);
const { editor } = await openTestBoard(/<children>(.*)<\/children>/s.exec(storedPage(count))?.[1]);
editor.zoomFit();

/** Dragging one of 12,000 shapes in sight on a dark board, against the same on a light one. With a filter on each it takes three times as long. */
export default {
  limit: 1.9,
  pairs: 5,
  ours: () => dragIn('dark'),
  bare: () => dragIn('light'),
  tearDown: async () => document.body.removeAttribute('data-theme'),
} satisfies Benchmark;

async function dragIn(theme: string): Promise<number> {
  document.body.dataset.theme = theme;
  const drawn = document.getElementsByClassName('qzWFCompCls');
  const lightened = document.getElementsByClassName('is-lightened');
  if (theme === 'dark') await until(() => drawn.length > 0 && lightened.length === drawn.length, 'The board does not get dark');
  await settled();
  return dragInEditor(editor, 1);
}
