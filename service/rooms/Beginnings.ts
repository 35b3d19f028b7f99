import type { UserRow } from '../store/Accounts.ts';

interface Beginning {
  readonly user: UserRow;
  readonly projectId: string;
  readonly seq: number;
}

/** How many are remembered. After an outage the others fetch whole pages. */
const most = 1000;

/**
 * The edit at which each user has come who may not see earlier versions. The log still has what was deleted before that, perhaps because they
 * were to come, so they catch up from there only.
 */
export class Beginnings {
  private readonly known = new Map<string, Beginning>();

  /** Only the first time counts. */
  note(user: UserRow, projectId: string, seq: number): void {
    const key = keyOf(user, projectId);
    if (this.known.has(key)) return;
    this.known.set(key, { user, projectId, seq });
    for (const oldest of this.known.keys()) if (this.known.size > most) this.known.delete(oldest);
  }

  isBefore(user: UserRow, projectId: string, seq: number): boolean {
    const beginning = this.known.get(keyOf(user, projectId));
    return beginning !== undefined && beginning.seq <= seq;
  }

  /** Whoever has lost a project begins anew when they come back. */
  forget(hasLost: (user: UserRow, projectId: string) => boolean): void {
    for (const [key, { user, projectId }] of this.known) if (hasLost(user, projectId)) this.known.delete(key);
  }
}

const keyOf = ({ username }: UserRow, projectId: string) => `${username} ${projectId}`;
