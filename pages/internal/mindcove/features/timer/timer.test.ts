/*
 * Runs a real `TimerController` on a test board with fake time. Commands that go out are gathered
 * in `sent`, and messages from others are handed straight to `receive`. What is compared is the
 * drawn card along with the number of tones begun.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { idleTimer } from '#contract/rooms/timer.ts';
import { openTestBoard } from '../../testing/openTestBoard.ts';
import { TimerController } from './TimerController.ts';

async function openTimer() {
  const timer = new TimerController((await openTestBoard()).editor);
  const sent: string[] = [];
  const tones = vi.spyOn(OscillatorNode.prototype, 'start');
  Object.assign(qz_main, { rtc: { timerSync: ({ type }: { type: string }) => sent.push(type) } });
  // Time is faked only now, as opening the board above is awaited in real time.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers().restoreAllMocks());
  // Gives the time, the look and the tones so far, such as "01:00 Warning 1". Without a look two
  // spaces stand side by side.
  const after = (seconds: number) => {
    vi.advanceTimersByTime(seconds * 1000);
    const look = /qzTimer(\w+)/.exec(timer.element.innerHTML)?.[1] ?? '';
    return `${timer.element.querySelector('[role="timer"]')?.textContent} ${look} ${tones.mock.calls.length}`;
  };
  return { timer, sent, after };
}

test('it pauses, warns once, turns urgent, chimes and starts again; stopping is silent', async () => {
  const { timer, sent, after } = await openTimer();
  timer.control('starttimer', { ...idleTimer, originalTime: 90 });
  after(20);
  timer.control('pausetimer');
  // 90 - 20 = 70 seconds remain, and the 100 seconds of the pause take nothing away.
  expect(after(100)).toBe('01:10  0');
  timer.control('resumetimer');
  // The warning adds one tone at 60 seconds and its look is gone 3 seconds later. The end adds
  // three more, and waiting on adds none.
  expect([10, 3, 47, 10, 5].map(after)).toEqual(['01:00 Warning 1', '00:57  1', '00:10 Urgent 1', '00:00 Done 4', '00:00 Done 4']);
  timer.control('restarttimer');
  expect(after(1)).toBe('01:29  4');
  timer.control('stoptimer');
  expect(after(100)).toBe('00:00  4');
  expect(sent).toEqual(['start', 'pause', 'resume', 'complete', 'restart', 'stop'].map((verb) => `${verb}timer`));
});

test('a screen reader says what others do with the timer, and the last minute', async () => {
  const { timer, after } = await openTimer();
  const heard = () => document.querySelector('.qz-unseen[role=status]')?.textContent;
  const timerObj = { ...idleTimer, isRunning: true, totalTime: 90, startTime: Date.now() };
  timer.receive({ data: { type: 'starttimer', timerObj }, sessionID: 'other' });
  after(1);
  expect(heard()).toBe('Timer started, 1 minute 30 seconds left');
  // After 31 seconds in all the minute has been crossed once. The ticks after it say nothing, so
  // the text stays.
  after(30);
  expect(heard()).toBe('1 minute left');
});

test('a usual time starts at once, with the title of the last timer', async () => {
  const { timer, sent, after } = await openTimer();
  timer.control('starttimer', { ...idleTimer, title: 'Ideas', originalTime: 90 });
  timer.quickStart(5);
  expect([after(10), timer.timerObj.title, sent]).toEqual(['04:50  0', 'Ideas', ['starttimer', 'starttimer']]);
});

test.each([
  { from: 'a service whose clock is wrong', serviceTime: 6000, shown: '00:25' },
  { from: 'a sender whose clock is wrong', serviceTime: undefined, shown: '00:30' },
])('a timer from $from shows the right time, and its end chimes once and is not announced', async ({ serviceTime, shown }) => {
  const { timer, sent, after } = await openTimer();
  const timerObj = { ...idleTimer, isRunning: true, totalTime: 30, startTime: 1000 };
  timer.receive({ data: { type: 'starttimer', timerObj }, serviceTime, sessionID: 'other' });
  expect([after(0), after(31)]).toEqual([`${shown}  0`, '00:00 Done 3']);
  // The window has already reached the end by itself. The sender's own `completetimer` must change
  // nothing, and this window sends none, as it isn't the keeper.
  timer.receive({ data: { type: 'completetimer', timerObj: { ...timerObj, isRunning: false, isCompleted: true } }, sessionID: 'other' });
  expect([after(0), sent]).toEqual(['00:00 Done 3', []]);
});
