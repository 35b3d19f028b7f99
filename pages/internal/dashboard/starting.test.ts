/*
 * Checks two matters of timing while the dashboard starts: a notice left before the start must
 * outlast the drawing, and a landing answer that comes too late must still be acted on. Promises
 * that never settle hold the start at the point under test.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { QZ_DerezManager } from '#common/managers.ts';
import { leaveNotice } from '#common/widgets/notice.ts';
import { QZ_Main } from './QZ_Main.ts';

test('a notice that comes while the window starts stays when the dashboard is drawn', async () => {
  const main = new QZ_Main();
  globalThis.qz_main = main as never;
  Object.assign(main.workspaceHost, { start: async () => false });
  Object.assign(main.atelionController, { followNotices: () => {} });
  // The data never arrives, so the dashboard is drawn while it still waits.
  Object.assign(main.dashboardController, { fetchDashboardData: () => new Promise(() => {}) });
  Object.assign(main, { checkVersion: async () => {}, checkAppOpenedFromWire: async () => {} });
  leaveNotice('You have left the team');
  void main.onLoadInterface();
  await expect.element(page.getByText('You have left the team')).toBeVisible();
  await expect.element(page.getByRole('navigation', { name: 'Spaces' })).toBeInTheDocument();
  // Looked for again once the navigation exists, since that drawing is what could have removed the
  // notice.
  await expect.element(page.getByText('You have left the team')).toBeVisible();
});

test('where the service says only late that the user works in the new layout, the dashboard leads there all the same', async () => {
  let answer = (_landing: never) => {};
  const late = new Promise<never>((resolve) => {
    answer = resolve;
  });
  const asked = vi
    .fn()
    .mockReturnValueOnce(late)
    .mockReturnValue(new Promise(() => {}));
  Object.assign(QZ_DerezManager, { getWorkspaceLanding: asked });
  const { workspaceHost } = new QZ_Main();
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const isLeaving = workspaceHost.start();
  // Runs out the time that `start` allows for the answer, without really waiting.
  vi.runAllTimers();
  vi.useRealTimers();
  // The start has gone on without leaving, after a single question.
  expect([await isLeaving, asked.mock.calls.length]).toEqual([false, 1]);
  answer({ layout: 'new' } as never);
  // The late answer makes it ask a second time. That question never settles, so the test ends
  // there.
  await expect.poll(() => asked.mock.calls.length).toBe(2);
});
