/*
 * Plays a click and what follows it on a fake clock, then checks how often the action has run,
 * before and after an abort.
 */
import { expect, test, vi } from 'vitest';
import { onSingleClick } from './single-click.ts';

const move = (screenX: number) => dispatchEvent(new PointerEvent('pointermove', { screenX }));
const press = (button = 0) => dispatchEvent(new PointerEvent('pointerdown', { button }));

// From 100, a move to 103 is within the 4 pixels allowed and one to 120 is not; 300 milliseconds
// outlast the default 220.
test.each([
  ['the pointer moves on', () => move(120), 0, 1],
  ['the hand is not quite still', () => move(103), 0, 0],
  ['time is up', () => {}, 300, 1],
  ['a second press has begun', press, 300, 0],
  ['another button is pressed', () => press(2), 300, 1],
  ['a second press is pulled away', () => press() && move(120), 300, 1],
])('a click counts as a single one at the right time: %s', (_, follow, later, times) => {
  vi.useFakeTimers();
  const act = vi.fn();
  const click = onSingleClick(new MouseEvent('click', { screenX: 100 }), act);
  follow();
  vi.advanceTimersByTime(later);
  const seen = act.mock.calls.length;
  // From here neither time nor a far move may add a call.
  click.abort();
  vi.advanceTimersByTime(1000);
  move(500);
  vi.useRealTimers();
  expect([seen, act.mock.calls.length]).toEqual([times, times]);
});
