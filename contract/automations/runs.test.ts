/*
 * Pins what is told of runs: their usual duration, their steps, the progress view, the closing
 * sentence and the pill. Small builders fill in what a case does not care about, and times are
 * passed in as plain numbers, so no clock is read. The progress test threads one watched run
 * through several updates, and its later expectations rest on the times that the earlier updates
 * stored.
 */
import { expect, test } from 'vitest';
import { automationOf, exampleCatalogue } from './catalogue.fixture.ts';
import type { AutomationRun } from './run.ts';
import { endedSteps, pillOf, runSteps, runText, runView, usualRun, watchedWith } from './runs.ts';

const run = (parts: Partial<AutomationRun> = {}): AutomationRun => ({
  id: 'r',
  status: 'done',
  createdAt: '',
  triggerKind: 'manual',
  credits: 0,
  ...parts,
});
/**
 * Starts at the epoch, so `durationOf` gives exactly `seconds * 1000`.
 */
const lasting = (seconds: number, status: AutomationRun['status'] = 'done') =>
  run({ status, startedAt: new Date(0).toISOString(), finishedAt: new Date(seconds * 1000).toISOString() });

// The median decides, rounded to tens of seconds, or to minutes from 90 seconds on. For 10, 20, 30
// and 40 the two middle values give 25, and 2.5 tens round up to 30. For 2, 3 and 4 the 3 would
// round to 0, so the lower bound of 1 shows.
test.each([
  [[3, 5, 40], 'about 10 sec'],
  [[2, 3, 4], 'about 1 sec'],
  [[89, 89, 89], 'about 90 sec'],
  [[90, 80, 100], 'about 2 min'],
  [[10, 20, 30, 40], 'about 30 sec'],
  [[3, 5], undefined],
])('runs of %j seconds usually take %s', (seconds, text) => {
  // The failed run must not count: with it, 3 and 5 would make three durations and give a text
  // instead of undefined.
  expect(usualRun([lasting(1, 'failed'), ...seconds.map((each) => lasting(each))])).toBe(text);
});

const then = { app: 'mail', action: 'send', config: {}, auto: true };
const whole = automationOf({ when: { kind: 'manual' }, sourceApp: 'mail', make: { type: 'kanban' }, then });
const ids = (automation: typeof whole) => runSteps(automation, exampleCatalogue).map(({ id }) => id);

test('the steps follow how it is made', () => {
  expect(ids(whole)).toEqual(['reading', 'making', 'drawing', 'picture', 'sending']);
  // Without a source app there is nothing to read, and without a last step there is neither a
  // picture nor a sending.
  expect(ids(automationOf({ when: { kind: 'manual' }, make: { type: 'kanban', agent: 'local' } }))).toEqual([
    'waiting',
    'making',
    'drawing',
  ]);
  expect(ids({ ...whole, make: { ...whole.make, build: 'place' } })).toEqual(['placing', 'sending']);
  // Placing has a reading step only when the AI picks the items, which `readBy` brings about here.
  expect(ids({ ...whole, make: { ...whole.make, build: 'place', readBy: 'ai' } })).toEqual(['reading', 'placing', 'sending']);
  expect(runSteps(whole, exampleCatalogue).map(({ label }) => label)).toEqual([
    'Reading Mail',
    'Making a Kanban board',
    'Drawing it on the board',
    'Taking a picture of it',
    'Sending: email it',
  ]);
});

test('the bar creeps through the steps and never fills by itself', () => {
  const steps = runSteps(whole, exampleCatalogue);
  const start = { start: 0, took: {} };
  // Waiting can fill at most 0.9 * 0.15 of the bar, which is 13.5 percent and rounds to 14,
  // however late it is.
  expect(runView({ ...start, run: run({ status: 'queued' }) }, steps, 9e9)).toMatchObject({ label: 'Waiting to start', share: 14 });
  const reading = watchedWith(start, run({ status: 'running', stage: 'reading' }), 1000);
  // Leaving `reading` at 11,000 after entering it at 1,000 stores the 10,000 expected below.
  // `making` was never reported, so it counts as done but has no time.
  const drawing = watchedWith(reading, run({ status: 'running', stage: 'drawing' }), 11_000);
  const view = runView(drawing, steps, 16_000);
  expect(view.steps.map(({ state, time }) => [state, time])).toEqual([
    ['done', 10_000],
    ['done', undefined],
    ['now', 5000],
    ['todo', undefined],
    ['todo', undefined],
  ]);
  // The status is `done` and no stage is given, so `thenStatus` alone moves the run to its sending
  // step.
  const sending = watchedWith(drawing, run({ thenStatus: 'sending', boardId: 'b' }), 20_000);
  // The earlier steps make 152 of 167 expected seconds, and the last adds at most 15 * 0.92 =
  // 13.8, so the share stops at 99.
  expect(runView(sending, steps, 9e9)).toMatchObject({ share: 99, boardId: 'b', label: 'Sending: email it' });
  // A stage that is no step of this run belongs to the one before it: what is placed is drawn there too.
  const placing = runSteps({ ...whole, make: { ...whole.make, build: 'place' } }, exampleCatalogue);
  expect(runView({ ...start, stage: 'drawing' }, placing, 0)).toMatchObject({ label: 'Adding it to the board' });
  // Steps without a stored time are ticked as well; sending stays open because it failed.
  const unsent = endedSteps(steps, drawing, run({ status: 'done', thenStatus: 'failed' }));
  expect(unsent.map(({ state }) => state)).toEqual(['done', 'done', 'done', 'done', 'todo']);
});

test.each<[Partial<AutomationRun>, string]>([
  [{}, 'Made it.'],
  [{ thenStatus: 'waiting' }, 'Made it. It waits for you to email it.'],
  [{ thenStatus: 'failed', thenReason: 'no such address' }, 'Made it, but it was not sent: no such address'],
  [{ status: 'skipped', reason: 'Nothing new.' }, 'Skipped: Nothing new.'],
  [{ status: 'failed', reason: 'No access.' }, 'Did not finish: No access.'],
])('%j reads "%s"', (parts, text) => expect(runText(run(parts), whole, exampleCatalogue)).toBe(text));

test('the pill says the most urgent first', () => {
  const on = { active: true, when: { kind: 'schedule', every: 'day' } } as const;
  const texts = [pillOf(on, [], true), pillOf(undefined, [], false), pillOf({ ...on, active: false, pausedReason: 'x' }, [], false)];
  // The failed run outranks the schedule's "On", while a manual trigger is told before the active
  // state.
  const more = [pillOf(on, [{ status: 'failed' }], false), pillOf({ ...on, when: { kind: 'manual' } }, [], false), pillOf(on, [], false)];
  expect([...texts, ...more].map(({ text }) => text)).toEqual([
    'Running',
    'Not saved',
    'Paused',
    'Last run failed',
    'Runs when you press Run',
    'On',
  ]);
});
