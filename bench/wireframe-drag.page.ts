import '#styles/index.css';
import { screenAtHand } from '#editor/testing/stage-at-hand.ts';
import type { Benchmark } from './benchmark.ts';
import { dragOnStage, moveByHand } from './support/dragging.ts';

const types = ['button', 'input', 'checkbox', 'text', 'heading', 'list', 'card', 'table', 'barchart', 'toggle'];
const widgets = Array.from({ length: 300 }, (_, index) => ({
  id: `w${index}`,
  type: types[index % types.length],
  w: 60,
  h: 24,
  x: 10 + (index % 20) * 64,
  y: 10 + Math.floor(index / 20) * 44,
}));
const { stage } = screenAtHand(widgets, { width: 1300, height: 700 });
const element = document.querySelector<SVGElement>('[data-id="w0"]') as SVGElement;

/** Dragging one widget over a screen of 300, against moving the same drawn group by a transform: the slowest frames of each. */
export default {
  limit: 1.5,
  ours() {
    stage.selection.select(['w0']);
    return dragOnStage([element]);
  },
  bare: () => moveByHand([element]),
} satisfies Benchmark;
