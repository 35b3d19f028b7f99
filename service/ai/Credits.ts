import type { AICreditsAnswer } from '#contract/ai/requests.ts';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import { type Tables, userColumn } from '../store/Database.ts';

export const creditTables: Tables = {
  credits: `CREATE TABLE aiCredits (username ${userColumn} PRIMARY KEY, month TEXT NOT NULL, used INTEGER NOT NULL) WITHOUT ROWID;`,
};

/** How many answers each user has had this month, where that is limited. */
export class Credits {
  readonly total = Math.max(0, Math.floor(Number(process.env.QZ_AI_CREDITS) || 0));
  /** The credits held back for answers that are being written, by user. */
  private readonly reserved = new Map<string, number>();

  constructor(private readonly service: Service) {}

  of(username: string): AICreditsAnswer {
    if (this.total === 0) return { totalCredits: 0, availableCredits: 1 };
    const row = this.service.database.get<{ used: number }>(
      'SELECT used FROM aiCredits WHERE username = ? AND month = ?',
      username,
      thisMonth(),
    );
    return { totalCredits: this.total, availableCredits: Math.max(0, this.total - (row?.used ?? 0)) };
  }

  /** Refuses where none is left, apart from those that answers are being written for. */
  check(username: string): void {
    if (this.of(username).availableCredits <= (this.reserved.get(username) ?? 0)) throw new Refusal(exhausted);
  }

  /** Runs work that costs a credit if it ends well, unless it says that it had nothing made. */
  async spend<Result>(username: string, work: (waive: () => void) => Promise<Result>): Promise<Result> {
    if (this.total === 0) return work(() => {});
    this.check(username);
    this.reserved.set(username, (this.reserved.get(username) ?? 0) + 1);
    let isFree = false;
    try {
      const result = await work(() => {
        isFree = true;
      });
      if (!isFree) this.take(username);
      return result;
    } finally {
      this.reserved.set(username, (this.reserved.get(username) ?? 1) - 1);
    }
  }

  private take(username: string): void {
    const { database, rooms, notices } = this.service;
    database.run(
      `INSERT INTO aiCredits (username, month, used) VALUES (?, ?, 1)
        ON CONFLICT DO UPDATE SET used = iif(month = excluded.month, used + 1, 1), month = excluded.month`,
      username,
      thisMonth(),
    );
    const told = { cmd: 'getaicredits', ...this.of(username) };
    for (const socket of rooms.joined) if (socket.data.caller.user.username === username) rooms.answer(socket, told);
    notices.tell(username, () => ({ ...told, sessionID: '' }));
  }
}

const exhausted = 'You have exhausted your AI credits for the current period. Try again later';

/** Credits come anew with the month. */
const thisMonth = () => new Date().toLocaleDateString('sv').slice(0, 7);
