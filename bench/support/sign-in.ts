/*
 * Takes the service's address from the page's own query, signs up an account with a random name
 * there and makes it the user of the session.
 */
import { QZ_Authentication } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { shared } from '#common/shell.ts';

/** A new account of the benchmark's service becomes the user of this page. */
export async function signIn() {
  const url = new URLSearchParams(location.search).get('service') ?? '';
  shared.service.url = url;
  const account = { username: `${crypto.randomUUID()}@example.com`, firstName: 'Ada', lastName: 'Byron', password: 'correct horse' };
  // The path is joined without a slash, so the address has to end in one.
  await fetch(`${url}signup`, { method: 'POST', body: new URLSearchParams(account) });
  const user = await QZ_Authentication.checkUserDesktop(account.username, account.password, true);
  if (!user) throw new Error('The service has no account for this benchmark');
  QZ_UserSession.setUser(user as never);

  return { url, user };
}
