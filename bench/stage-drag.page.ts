/*
 * Lays 500 boxes on a test stage and adds up the slow frame times of moving one and fifty of them.
 * The stage is driven through its selection and pointer events, the bare way sets the attributes
 * itself in equal steps.
 */
import { stageAtHand } from '#editor/testing/stage-at-hand.ts';
import type { Benchmark } from './benchmark.ts';
import { dragOnStage, slowFrame } from './support/dragging.ts';

const boxes = Array.from({ length: 500 }, (_, index) => ({
  id: `b${index}`,
  type: 'shape',
  w: 24,
  h: 16,
  x: 10 + (index % 25) * 30,
  y: 10 + Math.floor(index / 25) * 26,
}));
const { stage } = stageAtHand(boxes, { width: 800, height: 600 });
const elements = boxes.map(({ id }) => document.querySelector<SVGElement>(`[data-id="${id}"]`) as SVGElement);

/** Dragging one thing, then fifty, in a drawing of 500, against writing the same transforms to its elements: the slowest frames of each. */
export default {
  limit: 1.3,
  ours: async () => (await drag(1)) + (await drag(50)),
  bare: async () => (await dragByHand(1)) + (await dragByHand(50)),
} satisfies Benchmark;

function drag(count: number): Promise<number> {
  // `dragOnStage` drags what is selected and throws if one of its elements stays in place, so both
  // must get the same first boxes.
  stage.selection.select(boxes.slice(0, count).map(({ id }) => id));
  return dragOnStage(elements.slice(0, count));
}

async function dragByHand(count: number): Promise<number> {
  const moved = elements.slice(0, count);
  const time = await slowFrame((step) => {
    // Requested before the callback that `slowFrame` waits for, so the writes run first in that
    // frame and count in its time.
    requestAnimationFrame(() => {
      for (const element of moved) element.setAttribute('transform', `translate(${step * 3} ${step * 2})`);
    });
  });
  for (const element of moved) element.removeAttribute('transform');
  return time;
}
