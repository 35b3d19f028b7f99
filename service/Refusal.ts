import { pleaseSignInAgain } from '#contract/remote-call.ts';

/** What the asking person should read. Any other error stays in the service's own report. */
export class Refusal extends Error {
  constructor(
    message: string,
    /** What a path answers it with. */
    readonly status = 422,
  ) {
    super(message);
  }
}

/** What is refused only for now: a window keeps the edit, and sends it again. Any other refusal has it take the edit back. */
export class Later extends Refusal {}

/** The asker brings no proof of an account, or one that holds no longer. */
export class NotSignedIn extends Refusal {
  constructor(status?: number) {
    super(pleaseSignInAgain, status);
  }
}

/** Whether an error says that the disk of the service is full, for a file or the database. */
export function isDiskFull(error: unknown): boolean {
  const { code, sqliteCodeName = code } = Object(error);
  return /^(ENOSPC|EDQUOT|SQLITE_FULL)$/.test(String(sqliteCodeName));
}

/** What the asking person reads of any error. */
export function sentenceOf(error: unknown): string {
  if (error instanceof Refusal) return error.message;
  return isDiskFull(error) ? 'The disk is full, so nothing was saved. Make room on it, and try again.' : 'The service could not do this.';
}
