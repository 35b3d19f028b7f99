import type { UserRecord } from '#contract/records/UserRecord.ts';
import { type CallReply, callPath, decodeValue, encodeValue, writeBatch } from '#contract/remote-call.ts';
import { teamService } from '../ServiceChoice.ts';

/** In milliseconds. The service of this computer starts with the application, which takes a while on a busy one. */
const patience = () => (teamService ? 8000 : 30_000);

/** The user of a credential, null when the service refuses it, undefined when the service does not answer. */
export async function checkCredential(serviceUrl: string, username: string, credential: string): Promise<UserRecord | null | undefined> {
  const [manager, method] = ['QZ_Authentication', 'checkUser'];
  const values = [username, credential, false, false].map((value) => encodeValue(value));
  try {
    const response = await fetch(serviceUrl + callPath(manager, method), {
      method: 'POST',
      body: writeBatch([{ manager, method, values }], 'start'),
      signal: AbortSignal.timeout(patience()),
    });
    const [reply] = decodeValue(await response.text()) as CallReply[];
    return reply && 'result' in reply ? (reply.result as UserRecord | null) : undefined;
  } catch {
    return undefined;
  }
}
