/*
 * Builds a floor plan in memory and times the dragging of one furnished room in it. The stage is
 * made once at import, and both sides move the same elements of room r11: ours through the
 * selection and the stage's own dragging, the bare one by hand.
 */
import '#styles/index.css';
import { planAtHand } from '#editor/testing/stage-at-hand.ts';
import type { Benchmark } from './benchmark.ts';
import { dragOnStage, moveByHand } from './support/dragging.ts';

const chair = { key: 'chair', label: 'Chair', cat: 'living', w: 1, h: 1, file: 'stamps/chair.svg' };
const drawing =
  '<rect x="4" y="4" width="32" height="32" rx="6" fill="var(--fp-item-body)" stroke="currentColor"/><path d="M4 30h32M8 4v26M32 4v26" stroke="currentColor"/>';

/** Forty rooms in rows, with 300 things in them, and a hall with 300 more at its tables. */
const small = Array.from({ length: 40 }, (_, index) => ({
  id: `r${index}`,
  label: `Room ${index + 1}`,
  type: 'office',
  w: 5,
  h: 4,
  x: (index % 10) * 5,
  y: Math.floor(index / 10) * 4,
}));
const hall = { id: 'hall', label: 'Hall', type: 'other', x: 0, y: 20, w: 50, h: 26 };
const rooms = [...small, hall];
const seats = Array.from({ length: 300 }, (_, index) => {
  const [table, seat] = [Math.floor(index / 8), index % 8];
  // Eight seats to a table, in two rows of four, and eight tables to a row. Seat 13 is seat 5 of
  // table 1, so x is 1 + 6.1 + 1.13 = 8.23 and y is 21 + 2.9 = 23.9, inside the hall.
  const [x, y] = [1 + (table % 8) * 6.1 + (seat % 4) * 1.13, 21 + Math.floor(table / 8) * 5.07 + Math.floor(seat / 4) * 2.9];
  return { id: `s${index}`, asset: 'chair', x, y, r: 0 };
});
const furniture = Array.from({ length: 300 }, (_, index) => {
  const { x = 0, y = 0 } = small[index % 40] ?? {};
  const place = Math.floor(index / 40);
  // Things go round the 40 rooms in turn, so a room gets seven or eight. Thing 295 is the eighth
  // in r15, at x 25 + 0.3 + 3.3 = 28.6 and y 4 + 0.3 + 2.3 = 6.6.
  return { id: `c${index}`, asset: 'chair', x: x + 0.3 + (place % 4) * 1.1, y: y + 0.3 + Math.floor(place / 4) * 2.3, r: 0 };
});
const { stage, scene } = planAtHand({ rooms, items: [...furniture, ...seats], assets: { chair } }, drawing);
const elements = scene.elementOf('r11');
// Things 11, 51 and so on up to 291 make eight in r11, and the room itself is the ninth.
if (elements.length < 9) throw new Error('The room is not furnished');

/** Dragging a furnished room in a plan of 41 rooms and 600 things, against moving the same bare groups: the slowest frames of each. */
export default {
  limit: 2,
  ours() {
    stage.selection.select(['r11']);
    const { width, height } = (elements[0] as SVGElement).getBoundingClientRect();
    return dragOnStage(elements, { x: width / 2, y: height / 2 });
  },
  bare: () => moveByHand(elements),
} satisfies Benchmark;
