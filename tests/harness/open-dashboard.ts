import type { Page } from 'playwright';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import type { Application } from './start-application.ts';

/** Shows the dashboard of a signed-in user in the application's first window. */
export async function openDashboard(app: Application, user: UserRecord): Promise<Page> {
  const page = await app.page('signin');
  await app.ask(page, 'keepLogin', { ...user }, false);
  await page.goto(new URL('dashboard.html', page.url()).href);
  await page.getByRole('navigation', { name: 'Spaces' }).waitFor();
  return page;
}
