/*
 * Walks the dashboard from all its buttons and expects every typed text to be there again. `open`
 * brings the dashboard back to a known state and is handed to the walk.
 */
import { expect, test } from 'vitest';
import type { QZ_DerezManager } from '#contract/managers/QZ_DerezManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { soon } from '../harness/patience.ts';
import { shareApplication } from '../harness/share-application.ts';
import { Walk } from './walk.ts';

test('what is typed anywhere on the dashboard is there again', async () => {
  const app = await shareApplication({ signedIn: true });
  const open = async () => {
    // One of its buttons changes to the other layout, and others lead to a board.
    await (await app.service()).manager<QZ_DerezManager>('QZ_DerezManager').setWorkspaceLayout(app.user as UserRecord, 'old');
    // Repeated until it succeeds, as the page may be busy with another navigation.
    await soon(async () => {
      const [page] = app.pages;
      await page?.goto(new URL('dashboard.html', page.url()).href);
    });
    const dashboard = await app.page('dashboard');
    await dashboard.getByRole('navigation', { name: 'Spaces' }).waitFor();
    return dashboard;
  };
  const walk = new Walk(app, open);
  // The pattern fits any name that is not empty.
  await walk.from(/./);
  // Without this, a walk that found no field would pass as well.
  expect(walk.count).toBeGreaterThan(0);
  expect(walk.lost).toEqual([]);
});
