import type { UserRecord } from '#contract/records/UserRecord.ts';
import { type CallReply, callPath, decodeValue, encodeValue, writeBatch } from '#contract/remote-call.ts';

/** The user of a credential, null when the service refuses it, undefined when the service does not answer. */
export async function checkCredential(serviceUrl: string, username: string, credential: string): Promise<UserRecord | null | undefined> {
  const [manager, method] = ['QZ_Authentication', 'checkUser'];
  const values = [username, credential, false, false].map((value) => encodeValue(value));
  try {
    const response = await fetch(serviceUrl + callPath(manager, method), {
      method: 'POST',
      body: writeBatch([{ manager, method, values }], 'start'),
      signal: AbortSignal.timeout(8000),
    });
    const [reply] = decodeValue(await response.text()) as CallReply[];
    return reply && 'result' in reply ? (reply.result as UserRecord | null) : undefined;
  } catch {
    return undefined;
  }
}
