import { withAnd } from './automations/words.ts';

/**
 * What becomes of a mail: the mail server takes it, takes it later, or refuses it. `kept` is one that only lies in the outbox, as there is no
 * mail server.
 */
export interface MailFate {
  readonly state: 'sent' | 'delayed' | 'refused' | 'kept';
  /** What the mail server says to a mail that it refuses. */
  readonly reply?: string;
}

/** What the sender reads of mails that the mail server refuses. */
export const wordsOfRefusal = (addresses: readonly string[], reply?: string): string =>
  `The mail server refuses the mail to ${withAnd(addresses)}${reply ? `: “${reply}”` : '.'}`;

/** What the sender reads of a mail that is tried no more. The mail server may have brought it all the same. */
export const wordsOfGivingUp = (address: string, reply: string): string =>
  `For five days the mail server has not confirmed the mail to ${address}: “${reply}”`;
