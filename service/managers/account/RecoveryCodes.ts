import { publicAddress } from '../../base/origins.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { type Tables, userColumn } from '../../store/Database.ts';
import { createRecoveryCode, hashSecret } from '../../store/secrets.ts';

/**
 * Codes for a new password on a computer that no mail leaves: whoever sits at it could read a mailed link. Each account has one, shown
 * once.
 */
export class RecoveryCodes {
  constructor(private readonly service: Service) {}

  /** A new code in the place of the former one; empty where a mail does without. */
  make(username: string): string {
    if (publicAddress || this.service.mails.state !== 'kept') return '';
    const code = createRecoveryCode();
    this.service.database.run('REPLACE INTO recoveryCodes (username, hash) VALUES (?, ?)', username, hashOf(code));
    return code;
  }

  isAsked(username: string): boolean {
    return this.#find(username) !== undefined;
  }

  /** Whether the user has the code that was shown to whoever made the account. Refuses a wrong one. */
  check(username: string, code: string): boolean {
    const hash = this.#find(username);
    if (hash !== undefined && hash !== hashOf(code)) throw new Refusal('This is not the recovery code of your account.', 403);
    return hash !== undefined;
  }

  #find(username: string): string | undefined {
    if (publicAddress || this.service.mails.state !== 'kept') return undefined;
    return this.service.database.get<{ hash: string }>('SELECT hash FROM recoveryCodes WHERE username = ?', username)?.hash;
  }
}

/** However it was written down. */
const hashOf = (code: string): string => hashSecret(code.toUpperCase().replace(/[^A-Z0-9]/g, ''));

export const recoveryTables: Tables = {
  recoveryCodes: `CREATE TABLE recoveryCodes (username ${userColumn} PRIMARY KEY, hash TEXT NOT NULL);`,
};
