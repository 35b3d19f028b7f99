import { QZ_UserSession } from './QZ_UserSession.ts';
import { postAsUser } from './remote.ts';

let frameKey = '';
let asked: Promise<void> | undefined;

/** Keeps the frame key that the service has given this window for the applications of its project. */
export function keepFrameKey(key = ''): void {
  frameKey = key;
}

/** Asks the service for the frame key, in a window with a local file, which came without one. Whoever is not signed in gets none. */
export function askFrameKey(): Promise<void> {
  if (frameKey || !QZ_UserSession.isSignedIn()) return Promise.resolve();
  asked ??= postAsUser('/call/api/artifacts/key', {})
    .then((reply) => reply.json())
    .then(({ key }) => keepFrameKey(key))
    .catch(() => {
      // The next application tries again.
      asked = undefined;
    });
  return asked;
}

/** The former key ended with the sign-in for which it was given. */
export function renewFrameKey(): Promise<void> {
  keepFrameKey();
  asked = undefined;
  return askFrameKey();
}

/** The address of an application or a prototype, as the service lets this window have it. */
export const withFrameKey = (address: string): string =>
  address && frameKey ? `${address}${address.includes('?') ? '&' : '?'}k=${frameKey}` : address;

/** Whether two addresses differ at most in which key they have. There is a new one whenever the project is fetched, and what runs goes on. */
export const leadToSame = (one: string, other: string): boolean => withAnyKey(one) === withAnyKey(other);

const withAnyKey = (address: string) => address.replace(/([?&]k=)[\w-]+$/, '$1');
