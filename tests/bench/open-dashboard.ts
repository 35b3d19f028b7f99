import type { Page } from 'playwright';
import type { UserRecord } from '../../contract/records/UserRecord.ts';
import type { Application } from './start-application.ts';

/** Shows the dashboard of a signed-in user in the application's first window. */
export async function openDashboard(app: Application, user: UserRecord): Promise<Page> {
  const [first] = app.pages as [Page];
  await app.ask(first, 'keepLogin', { ...user }, false);
  await first.goto(new URL('dashboard.html', first.url()).href);
  await first.getByRole('navigation', { name: 'Spaces' }).waitFor();
  return first;
}
