import '#styles/index.css';
import { planAtHand } from '#editor/testing/stage-at-hand.ts';
import type { Benchmark } from './benchmark.ts';
import { dragOnStage, moveByHand } from './support/dragging.ts';

const chair = { key: 'chair', label: 'Chair', cat: 'living', w: 1, h: 1, file: 'stamps/chair.svg' };
const drawing =
  '<rect x="4" y="4" width="32" height="32" rx="6" fill="var(--fp-item-body)" stroke="currentColor"/><path d="M4 30h32M8 4v26M32 4v26" stroke="currentColor"/>';

/** Forty rooms in rows, with 300 things in them. */
const rooms = Array.from({ length: 40 }, (_, index) => ({
  id: `r${index}`,
  label: `Room ${index + 1}`,
  type: 'office',
  w: 5,
  h: 4,
  x: (index % 10) * 5,
  y: Math.floor(index / 10) * 4,
}));
const items = Array.from({ length: 300 }, (_, index) => {
  const { x = 0, y = 0 } = rooms[index % 40] ?? {};
  const place = Math.floor(index / 40);
  return { id: `c${index}`, asset: 'chair', x: x + 0.3 + (place % 4) * 1.1, y: y + 0.3 + Math.floor(place / 4) * 2.3, r: 0 };
});
const { stage, scene } = planAtHand({ rooms, items, assets: { chair } }, drawing);
const elements = scene.elementOf('r11');
if (elements.length < 9) throw new Error('The room is not furnished');

/** Dragging a furnished room in a plan of 40 rooms and 300 things, against moving the same bare groups: the slowest frames of each. */
export default {
  limit: 2,
  ours() {
    stage.selection.select(['r11']);
    const { width, height } = (elements[0] as SVGElement).getBoundingClientRect();
    return dragOnStage(elements, { x: width / 2, y: height / 2 });
  },
  bare: () => moveByHand(elements),
} satisfies Benchmark;
