/*
 * Follows one project through the whole detour: trashed on one page, carried over in session
 * storage, announced again, and restored from the keyboard. `trashItem` and the notices are real;
 * the manager's methods are replaced.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { QZ_ProjectManager } from '#common/managers.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { LogController } from '../notices/LogController.ts';
import { trashItem } from './items.ts';
import { leaveTrashed, tellLeftTrashed } from './trash-notice.ts';

test('what goes to the trash by mistake comes back by Ctrl+Z, and with it the window that has left the project', async () => {
  vi.stubGlobal('qz_main', { logController: new LogController({ atelionSync: () => {} }) });
  onTestFinished(() => void vi.unstubAllGlobals());
  const restored = vi.fn(async (..._given: unknown[]) => 'restored');
  Object.assign(QZ_ProjectManager, {
    moveToTrashCan: async () => true,
    restoreFromTrashCan: restored,
    getProjectInfoData: async () => null,
  });
  // The `default` space makes `trashItem` use the user's own company, so it asks nothing and the
  // notice offers Undo.
  const [plan, open] = [Object.assign(new QZ_Project(), { id: 'plan', title: 'Plan', spaceId: 'default' }), vi.fn()];
  await trashItem(plan);
  expect(document.querySelector('.qz-notice')?.textContent).toContain('“Plan” is in the trash.');
  // An id other than the one last trashed stores nothing; the matching one leaves the record for
  // the next page.
  expect([leaveTrashed('another'), leaveTrashed('plan')]).toEqual([false, true]);
  // Plays the part of that next page.
  tellLeftTrashed(open);
  await userEvent.keyboard('{Control>}z{/Control}');
  // Undo doesn't hand back its promise, so the test has to poll.
  await expect.poll(() => open.mock.calls.map(([{ id }]) => id)).toEqual(['plan']);
  // Two notices were shown for the project, yet it may be restored just once.
  expect(restored.mock.calls.map(([, , id]) => id)).toEqual(['plan']);
});
