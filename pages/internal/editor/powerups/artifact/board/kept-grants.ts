import { readStored, writeStored } from '#common/utils/storage.ts';
import type { Grant } from '#contract/powerups/artifact/board-calls.ts';

/** The window's storage keeps under it what its users have allowed, by user and application. */
const KEPT = 'qz_artifact_grants';
const most = 200;

type Kept = Readonly<Record<string, readonly Grant[]>>;
const kept = (): Kept => readStored(KEPT) ?? {};
const keyOf = (user: string, application: string) => `${user} ${application}`;

/** What a user has allowed an application in this browser. What stands on the board is no proof of it: every Editor can write that. */
export const keptGrants = (user: string, application: string): readonly Grant[] => kept()[keyOf(user, application)] ?? [];

export function keepGrants(user: string, application: string, names: readonly Grant[]): void {
  const others = Object.entries(kept()).filter(([key]) => key !== keyOf(user, application));
  writeStored(KEPT, Object.fromEntries([...others.slice(1 - most), [keyOf(user, application), names]]));
}
