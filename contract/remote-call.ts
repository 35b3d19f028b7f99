import type { Credentials } from './records/UserRecord.ts';

/** The path of a batch on the application server: the first call names it, the form carries them all. */
export const callPath = (manager: string, method: string): string => `remote/plain/${manager}.${method}.call`;

/** What the service says to a call that needs an account and brings no proof of one that holds. */
export const pleaseSignInAgain = 'Please sign in again.';

/** The most calls in one batch. */
export const mostCalls = 100;

/** The largest batch of a signed-in user, in bytes. */
export const largestBatch = 64 * 2 ** 20;

/** The header by which a call or upload proves who makes it, beside its arguments; none while nobody is signed in. */
export const proofOf = ({ username, password }: Partial<Credentials> = {}): Record<string, string> =>
  username && password ? { Authorization: `Bearer ${new URLSearchParams({ username, password })}` } : {};

export const readProof = (header = ''): Partial<Credentials> => Object.fromEntries(new URLSearchParams(header.replace(/^Bearer /, '')));

export interface ManagerCall {
  manager: string;
  method: string;
  /** Written by `encodeValue`. */
  values: string[];
}

/** The form of one batch: each call's fields begin with "c" and its place, which is its id too. */
export function writeBatch(calls: ManagerCall[], page: string): URLSearchParams {
  const form = new URLSearchParams({ callCount: String(calls.length), page });
  for (const [index, { manager, method, values }] of calls.entries()) {
    form.append(`c${index}-scriptName`, manager);
    form.append(`c${index}-methodName`, method);
    form.append(`c${index}-id`, String(index));
    for (const [position, value] of values.entries()) form.append(`c${index}-param${position}`, value);
  }
  return form;
}

/** What the service answers for one call of a batch; a call without a reply has failed. */
export type CallReply = { id: string; result: unknown } | { id: string; error: string };

/** Writes arguments and results as JSON in which dates stay dates. */
export function encodeValue(value: unknown): string {
  return JSON.stringify(value ?? null, function (this: Record<string, unknown>, key, plain) {
    const original = this[key];
    return original instanceof Date && typeof plain === 'string' ? { $date: plain } : plain;
  });
}

export function decodeValue(text: string, parse: (text: string) => unknown = JSON.parse): unknown {
  const value = parse(text);
  return text.includes('"$date"') ? reviveDates(value) : value;
}

// A list of thousands of projects takes a third of the time that it takes with a function for `JSON.parse`.
function reviveDates(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value;
  const fields = value as Record<string, unknown>;
  if (typeof fields.$date === 'string') return new Date(fields.$date);
  for (const name in fields) fields[name] = reviveDates(fields[name]);
  return fields;
}
