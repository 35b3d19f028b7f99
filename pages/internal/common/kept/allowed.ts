import { QZ_UserSession } from '../QZ_UserSession.ts';
import { readStored, writeStored } from '../utils/storage.ts';
import type { sharedKeys } from './own-keys.ts';

const ownName = (name: string) => `${QZ_UserSession.getAccount()} ${name}`;

/** What the user has allowed on this machine. `name` says to whom. What stands on a board is no proof of it: every Editor can write that. */
export const allowedHere = <Value>(key: (typeof sharedKeys)[number], name: string): Value | undefined =>
  readStored<Record<string, Value>>(key)?.[ownName(name)];

/** Of all users together, the last `most` are kept. */
export function allowHere(key: (typeof sharedKeys)[number], name: string, value: unknown, most: number): void {
  const others = Object.entries(readStored<Record<string, unknown>>(key) ?? {}).filter(([other]) => other !== ownName(name));
  writeStored(key, Object.fromEntries([...others.slice(1 - most), [ownName(name), value]]));
}
