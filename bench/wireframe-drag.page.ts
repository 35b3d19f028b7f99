import '../pages/styles/index.css';
import { screenAtHand } from '../pages/internal/editor/testing/stage-at-hand.ts';
import type { Benchmark } from './benchmark.ts';
import { slowFrame } from './support/dragging.ts';

const types = ['button', 'input', 'checkbox', 'text', 'heading', 'list', 'card', 'table', 'barchart', 'toggle'];
const widgets = Array.from({ length: 300 }, (_, index) => ({
  ...{ id: `w${index}`, type: types[index % types.length], w: 60, h: 24 },
  ...{ x: 10 + (index % 20) * 64, y: 10 + Math.floor(index / 20) * 44 },
}));
const { stage } = screenAtHand(widgets, { width: 1300, height: 700 });
const element = document.querySelector<SVGElement>('[data-id="w0"]') as SVGElement;

/** Dragging one widget over a screen of 300, against moving the same drawn group by a transform: the slowest frames of each. */
export default {
  limit: 1.5,
  async ours() {
    stage.selection.select(['w0']);
    const { x, y } = element.getBoundingClientRect();
    const send = (type: string, dx: number, dy: number) =>
      element.dispatchEvent(new PointerEvent(type, { clientX: x + 5 + dx, clientY: y + 5 + dy, buttons: 1, bubbles: true }));
    send('pointerdown', 0, 0);
    send('pointermove', 5, 5);
    const time = await slowFrame((step) => send('pointermove', 5 + step * 3, 5 + step * 2));
    dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
    return time;
  },
  async bare() {
    const time = await slowFrame((step) => {
      requestAnimationFrame(() => {
        element.style.translate = `${step * 3}px ${step * 2}px`;
      });
    });
    element.style.translate = '';
    return time;
  },
} satisfies Benchmark;
