import type { QZ_User } from '../records/QZ_User.ts';
import { parseStored, readStored, readStoredText, removeStored, storedKeys, writeStored, writeStoredText } from '../utils/storage.ts';

type Account = Pick<QZ_User, 'accountId' | 'username' | 'createDate'>;

/** Where this machine remembers since when it names accounts, as a time. */
const sinceKey = 'qzAccountsSince';

/** What lies under these keys belongs to several users: each entry begins with its own, and a space. */
export const sharedKeys = ['qz_artifact_grants', 'qz_code_sessions'] as const;

/**
 * Names a user in all that this machine keeps for them. An address can change, and go to somebody else: it does so only where the service
 * names no accounts.
 */
export const accountOf = ({ accountId, username }: Pick<Account, 'accountId' | 'username'>): string => accountId || username || '';

/** The storage key for something of this user. `name` says where it belongs. */
export const keyOf = (user: Pick<Account, 'accountId' | 'username'>, kind: string, name = ''): string =>
  `${kind}_${accountOf(user)}_${name}`;

/** Whether what lies here under the address of the user is theirs. Somebody else had the address before an account that is made only now. */
export function ownsAddress({ accountId, username, createDate }: Account): boolean {
  if (!accountId || !username) return false;
  if (!readStored(sinceKey)) writeStored(sinceKey, Date.now());
  return Number(createDate) < Number(readStored(sinceKey));
}

/**
 * What is stored under the address of the user goes over to their account, so that it stays theirs when that changes. It is newer than what
 * the account has: whatever was there before went over with an earlier start, and a window from before an update has written since.
 */
export function takeOverKeys(user: Account): void {
  if (!ownsAddress(user)) return;
  for (const key of storedKeys()) {
    const former = formerKey(key, user.username);
    if (!former) continue;
    const [own, text] = [keyOf(user, former.kind, former.name), readStoredText(key)];
    const before = readStoredText(own);
    const joined = joinTexts(before, text);
    // A storage that is nearly full holds it only once.
    removeStored(key);
    writeStoredText(own, joined);
    if (readStoredText(own) !== joined) writeStoredText(key, text);
    else if (former.kind === 'qzDraft') keepReplaced(parseStored(before), parseStored(text));
  }
  const [before, own] = [`${user.username} `, `${accountOf(user)} `];
  for (const key of sharedKeys) {
    const entries = Object.entries(readStored<object>(key) ?? {});
    if (!entries.some(([name]) => name.startsWith(before))) continue;
    writeStored(key, Object.fromEntries(entries.map(([name, value]) => [name.replace(before, own), value])));
  }
}

/** Of two lists, as of begun comments, no entry is lost; of all else the newer one stays. */
function joinTexts(older: string, newer: string): string {
  const [before, since] = [parseStored<unknown>(older), parseStored<unknown>(newer)];
  if (!Array.isArray(before) || !Array.isArray(since)) return newer;
  const idOf = (entry: unknown) => (Array.isArray(entry) ? entry[0] : Object(entry).cid);
  const known = new Set(since.map(idOf));
  return JSON.stringify([...before.filter((entry) => !known.has(idOf(entry))), ...since]);
}

/** A message that another one has replaced is offered, unless that goes on with it. */
function keepReplaced(before: unknown, since: unknown): void {
  if (typeof before !== 'string' || String(since).includes(before)) return;
  void import('./drawer.ts').then(({ keep }) => keep({ name: 'Message', words: before, isHomeless: true })).catch(reportError);
}

function formerKey(key: string, username: string): { kind: string; name: string } | undefined {
  const kind = /^qz[a-z]+/i.exec(key)?.[0];
  if (!kind) return undefined;
  const rest = key.slice(kind.length + 1);
  if (rest === username || rest.startsWith(`${username}_`)) return { kind, name: rest.slice(username.length + 1) };
  // Pins had the address behind their board.
  return rest.endsWith(` ${username}`) ? { kind, name: rest.slice(0, -username.length - 1) } : undefined;
}
