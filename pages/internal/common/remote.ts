import {
  type CallReply,
  callPath,
  decodeValue,
  encodeValue,
  largestBatch,
  type ManagerCall,
  mostCalls,
  pleaseSignInAgain,
  proofOf,
  writeBatch,
} from '#contract/remote-call.ts';
import { changesSomething, storesWhole, storesWords } from '#contract/storing-calls.ts';
import { isAnythingKept, wasStored } from './kept/typing.ts';
import { QZ_Global } from './QZ_Global.ts';
import { QZ_UserSession } from './QZ_UserSession.ts';
import { mustArrive } from './unfinished.ts';
import { giveWay } from './utils/next-frame.ts';

interface WaitingCall extends ManagerCall {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** The service has not answered a call, so nobody knows what it has done. */
export class Unanswered extends Error {
  override readonly name = 'Unanswered';

  constructor() {
    super('Incomplete reply from server');
  }
}

/** The service has not done what it was asked for, and says why. */
export class Refused extends Error {}

let waiting: WaitingCall[] = [];
let isDue = false;
/** The managers to which a whole list is on its way: the next one follows it. */
const storing = new Set<string>();
/** In characters: the browser sends no more for a page that has gone. */
const mostAtEnd = 60_000;

/**
 * The page's side of one manager of the service. Calls of the same tick travel as one batch, and those that store a whole list in turn; a
 * failed call rejects.
 */
export function remote<Manager extends object>(manager: string): Manager {
  const call = (method: string, given: unknown[]) => {
    const answer = new Promise((resolve, reject) => {
      // As they are now: the caller may go on changing them.
      const values = given.map((value) => encodeValue(value));
      waiting.push({ manager, method, values, resolve, reject });
      if (!isDue) queueMicrotask(sendWaiting);
      isDue = true;
    });
    return changesSomething(method) ? mustArrive(answer) : answer;
  };
  return new Proxy({} as Record<string, unknown>, {
    get(methods, name: string) {
      methods[name] ??= (...values: unknown[]) => call(name, values);
      return methods[name];
    },
  }) as Manager;
}

/** Asks a path of the service, or a whole address, as the signed-in user. Another host gets no proof. */
export function fetchFromService(path: string, options: RequestInit = {}): Promise<Response> {
  const address = new URL(path, QZ_Global.serverURL());
  const own = [QZ_Global.serverURL(), QZ_Global.getNodeServerURL(), QZ_Global.getS3URL(), QZ_Global.getS3CdnURL()];
  if (!own.some((host) => new URL(host).origin === address.origin)) return fetch(address.href, options);
  // The service answers with the cookie by which pictures and players read the user's files.
  return fetch(address.href, { ...options, credentials: 'include', headers: { ...options.headers, ...proofOf(QZ_UserSession.getUser()) } });
}

/** Posts fields as JSON to another address of the service, with the user who asks. */
export function postAsUser(address: string, fields: object, signal?: AbortSignal): Promise<Response> {
  const { username, password, company } = QZ_UserSession.getUser();
  const headers = { 'Content-Type': 'application/json; charset=UTF-8' };
  const body = JSON.stringify({ ...fields, username, password, company });
  return fetchFromService(new URL(address, QZ_Global.getNodeServerURL()).href, { method: 'POST', headers, body, signal });
}

/**
 * The service's JSON to such a post. A refusal has its words in `error`, and what it says besides; there is none where the service has not
 * even said why, as when it cannot be reached.
 */
export async function askAsUser<Answer, Refusal = { readonly error: string }>(
  address: string,
  fields: object,
  signal?: AbortSignal,
): Promise<{ readonly answer?: Answer; readonly refusal?: Refusal; readonly status?: number }> {
  const [folder = '', name = ''] = address.split('/').slice(-2);
  const posted = postAsUser(address, fields, signal);
  const response = await (changesSomething(name) ? mustArrive(posted) : posted).catch(() => undefined);
  const said = await response?.json().catch(() => undefined);
  if (response?.ok && said && !said.error) {
    tellStored(folder, name, [JSON.stringify(fields)]);
    return { answer: said };
  }
  return typeof said?.error === 'string' ? { refusal: said, status: response?.status ?? 0 } : {};
}

/** Posts a file with the fields of its form; answers the service's text, and rejects with its refusal. */
export async function uploadFile(path: string, fields: Record<string, string>, file: File, signal?: AbortSignal): Promise<string> {
  const body = new FormData();
  for (const [name, value] of Object.entries(fields)) body.set(name, value);
  body.set('fileToUpload', file);
  const response = await mustArrive(fetchFromService(path, { method: 'POST', body, signal }));
  if (!response.ok) throw new Refused(await response.text());
  return response.text();
}

async function sendWaiting(): Promise<void> {
  isDue = false;
  const isWhole = ({ manager, method }: WaitingCall) => storesWhole(manager, method);
  const mustWait = (call: WaitingCall) => isWhole(call) && storing.has(call.manager);
  const calls = waiting.filter((call) => !mustWait(call));
  waiting = waiting.filter(mustWait);
  const managers = new Set(calls.filter(isWhole).map(({ manager }) => manager));
  for (const manager of managers) storing.add(manager);
  while (calls.length > 0) await sendBatch(calls.splice(0, mostCalls));
  for (const manager of managers) storing.delete(manager);
  if (managers.size > 0) await sendWaiting();
}

// What still waits for its turn when the page goes would be lost with it.
addEventListener('pagehide', () => {
  if (waiting.length > 0) void sendBatch(waiting.splice(0, mostCalls), true);
});

async function sendBatch(calls: WaitingCall[], isAtEnd = false): Promise<void> {
  // The form of a large page is long in the making, as the text was.
  if (!isAtEnd && calls.some(({ values }) => values.some(({ length }) => length > 100_000))) await giveWay();
  const replies = await post(calls, isAtEnd).catch((): CallReply[] => []);
  for (const [index, call] of calls.entries()) {
    const reply = replies.find(({ id }) => id === String(index));
    if (reply && 'result' in reply) {
      tellStored(call.manager, call.method, call.values);
      call.resolve(reply.result);
    } else call.reject(reply?.error === undefined ? new Unanswered() : new Refused(wordsOf(reply.error)));
  }
}

const linkHasChanged = 'This link was removed or changed. Ask who has sent it for a new one.';

/** Visitors have no account that they could sign in with: what let them in is the link. */
const wordsOf = (refusal: string) => (refusal === pleaseSignInAgain && globalThis.qz_main?.PUBLIC ? linkHasChanged : refusal);

/** Whether a call was refused because the service does not let this window in any more. */
export const isShutOut = ({ message }: Error): boolean => message === pleaseSignInAgain || message === linkHasChanged;

function tellStored(place: string, name: string, values: readonly string[]): void {
  if (isAnythingKept() && storesWords(place, name)) wasStored(values.map((now) => ({ now })));
}

/** The address names the first call only; the form carries them all. */
async function post(calls: WaitingCall[], isAtEnd: boolean): Promise<CallReply[]> {
  const refused = calls.map((_call, index) => ({ id: String(index), error: 'This is too large for the service.' }));
  // Encoding values as large as these may take more memory than a window has, which would end it.
  if (calls.some(({ values }) => values.some(({ length }) => length > largestBatch))) return refused;
  const [first] = calls as [WaitingCall];
  const body = writeBatch(calls, location.pathname + location.search);
  const keepalive = isAtEnd && body.toString().length < mostAtEnd;
  const response = await fetchFromService(callPath(first.manager, first.method), { method: 'POST', body, keepalive });
  if (response.status === 413) return refused;
  return response.ok ? (decodeValue(await response.text()) as CallReply[]) : [];
}
