import { inEqualTime } from '../../base/equal-time.ts';
import { publicAddress } from '../../base/origins.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { NewAccount } from '../../store/Accounts.ts';
import type { Tables } from '../../store/Database.ts';
import { GuessLimit } from '../../store/GuessLimit.ts';
import { createSecret, hashPassword, hashSecret } from '../../store/secrets.ts';
import { isOfDomain, stands } from '../sharing/Members.ts';

const day = 86_400_000;

interface Waiting extends Omit<NewAccount, 'password' | 'username'> {
  address: string;
}

/**
 * Decides who gets an account on a service that other computers reach: the first with a key that it prints, then whoever is invited, and
 * whoever has the mail of an address in a domain that a setting names. On one machine anybody does.
 */
export class Newcomers {
  readonly #firstKey = createSecret();
  readonly #asked = new GuessLimit();

  constructor(private readonly service: Service) {}

  /** Tells whoever runs the service how to begin. Whoever was alone with it on one computer has come along with the data. */
  greetFirst(): void {
    if (!publicAddress) return;
    const [first, second] = this.service.database.all<{ username: string; isFirst: number }>('SELECT username, isFirst FROM users LIMIT 2');
    if (!first) this.service.report(`Nobody has an account yet. Make the first one at ${this.service.url}signup?key=${this.#firstKey}`);
    else if (!second && first.isFirst) this.service.accounts.markVerified(first.username);
    this.service.accounts.nameUnconfirmed();
  }

  /** Whether anybody can try to make an account: with the printed key, or with an address of a named domain. */
  get areWelcome(): boolean {
    return !publicAddress || !this.#hasAccounts() || Boolean(process.env.QZ_TRUSTED_MAIL_DOMAINS?.trim());
  }

  /** Whether an account may be made for an address that somebody has proved to own. */
  mayJoin(username: string): boolean {
    if (!publicAddress || isOfDomain(username, process.env.QZ_TRUSTED_MAIL_DOMAINS)) return true;
    return this.service.database.get(`SELECT 1 FROM invitations WHERE userid = ? AND ${stands}`, username) !== undefined;
  }

  /** Answers what the user has to do before the account is there, if anything. */
  async signUp(account: NewAccount, key: string, guest?: string): Promise<string | undefined> {
    const { accounts } = this.service;
    if (publicAddress && this.#hasAccounts()) return inEqualTime(this.service, () => this.#mailLink(account));
    if (publicAddress && hashSecret(key) !== hashSecret(this.#firstKey))
      throw new Refusal('The first account is made with the link that the service prints when it starts.', 403);
    if (!(await accounts.signUp(account, guest)))
      throw new Refusal('There is an account with this email already: sign in, or ask for a new password there.');
    if (publicAddress) accounts.markVerified(account.username);
    return undefined;
  }

  /** Makes the account of a mailed link, with the password that comes with it: anybody can have asked for the mail, as often as they may. */
  async confirm(key: string, password: string, guest?: string): Promise<void> {
    const { database, accounts, mailedKeys } = this.service;
    const hash = hashSecret(key);
    const find = () => mailedKeys.find(hash) && database.get<Waiting>('SELECT * FROM newcomers WHERE hash = ?', hash);
    const isOver = 'This link was used or is older than a day: create the account again.';
    if (!find()) throw new Refusal(isOver);
    const passwordHash = await hashPassword(password, guest);
    database.transaction(() => {
      const waiting = find();
      if (!waiting) throw new Refusal(isOver);
      const { address: username, firstName, lastName } = waiting;
      if (!accounts.create({ username, firstName, lastName }, passwordHash))
        throw new Refusal('There is an account with this email already: sign in.');
      accounts.markVerified(username);
      mailedKeys.end(accountOf(username));
    });
  }

  /** Mails a link that makes the account. The answer is the same if there is one already, so that strangers do not learn who has one. */
  async #mailLink({ username, firstName, lastName }: NewAccount): Promise<string> {
    const { database, accounts, mails, mailedKeys, url } = this.service;
    if (!isOfDomain(username, process.env.QZ_TRUSTED_MAIL_DOMAINS))
      throw new Refusal('Accounts are made by invitation here: ask somebody who has one to share a board or a space with you.', 403);
    // Each counts, so that nobody fills the mailboxes of a domain.
    await this.#asked.guess('mail', undefined, () => null);
    const look = mails.look();
    if (accounts.find(username)) accounts.requestReset(username, `${url}password?`);
    else if (mails.mayMailLink(mailedKeys.list(accountOf(username)))) {
      const secret = createSecret();
      const text = `Open this page within a day to make your Quazel account:\n\n${url}confirm?key=${secret}\n\nIf you did not ask for it, do nothing.`;
      const mail = mails.send({ to: username, subject: 'Your Quazel account', text });
      const hash = hashSecret(secret);
      mailedKeys.add(accountOf(username), hash, day, mail, false);
      database.run('INSERT INTO newcomers (hash, address, firstName, lastName) VALUES (?, ?, ?, ?)', hash, username, firstName, lastName);
    }
    return `${whereMailIs[await look].replace('ADDRESS', username)} Its link makes your account.`;
  }

  #hasAccounts(): boolean {
    return this.service.database.get('SELECT 1 FROM users') !== undefined;
  }
}

/** What the key of the link opens. */
const accountOf = (address: string) => `account ${address.toLowerCase()}`;

const whereMailIs = {
  sent: 'A mail is on its way to ADDRESS.',
  delayed: 'A mail goes to ADDRESS as soon as the mail server can be reached.',
  kept: 'This service sends no mail: ask whoever runs it for the one to ADDRESS.',
};

export const newcomerTables: Tables = {
  newcomers: `
    CREATE TABLE newcomers (
      hash TEXT PRIMARY KEY,
      address TEXT NOT NULL COLLATE NOCASE,
      firstName TEXT NOT NULL,
      lastName TEXT NOT NULL,
      createDate INTEGER NOT NULL
    );`,
  'links to a new account name their mail': 'ALTER TABLE newcomers ADD mail TEXT;',
  'links to a new account are mailed keys': `
    INSERT INTO mailedKeys (hash, opens, endDate, lifetime, mail, endsEarlier)
      SELECT hash, 'account ' || lower(address), createDate + ${day}, ${day}, mail, 0 FROM newcomers;
    ALTER TABLE newcomers RENAME TO formerNewcomers;
    CREATE TABLE newcomers (
      hash TEXT PRIMARY KEY REFERENCES mailedKeys (hash) ON DELETE CASCADE,
      address TEXT NOT NULL COLLATE NOCASE,
      firstName TEXT NOT NULL,
      lastName TEXT NOT NULL
    );
    INSERT INTO newcomers SELECT hash, address, firstName, lastName FROM formerNewcomers;
    DROP TABLE formerNewcomers;`,
};
