import { QZ_AccountManager, QZ_Authentication } from '../pages/internal/common/managers.ts';
import { QZ_UserSession } from '../pages/internal/common/QZ_UserSession.ts';
import { shared } from '../pages/internal/common/shell.ts';
import { type Benchmark, elapsed } from './benchmark.ts';

const url = new URLSearchParams(location.search).get('service') ?? '';
shared.service.url = url;
const account = { username: 'ada@example.com', firstName: 'Ada', lastName: 'Byron', password: 'correct horse' };
await fetch(`${url}signup`, { method: 'POST', body: new URLSearchParams(account) });
const user = await QZ_Authentication.checkUserDesktop(account.username, account.password, true);
if (!user) throw new Error('The service has no account for this benchmark');
QZ_UserSession.setUser(user as never);

/** A manager call, whose sender the service checks, against a bare request to the same server. */
export default {
  limit: 2,
  ours: () => elapsed(() => QZ_AccountManager.get2FA(user), 50),
  bare: () => elapsed(() => fetch(`${url}nothing`).then((response) => response.text()), 50),
} satisfies Benchmark;
