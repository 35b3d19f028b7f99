/*
 * Checks how the automations page follows addresses, runs and templates over time. The address
 * test drives the window's real history, so it waits for each step back and restores the address
 * at the end. The run test feeds `RunWatch` a queue of answers under fake timers, and the gallery
 * test makes `fetch` fail and counts the requests.
 */
import { expect, test, vi } from 'vitest';
import type { AutomationRun } from '#contract/automations/run.ts';
import { AutomationProblem } from '#subjects/automations/call.ts';
import type { AutomationLink } from '../../window/automation-links.ts';
import { Addresses } from './Addresses.ts';
import { Gallery } from './Gallery.ts';
import { RunWatch } from './RunWatch.ts';

test('each view has its entry above that of the board, which Back brings again', async () => {
  const page = location.href;
  const lifetime = new AbortController();
  const seen: (AutomationLink | 'board')[] = [];
  const addresses = new Addresses(
    (link) => seen.push(link),
    () => seen.push('board'),
    lifetime.signal,
  );
  // `history.back()` returns before the move has happened, so this waits until one of the two
  // callbacks has added to `seen`.
  const back = async () => {
    const count = seen.length;
    history.back();
    await vi.waitFor(() => expect(seen.length).toBeGreaterThan(count), 30_000);
  };
  try {
    history.pushState(null, '', '#/page/first');
    const { length } = history;
    addresses.write([], false);
    addresses.write([], false);
    addresses.write(['a b', 'history'], false);
    // Three writes give two entries, as the second write repeats the address that is already
    // shown.
    expect([history.length - length, location.hash, history.state]).toEqual([2, '#/automations/a%20b/history', { qzAutomations: 2 }]);
    // What was deleted leaves no address behind.
    addresses.write(['templates'], true);
    expect([history.length - length, location.hash]).toEqual([2, '#/automations/templates']);
    await back();
    await back();
    expect(seen).toEqual([{}, 'board']);
    expect(location.hash).toBe('#/page/first');

    // An address that somebody has typed over the board
    history.replaceState(null, '', '#/automations/new');
    // The typed address has overwritten the board's own entry, so Back finds `#/page/first` only
    // if this write puts it beneath again.
    addresses.write(['new'], false);
    expect(history.state).toEqual({ qzAutomations: 1 });
    await back();
    expect([seen.at(-1), location.hash]).toEqual(['board', '#/page/first']);
  } finally {
    lifetime.abort();
    history.replaceState(null, '', page);
  }
});

const run = (parts: Partial<AutomationRun>): AutomationRun => ({
  id: 'r',
  status: 'running',
  createdAt: '',
  triggerKind: 'manual',
  credits: 0,
  ...parts,
});

// The plain `Error` leaves no state behind: `watchRun` takes it for an answer without runs and
// asks again. `done` is heard twice, first through `moved` while the result is `sending`, then
// through `ended`.
test.each<[string, unknown[], (string | undefined)[]]>([
  [
    'has been sent',
    [run({}), new Error(), run({ status: 'done', thenStatus: 'sending' }), run({ status: 'done', thenStatus: 'sent' })],
    ['running', 'done', 'done'],
  ],
  ['is gone', [run({}), new AutomationProblem({ error: '', isGone: true })], ['running', undefined]],
])('a run is asked for until it %s', async (_, answers, states) => {
  vi.useFakeTimers();
  try {
    const heard: (string | undefined)[] = [];
    const ask = async () => {
      const answer = answers.shift();
      if (answer instanceof Error) throw answer;
      return { runs: [answer as AutomationRun], automation: { name: '', then: null } };
    };
    const ended = new RunWatch(ask).watchRun(
      'a',
      'r',
      (run) => heard.push(run?.status),
      ({ status }) => heard.push(status),
    );
    // Each question follows a pause of 1500 ms, so four answers need 6000 ms of this minute.
    await vi.advanceTimersByTimeAsync(60_000);
    await ended;
    expect([heard, answers]).toEqual([states, []]);
  } finally {
    vi.useRealTimers();
  }
});

test('templates that did not load are not asked for again until the user comes back to them', async () => {
  const fetch = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new Error('No connection'));
  try {
    // The list follows the gallery at each drawing.
    const gallery: Gallery = new Gallery(
      () => {},
      () => queueMicrotask(() => gallery.follow()),
    );
    gallery.follow();
    await vi.waitFor(() => expect(gallery.failure).toMatch('did not load'), 30_000);
    // Leaves time for the redraws queued as microtasks, which would show up as a second request.
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(fetch).toHaveBeenCalledTimes(1);
    gallery.forget();
    gallery.follow();
    // Nothing is awaited after `follow`, so the new request cannot have failed yet.
    expect(gallery.failure).toBe('');
  } finally {
    fetch.mockRestore();
  }
});
