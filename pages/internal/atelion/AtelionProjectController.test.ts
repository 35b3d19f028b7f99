/*
 * Runs “Duplicate” from the menu of a board and checks which of two ways the copy takes: the
 * project manager for an own board, the dashboard's handler for shared ones otherwise.
 */
import { expect, test, vi } from 'vitest';
import { QZ_ProjectManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import type { AtelionController } from './AtelionController.ts';
import { AtelionProjectController } from './AtelionProjectController.ts';

QZ_UserSession.setUser({ username: 'ada@example.com', company: 'team' } as never);

// The second row differs from the first only in the permission: the same company alone does not
// make a board one's own.
test.for([
  { whose: 'an own board', company: 'team', permissionType: 'Owner', isOwn: true },
  { whose: 'the board of a colleague of the same company', company: 'team', permissionType: 'Editor', isOwn: false },
  { whose: 'the board of another company', company: 'other', permissionType: 'Editor', isOwn: false },
])('"Duplicate" of $whose', async ({ company, permissionType, isOwn }) => {
  const [copyShared, copyOwn] = [vi.fn(async () => {}), vi.fn(async () => Promise.reject(new Error('No answer')))];
  Object.assign(QZ_ProjectManager, { duplicate: copyOwn });
  const main = { dashboardController: { projectController: { openSharedMenuDuplicateHandler: copyShared } } };
  // `main` is enough here: `optionsOf` also reads `projectLabels`, but lets it be absent.
  const controller = new AtelionProjectController({ main } as unknown as AtelionController);
  const board = new QZ_Project().cast({ id: 'b', title: 'Plan', projectType: 'uidrawing', company, permissionType } as never);
  // The menu also holds `'line'` and `false` entries, which have no label.
  for (const item of controller.optionsOf(board)) if (typeof item === 'object' && item.label === 'Duplicate') item.run?.();
  // `run` is not awaited, and the own way first loads a module, so the calls may come later.
  await expect.poll(() => [copyOwn.mock.calls.length, copyShared.mock.calls.length]).toEqual(isOwn ? [1, 0] : [0, 1]);
});
