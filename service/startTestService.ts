import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { QZ_Authentication } from '../contract/managers/QZ_Authentication.ts';
import type { UserRecord } from '../contract/records/UserRecord.ts';
import { type CallReply, callPath, decodeValue, encodeValue, writeBatch } from '../contract/remote-call.ts';
import { startService } from './server.ts';

/** For tests: a service of its own with an empty data folder, and the managers as a page sees them. */
export async function startTestService() {
  const data = await mkdtemp(join(tmpdir(), 'quazel-service-'));
  const reports: string[] = [];
  const { url, close } = await startService({ data, port: 0, report: (sentence) => reports.push(sentence) });

  const call = async (name: string, method: string, values: unknown[]) => {
    const form = writeBatch([{ manager: name, method, values: values.map((value) => encodeValue(value)) }], 'test');
    const response = await fetch(url + callPath(name, method), { method: 'POST', body: form });
    const [reply] = decodeValue(await response.text()) as [CallReply];
    if ('error' in reply) throw new Error(reply.error, { cause: new Error(reports.at(-1)) });
    return reply.result;
  };
  const manager = <Manager extends object>(name: string) =>
    new Proxy(
      {},
      {
        get:
          (_target, method: string) =>
          (...values: unknown[]) =>
            call(name, method, values),
      },
    ) as Manager;

  return {
    url,
    data,
    reports,
    manager,
    /** Makes an account with the password "correct horse" and signs it in. */
    async signUp(username: string): Promise<UserRecord> {
      const account = { username, firstName: 'Ada', lastName: 'Byron', password: 'correct horse' };
      await fetch(`${url}signup`, { method: 'POST', body: new URLSearchParams(account), redirect: 'manual' });
      const user = await manager<QZ_Authentication>('QZ_Authentication').checkUserDesktop(username, account.password, true);
      if (!user) throw new Error(`${username} could not sign up`);
      return user;
    },
    async close() {
      await close();
      await rm(data, { recursive: true });
    },
  };
}
