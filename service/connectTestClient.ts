import type { QZ_Authentication } from '../contract/managers/QZ_Authentication.ts';
import type { UserRecord } from '../contract/records/UserRecord.ts';
import { type CallReply, callPath, decodeValue, encodeValue, writeBatch } from '../contract/remote-call.ts';

/** For tests: the managers of a running service as a page sees them, and new accounts. */
export function connectTestClient(url: string) {
  const call = async (name: string, method: string, values: unknown[]) => {
    const form = writeBatch([{ manager: name, method, values: values.map((value) => encodeValue(value)) }], 'test');
    const response = await fetch(url + callPath(name, method), { method: 'POST', body: form });
    const [reply] = decodeValue(await response.text()) as [CallReply];
    if ('error' in reply) throw new Error(reply.error);
    return reply.result;
  };
  const manager = <Manager extends object>(name: string) => {
    const methodOf =
      (_target: object, method: string) =>
      (...values: unknown[]) =>
        call(name, method, values);
    return new Proxy({}, { get: methodOf }) as Manager;
  };

  return {
    manager,
    /** Makes an account with the password "correct horse" and signs it in. */
    async signUp(username: string): Promise<UserRecord> {
      const account = { username, firstName: 'Ada', lastName: 'Byron', password: 'correct horse' };
      await fetch(`${url}signup`, { method: 'POST', body: new URLSearchParams(account), redirect: 'manual' });
      const user = await manager<QZ_Authentication>('QZ_Authentication').checkUserDesktop(username, account.password, true);
      if (!user) throw new Error(`${username} could not sign up`);
      return user;
    },
  };
}
