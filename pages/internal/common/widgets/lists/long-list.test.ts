/*
 * Runs a list of 5000 numbered buttons in a real browser and checks which one has the focus, where
 * it lies and how many elements exist. Tests start from `show`, which builds a new list in a
 * scroller 400 pixels high and focuses its first button.
 */
import { html } from 'lit';
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import '#styles/index.css';
import { LongList } from './long-list.ts';

/**
 * The second frame begins after the first was laid out and its resize observers ran, so a redraw
 * they cause is done by then.
 */
const nextFrame = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
const numbers = Array.from({ length: 5000 }, (_, index) => index);
const focused = () => document.activeElement?.textContent?.trim();
/**
 * The scroller is fixed at the top of the window, so 0 to 400 is its visible part. A missing
 * element fails through the top of -1.
 */
const isInView = (element: Element | null) => {
  const { top = -1, bottom = 9999 } = element?.getBoundingClientRect() ?? {};
  return top >= 0 && bottom <= 400;
};

let list: LongList<number>;
let scroller: HTMLElement;

async function show(cards: boolean): Promise<void> {
  list = new LongList(
    { label: 'Projects', cards, item: (index) => html`<button style="height: 40px">${index}</button>` },
    new AbortController().signal,
  );
  scroller = document.createElement('div');
  scroller.style.cssText = 'position: fixed; inset: 0 auto auto 0; width: 560px; height: 400px; overflow: auto';
  scroller.append('Projects', list.element);
  document.body.replaceChildren(scroller);
  // Set once the element is in the page, since `redraw` draws nothing while it is not visible.
  list.items = numbers;
  await nextFrame();
  list.element.querySelector('button')?.focus();
}

beforeEach(() => document.body.replaceChildren());

// Cards stand in two columns at 560 pixels: 0 goes down to 2, then right to 3. ArrowUp at 0 leads
// to -1, which is no item, so the focus stays.
test.each([
  { cards: true, keys: '{ArrowDown}{ArrowRight}', result: '3' },
  { cards: true, keys: '{End}{ArrowUp}', result: '4997' },
  { cards: false, keys: '{End}{ArrowUp}{ArrowUp}', result: '4997' },
  { cards: false, keys: '{End}{Home}{ArrowUp}', result: '0' },
])('cards: $cards, $keys goes to $result, in view', async ({ cards, keys, result }) => {
  await show(cards);
  await userEvent.keyboard(keys);
  expect({ focused: focused(), isInView: isInView(document.activeElement) }).toEqual({ focused: result, isInView: true });
});

test('cards fill the width, also when that changes', async () => {
  await show(true);
  const lefts = () => new Set([...list.element.children].map((item) => item.getBoundingClientRect().left)).size;
  const columns = [];
  for (const width of [1100, 560, 300, 820]) {
    scroller.style.width = `${width}px`;
    await nextFrame();
    columns.push(lefts());
  }
  expect(columns).toEqual([4, 2, 1, 3]);
});

test('what stands below a list moves up when a search finds nothing', async () => {
  await show(false);
  list.items = [];
  await nextFrame();
  expect(list.element.offsetHeight).toBe(0);
});

test('the focus stays on an item that is scrolled away, and few items exist', async () => {
  await show(true);
  await userEvent.keyboard('{ArrowDown}');
  for (const share of [0.1, 0.5, 0.9]) {
    scroller.scrollTop = scroller.scrollHeight * share;
    await nextFrame();
    const middles = [...list.element.children].map((item) => item.getBoundingClientRect().top + 20);
    expect(middles.filter((middle) => middle > 0 && middle < 400).length).toBeGreaterThan(8);
  }
  // Item 2 lies far outside the drawn range but is kept for its focus, so the next ArrowDown
  // counts from it: 2 + 2 columns is 4.
  expect({ focused: focused(), isFew: list.element.childElementCount < 80 }).toEqual({ focused: '2', isFew: true });
  await userEvent.keyboard('{ArrowDown}');
  expect({ focused: focused(), isInView: isInView(document.activeElement) }).toEqual({ focused: '4', isInView: true });
});
