/*
 * Checks who may duplicate a board and when a question comes first: an owner copies at once, an
 * editor must confirm, and a board whose export is barred is not copied. The managers and the
 * controller are replaced, so no service is needed.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { QZ_ProjectManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { duplicateItem } from './items.ts';

test.each([
  ['an own board', 'Owner', {}, '', true],
  ['a board of somebody else', 'Editor', {}, 'Duplicate', true],
  ['a board of somebody else, which the user then leaves', 'Editor', {}, 'Cancel', false],
  ['a board that its owner lets nobody take along', 'Editor', { canExportData: false }, '', false],
] as const)('whoever duplicates %s', async (_, permissionType, sharePerm, pressed, isCopied) => {
  QZ_UserSession.setUser({ username: 'ada@example.com', company: 'team' } as never);
  const announceItem = vi.fn();
  vi.stubGlobal('qz_main', { logController: { getAudience: async () => ({ space: { id: 'default' } }), announceItem } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const duplicate = vi.fn(async () => 'success');
  Object.assign(QZ_ProjectManager, { duplicate, getProjectInfoData: async () => null });
  const board = Object.assign(new QZ_Project(), { id: 'b', title: 'Plan', company: 'team', permissionType, sharePerm });
  // Not awaited yet: where a question is asked, the copy waits for the button pressed below.
  const copying = duplicateItem(board);
  if (pressed) await page.getByRole('button', { name: pressed }).click();
  // The count matters as much as the answer: a copy that is declined or barred must make 0 calls,
  // a granted one exactly 1.
  expect([await copying, duplicate.mock.calls.length]).toEqual([isCopied, Number(isCopied)]);
});
