import { type CallReply, callPath, decodeValue, encodeValue, type ManagerCall, writeBatch } from '../../../contract/remote-call.ts';
import { QZ_Global } from './QZ_Global.ts';

interface WaitingCall extends ManagerCall {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** Why a call has failed that the service did not answer. */
export const incompleteReply = 'Incomplete reply from server';

let waiting: WaitingCall[] = [];

/** The page's side of one manager of the service. Calls of the same tick travel as one batch; a failed call rejects. */
export function remote<Manager extends object>(manager: string): Manager {
  const call = (method: string, values: unknown[]) =>
    new Promise((resolve, reject) => {
      const calls = waiting.push({ manager, method, values: values.map((value) => encodeValue(value)), resolve, reject });
      if (calls === 1) queueMicrotask(sendBatch);
    });
  return new Proxy({} as Record<string, unknown>, {
    get(methods, name: string) {
      methods[name] ??= (...values: unknown[]) => call(name, values);
      return methods[name];
    },
  }) as Manager;
}

async function sendBatch(): Promise<void> {
  const calls = waiting;
  waiting = [];
  const replies = await post(calls).catch((): CallReply[] => []);
  for (const [index, call] of calls.entries()) {
    const reply = replies.find(({ id }) => id === String(index));
    if (reply && 'result' in reply) call.resolve(reply.result);
    else call.reject(new Error(reply?.error ?? incompleteReply));
  }
}

/** The address names the first call only; the form carries them all. */
async function post(calls: WaitingCall[]): Promise<CallReply[]> {
  const [first] = calls as [WaitingCall];
  const body = writeBatch(calls, location.pathname + location.search);
  const response = await fetch(QZ_Global.serverURL() + callPath(first.manager, first.method), { method: 'POST', body });
  return response.ok ? (decodeValue(await response.text()) as CallReply[]) : [];
}
