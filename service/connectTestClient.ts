import type { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import type { Credentials, UserRecord } from '#contract/records/UserRecord.ts';
import { type CallReply, callPath, decodeValue, encodeValue, proofOf, writeBatch } from '#contract/remote-call.ts';
import type { NewAccount } from './store/Accounts.ts';

/** The managers of a running service as a page sees them, and new accounts, for tests. `create` makes those where nobody can sign up. */
export function connectTestClient(url: string, create?: (account: NewAccount) => Promise<unknown>) {
  const call = async (name: string, method: string, values: unknown[], caller = values.find(isUser)) => {
    const form = writeBatch([{ manager: name, method, values: values.map((value) => encodeValue(value)) }], 'test');
    const response = await fetch(url + callPath(name, method), { method: 'POST', body: form, headers: proofOf(caller) });
    const text = await response.text();
    if (!response.ok) throw new Error(`${name}.${method}: ${response.status} ${text}`);
    const [reply] = decodeValue(text) as [CallReply];
    if ('error' in reply) throw new Error(reply.error);
    return reply.result;
  };
  /** The calls of a manager. Without a `caller`, each is made by the user among its arguments. */
  const manager = <Manager extends object>(name: string, caller?: Credentials) => {
    const methodOf =
      (_target: object, method: string) =>
      (...values: unknown[]) =>
        call(name, method, values, caller);
    return new Proxy({}, { get: methodOf }) as Manager;
  };

  return {
    manager,
    /** Answers the status and the text. */
    async upload(caller: Credentials | undefined, path: string, fields: Record<string, string>, content: BlobPart) {
      const body = new FormData();
      for (const [name, value] of Object.entries(fields)) body.set(name, value);
      body.set('fileToUpload', new File([content], 'file'));
      const response = await fetch(url + path, { method: 'POST', body, headers: proofOf(caller) });
      return [response.status, await response.text()] as const;
    },
    /** Makes an account with the password "correct horse" and signs it in. */
    async signUp(username: string, firstName = 'Ada', lastName = 'Byron'): Promise<UserRecord> {
      const account = { username, firstName, lastName, password: 'correct horse' };
      if (create) await create(account);
      else await fetch(`${url}signup`, { method: 'POST', body: new URLSearchParams(account), redirect: 'manual' });
      const user = await manager<QZ_Authentication>('QZ_Authentication').checkUserDesktop(username, account.password, true);
      if (!user) throw new Error(`${username} could not sign up`);
      return user;
    },
  };
}

const isUser = (value: unknown): value is Credentials => Object.hasOwn(Object(value), 'password');
