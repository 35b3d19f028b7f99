/*
 * Checks in a browser how long a notice shows, where it stands and what sets off its action. The
 * tests share the one region that the module keeps, so a new notice replaces what an earlier test
 * left showing. The stylesheet is loaded because positions are measured on the laid-out page.
 */
import '#styles/index.css';
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openDialog } from './dialog.ts';
import { notice, placeNotice } from './notice.ts';

const shown = () => document.querySelector('.qz-notice')?.textContent?.trim();

test('a notice goes after its time, and the newest is the one that shows', () => {
  vi.useFakeTimers();
  notice('Copied');
  vi.advanceTimersByTime(1500);
  notice('<b>Moved</b>');
  // The second call restarts the 2500 ms: it still shows after 2400, though 3900 have passed since
  // the first, and is gone at 2600.
  vi.advanceTimersByTime(2400);
  expect(shown()).toBe('<b>Moved</b>');
  vi.advanceTimersByTime(200);
  expect(shown()).toBe(undefined);
  vi.useRealTimers();
});

test('an Arabic name that a notice quotes keeps its full stop at its own end', () => {
  const text = '“مرحبا.” is in the trash, and “Plan” is not';
  notice(text);
  expect(shown()).toBe(text);
  expect(document.querySelector('.qz-notice bdi')?.textContent).toBe('مرحبا.');
});

test('its action works over a dialog, and it outlives the dialog', async () => {
  const dialog = openDialog({ title: 'Share' });
  notice('Link copied', { time: 60_000 });
  expect(document.querySelector('dialog .qz-notice')).not.toBe(null);
  await userEvent.keyboard('{Escape}');
  await dialog;
  // Closing the dialog fires an event on which `placeNotice` moves the region to its new parent.
  expect(shown()).toBe('Link copied');
  const undo = vi.fn();
  notice('Page deleted', { action: 'Undo', run: undo, time: 60_000 });
  await userEvent.click(document.querySelector('.qz-notice button') as Element);
  expect({ calls: undo.mock.calls.length, shown: shown() }).toEqual({ calls: 1, shown: undefined });
});

test('Ctrl+Z undoes what a notice tells of, unless something else was done since', async () => {
  const [undo, other] = [vi.fn(), vi.fn()];
  const listening = new AbortController();
  addEventListener('keydown', ({ key }) => key === 'z' && other(), { signal: listening.signal });
  // With no key before it, Ctrl+Z runs the undo and is stopped before `other` hears it. An "a"
  // first ends that offer, so the next Ctrl+Z reaches `other`: one call each.
  for (const key of ['', 'a']) {
    notice('Board deleted', { action: 'Undo', run: undo, time: 60_000 });
    await userEvent.keyboard(`${key}{Control>}z{/Control}`);
  }
  listening.abort();
  expect([undo.mock.calls.length, other.mock.calls.length]).toEqual([1, 1]);
});

test('a notice stands beside the card with the news, and above it where there is no room', () => {
  notice('This computer has no keyring', { action: 'Stay signed in', time: 60_000 });
  const box = () => {
    const { left, top, bottom } = (document.querySelector('.qz-notice') as Element).getBoundingClientRect();
    return { left: Math.round(left), top, bottom };
  };
  const middle = box();
  const card = Object.assign(document.createElement('div'), { id: 'qzWhatsNew' });
  document.body.append(card);
  onTestFinished(() => card.remove());
  const cover = (width: number) => {
    card.style.cssText = `position: fixed; left: 0; bottom: 0; height: 200px; width: ${width}px`;
    // Nothing watches the card itself, so each change of it needs a new placing.
    placeNotice();
    return card.getBoundingClientRect();
  };
  // 20 px lie between card and notice, more than the gap of 8, so it stays.
  cover(middle.left - 20);
  expect(box().left).toBe(middle.left);
  const { right } = cover(middle.left + 8);
  expect([box().left, box().top]).toEqual([Math.round(right + 8), middle.top]);
  // Only 20 px are left beside the card, too few for the notice, so it goes above.
  const { top } = cover(innerWidth - 20);
  expect([box().left, box().bottom <= top]).toEqual([middle.left, true]);
  card.remove();
  placeNotice();
  expect(box().left).toBe(middle.left);
});
