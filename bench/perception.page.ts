/*
 * Compares a snapshot by the perception code with a plain recursive walk over the same live
 * document. The board and the open panel are set up once at import, and both sides then read that
 * one window, five rounds at a time.
 */
import '#styles/index.css';
import { Perception } from '#mindcove/features/autopilot/perception/Perception.ts';
import { openTestBoard } from '#mindcove/testing/openTestBoard.ts';
import { amount, type Benchmark, elapsed } from './benchmark.ts';

const notes = Array.from({ length: amount(500, 50) }, (_, index) => {
  // Rows of 25: note 30 stands at x 5000 + 5 * 45 = 5225 and y 5000 + 35 = 5035.
  const place = `x="${5000 + (index % 25) * 45}" y="${5000 + Math.floor(index / 25) * 35}"`;
  return `<component type="QZ_Note2" eid="n${index}" cid="n${index}" ${place} w="40" h="30"><settings><property name="text" type="String">${index}</property></settings></component>`;
});
const { editor } = await openTestBoard(notes.join(''));
editor.openNavBarContent('qzNavLayersBtn');
await new Promise((resolve) => setTimeout(resolve, 1000));
const perception = new Perception(editor);

/** What a window of 500 components and an open panel offers, against a walk over its elements that reads the box and the style of each. */
export default {
  limit: 2,
  ours: () => elapsed(() => perception.snapshot('Move the note 7'), 5),
  bare: () => elapsed(() => walk(document.body), 5),
} satisfies Benchmark;

function walk(root: Element | ShadowRoot): number {
  let sum = 0;
  for (const element of root.children) {
    const { display, visibility, cursor } = getComputedStyle(element);
    // Browsers work out styles on reading, so the values go into the sum to make that work happen.
    sum += element.getBoundingClientRect().width + display.length + visibility.length + cursor.length;
    // The children of an element leave out its shadow tree, which needs a descent of its own.
    if (element.shadowRoot) sum += walk(element.shadowRoot);
    sum += walk(element);
  }
  return sum;
}
