import type { Benchmark } from './benchmark.ts';
import { openWindow, settled } from './support/dragging.ts';
import { painted, until } from './support/editor.ts';
import { pageOfKinds } from './support/kinds.ts';

const { editor } = await openWindow({ kinds: pageOfKinds });
await until(() => editor.pageloaded && editor.keepsPanelOpen, 'There is no panel beside the page');
await settled();
const shown = editor.page?.childComponents.data ?? [];

/**
 * Measures from a press on a component until its panel is painted, with the button still down, against the two pictures that this takes at
 * least: the outline has the first.
 */
export default {
  limit: 1.3,
  pairs: 15,
  async ours() {
    let sum = 0;
    for (const { element, width } of shown) {
      const { left, top } = element.getBoundingClientRect();
      const send = (type: string) =>
        element.dispatchEvent(new PointerEvent(type, { clientX: left + 10, clientY: top + 40, buttons: 1, bubbles: true }));
      const start = performance.now();
      send('pointerdown');
      while (!(await isPainted(width))) if (performance.now() - start > 10_000) throw new Error('The panel waits for the release');
      sum += performance.now() - start;
      send('pointerup');
      await settled();
    }
    return sum;
  },
  async bare() {
    let sum = 0;
    for (const _ of shown) {
      const start = performance.now();
      await painted();
      await painted();
      sum += performance.now() - start;
      await settled();
    }
    return sum;
  },
} satisfies Benchmark;

/** Whether the next picture has the panel with this width. */
async function isPainted(width: number): Promise<boolean> {
  let isThere = false;
  requestAnimationFrame(() => {
    const fields = editor.lastSetting?.element.querySelectorAll('input') ?? [];
    isThere = [...fields].some(({ value }) => value === String(width));
  });
  await painted();
  return isThere;
}
