/*
 * Runs `moveAndTell` against stubbed managers and a stubbed `logController`, and answers the
 * question it may ask by clicking a real button. Each case checks two things together: what the
 * move reports, and whether the service was called at all.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { QZ_AtelionManager, QZ_ProjectManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { moveAndTell } from './moving.ts';

test.each([
  ['an own space', 'team', '', true],
  ['a space of another company', 'studio', 'Move', true],
  ['a space of another company, and then changes their mind', 'studio', 'Cancel', false],
] as const)('whoever moves a project to %s', async (_, clientid, pressed, isMoved) => {
  QZ_UserSession.setUser({ username: 'ada@example.com', company: 'team' } as never);
  // The project belongs to `team`, so a target with `clientid` `team` moves without a question,
  // while `studio` brings up the dialog.
  const space = { id: 'to', title: 'Plans', clientid };
  const logController = { getAudience: async () => ({ ids: [], members: [], space }), announceItem() {} };
  vi.stubGlobal('qz_main', { logController });
  onTestFinished(() => void vi.unstubAllGlobals());
  const move = vi.fn(async () => 'success');
  Object.assign(QZ_AtelionManager, { updateProjectSpaceID: move });
  // Without a record neither standing has a link, so no link contents are fetched and no Undo is
  // offered.
  Object.assign(QZ_ProjectManager, { getProjectInfoData: async () => null });
  const moving = moveAndTell(Object.assign(new QZ_Project(), { id: 'p', title: 'Plan', company: 'team', spaceId: 'from' }), space);
  if (pressed) await page.getByRole('button', { name: pressed, exact: true }).click();
  // `Number(isMoved)` expects one call after consent and none after Cancel.
  expect([await moving, move.mock.calls.length]).toEqual([isMoved, Number(isMoved)]);
});
