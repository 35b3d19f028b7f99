import { amount, type Benchmark } from './benchmark.ts';
import { dragByHand, dragInEditor, openCanvas } from './support/dragging.ts';

const { editor } = await openCanvas(amount(2000, 100));

/** Dragging one component, then fifty, on a page of 2,000, against moving the same elements by hand: the slowest frames of each. */
export default {
  limit: 1.3,
  ours: async () => (await dragInEditor(editor, 1)) + (await dragInEditor(editor, 50)),
  bare: async () => (await dragByHand(editor, 1)) + (await dragByHand(editor, 50)),
} satisfies Benchmark;
