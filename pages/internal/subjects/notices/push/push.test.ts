/*
 * Tests both ends of a push: the worker, which decides whether to show a notice and where a click
 * leads, and the page, which says what it covers and closes what is redundant. The worker gets
 * fake windows and writes its deeds into a list; the controller runs on a stubbed registration.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { PushData, WorkerMessage } from '#contract/notices/push.ts';
import { PushController } from './PushController.ts';
import { PushWorker } from './PushWorker.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Each window answers a probe after so many milliseconds. */
function workerWith(windows: { url?: string; covering?: boolean; after?: number }[]) {
  const done: unknown[] = [];
  const clients = windows.map(({ url = 'http://app/dashboard.html', covering = false, after = 0 }) => ({
    url,
    focus: async () => done.push(`focus ${url}`),
    // Only a probe carries an id, so the message that a push was shown gets no answer.
    postMessage: (message: WorkerMessage) => 'id' in message && setTimeout(() => worker.takeAnswer({ id: message.id, covering }), after),
  }));
  const worker: PushWorker = new PushWorker({
    location: { href: 'http://app/push-worker.js?api=http://api' },
    registration: { scope: 'http://app/', showNotification: async (title) => void done.push(title), pushManager: {} as PushManager },
    clients: { matchAll: async () => clients, openWindow: async (address) => done.push(`open ${address}`) },
  });
  return { worker, done };
}

// Columns: the windows, the milliseconds that pass, the titles shown. In the second row the yes at
// 10 settles it, though the others answer at 200; in the last, 400 is past the limit of 300.
test.each([
  ['no window', [], 0, ['Hello']],
  ['the second of three covers it', [{ after: 200 }, { covering: true, after: 10 }, { after: 200 }], 10, []],
  ['none covers it', [{ after: 10 }, { after: 20 }], 20, ['Hello']],
  ['the answer comes too late', [{ covering: true, after: 400 }], 300, ['Hello']],
])('a push is settled as soon as can be: %s', async (_name, windows, time, shown) => {
  vi.useFakeTimers();
  const { worker, done } = workerWith(windows);
  const pushed = worker.push({ title: 'Hello' });
  // Time moves no further than this, so a push that settled later would leave the next line
  // hanging.
  await vi.advanceTimersByTimeAsync(time);
  await pushed;
  expect(done).toEqual(shown);
});

// The open windows are the dashboard and an editor on project "open". The rows go through a match
// by project, a match by address and a new window; the last four have no address within the scope,
// so nothing happens.
test.each<[PushData, string[]]>([
  [{ projectid: 'open', path: 'x' }, ['focus http://app/editor.html?project=open']],
  [{ projectid: 'other', url: 'http://app/dashboard.html' }, ['focus http://app/dashboard.html']],
  [{ projectid: 'other', path: 'dashboard.html?a=1' }, ['open http://app/dashboard.html?a=1']],
  [{ path: 'https://evil.example/' }, []],
  [{ path: '//evil.example/' }, []],
  [{ path: 'javascript:alert(1)' }, []],
  [{}, []],
])('a click on %j', async (data, deeds) => {
  const { worker, done } = workerWith([{}, { url: 'http://app/editor.html?project=open' }]);
  await worker.click({ close() {}, data });
  expect(done).toEqual(deeds);
});

// The booleans are: page has the focus, push is covered, notice is closed. The second row is
// covered but stays, because a meeting's notice is closed only with the focus; the last needs
// none.
test.each<[PushData, boolean, boolean, boolean]>([
  [{ projectid: 'open', boardAlerts: true, type: 'meeting-start' }, true, true, true],
  [{ projectid: 'open', boardAlerts: true, type: 'meeting-start' }, false, true, false],
  [{ projectid: 'open' }, true, false, false],
  [{ projectid: 'live', type: 'meeting-start' }, true, true, true],
  [{ projectid: 'live', type: 'meeting-start' }, false, false, false],
  [{ dashboardAlerts: true }, false, true, true],
])('a page and the push %j, with the focus %s', async (data, hasFocus, covers, closes) => {
  // With PUBLIC set the constructor returns early, without listeners or a subscription.
  Object.assign(globalThis, { qz_main: { PUBLIC: true } });
  const close = vi.fn();
  vi.spyOn(document, 'hasFocus').mockReturnValue(hasFocus);
  vi.spyOn(navigator.serviceWorker, 'getRegistration').mockResolvedValue({ getNotifications: async () => [{ close }] } as never);
  const shows = { showsProject: (id: string) => id === 'open', showsLiveMeeting: (id: string) => id === 'live', raisesAlerts: () => true };
  const push = new PushController({ lifetime: AbortSignal.abort(), ...shows });
  // Without a tag nothing would be closed, whatever the page covers.
  await push.dismissRedundantPush({ ...data, tag: 'tag' });
  expect([push.isCoveringPush(data), close.mock.calls.length > 0]).toEqual([covers, closes]);
});
