/*
 * Drags, slips and key presses on a list of four buttons must change the records in `names` and
 * the page alike. The directive reports a move to `reorder`, which changes `names` and calls
 * `draw` to show them. Rendering goes into the same body each time, so the list and its drag
 * handling last from one test to the next, and only the records start anew.
 */
import { html, render } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { sortable } from './sortable.ts';

let names: string[] = [];

function draw(): void {
  const reorder = (from: number, to: number) => {
    // The inner splice runs first, so `to` counts in the list without the moved item: from 0 to 2,
    // a b c d becomes b c d, then b c a d.
    names.splice(to, 0, ...names.splice(from, 1));
    draw();
  };
  const row = (name: string) => html`<button style="display: block; height: 30px">${name}</button>`;
  render(html`<div ${sortable(reorder)}>${repeat(names, (name) => name, row)}</div>`, document.body);
}

const buttons = () => [...document.querySelectorAll('button')];
const shown = () => buttons().map((button) => button.textContent);
/** What still glides to its place cannot be grabbed. */
const whenAtRest = () => expect.poll(() => buttons().some((button) => Reflect.get(button, 'animated'))).toBe(false);

beforeEach(() => {
  names = ['a', 'b', 'c', 'd'];
  draw();
});

test('a dragged item takes its new place in records and page', async () => {
  const [first, , third] = buttons();
  // Rows are 30 pixels high, so 25 is in the lower half of c and the item lands behind it.
  await userEvent.dragAndDrop(first as Element, third as Element, { targetPosition: { x: 5, y: 25 } });
  expect({ names, shown: shown() }).toEqual({ names: ['b', 'c', 'a', 'd'], shown: names });
});

test.each([
  { others: 'add one above it', during: ['new', 'a', 'b', 'c', 'd'], after: ['new', 'a', 'c', 'd', 'b'] },
  { others: 'delete one above it', during: ['b', 'c', 'd'], after: ['c', 'd', 'b'] },
  { others: 'delete it', during: ['a', 'c', 'd'], after: ['a', 'c', 'd'] },
])('what is dragged moves and nothing else, also when others $others meanwhile', async ({ during, after }) => {
  // Rows may still glide from the test before, as the buttons are reused by name.
  await whenAtRest();
  const change = () => {
    names = during;
    draw();
  };
  // By then the drag has begun for the list, too.
  document.addEventListener('dragstart', () => setTimeout(change), { once: true });
  const [, second, , last] = buttons();
  await userEvent.dragAndDrop(second as Element, last as Element, { targetPosition: { x: 5, y: 25 }, steps: 10 });
  // Where exactly it is dropped depends on how the others glide.
  const withoutDragged = (list: readonly (string | null)[]) => list.filter((name) => name !== 'b');
  // In turn: the others keep their order, nothing is lost or doubled, and the page agrees with the
  // records.
  expect([withoutDragged(names), [...names].sort(), shown()]).toEqual([withoutDragged(after), [...after].sort(), names]);
});

test('a click during which the hand slips by a few pixels is a click, also across the edge of the item', async () => {
  // On a busy machine it would last too long for one.
  const pressing = vi.spyOn(Event.prototype, 'timeStamp', 'get').mockReturnValue(0);
  onTestFinished(() => pressing.mockRestore());
  const pressed: string[] = [];
  const [first] = buttons();
  first?.addEventListener('click', ({ detail, offsetY, shiftKey }) =>
    pressed.push(`${first.textContent} ${detail} ${offsetY} ${shiftKey}`),
  );
  const slip = async () => {
    await whenAtRest();
    // From 26 to 33 is 7 pixels: enough for the browser to begin a drag, but below the 10 that
    // still count as a slip. The row ends at 30, so the release is over the next button, yet the
    // click must reach the first.
    await userEvent.dragAndDrop(first as Element, first as Element, { sourcePosition: { x: 5, y: 26 }, targetPosition: { x: 5, y: 33 } });
  };
  await slip();
  await userEvent.keyboard('{Shift>}');
  await slip();
  await userEvent.keyboard('{/Shift}');
  // The click counts at the pointer's last place: there it presses again for a double click.
  await expect.poll(() => pressed).toEqual(['a 1 33 false', 'a 1 33 true']);
  expect(shown()).toEqual(['a', 'b', 'c', 'd']);
});

test('a slip is a click, too, where the page is so busy that the release comes before the list has begun to drag', async () => {
  const clicked = vi.fn();
  const [first] = buttons();
  first?.addEventListener('click', clicked);
  await whenAtRest();
  const options = { bubbles: true, cancelable: true };
  // Sent in one go, these leave the list no time to start its drag, so the click has to come from
  // `onUnchoose`. Without coordinates, press and release are both at 0, which is no distance.
  for (const event of [new PointerEvent('pointerdown', options), new DragEvent('dragstart', options), new DragEvent('drop', options)])
    first?.dispatchEvent(event);
  expect(clicked).toHaveBeenCalledTimes(1);
});

test('Alt and an arrow move the item with the focus, as far as the ends', async () => {
  buttons()[1]?.focus();
  await userEvent.keyboard('{Alt>}{ArrowDown}{/Alt}');
  // The focus comes back only in the next frame, and the next key needs it: pressed earlier, it
  // could miss the list.
  await expect.poll(() => document.activeElement?.textContent).toBe('b');
  expect(names).toEqual(['a', 'c', 'b', 'd']);
  await userEvent.keyboard('{Alt>}{ArrowDown}{/Alt}');
  await expect.poll(() => document.activeElement?.textContent).toBe('b');
  // b is already last, at 3 of 0 to 3, so a step to 4 is ignored.
  await userEvent.keyboard('{Alt>}{ArrowDown}{/Alt}');
  expect(shown()).toEqual(['a', 'c', 'd', 'b']);
});
