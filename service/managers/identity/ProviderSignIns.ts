/*
 * Signs people in through an identity provider in two steps. The first remembers an attempt in
 * memory under a nonce and hands out the ticket whose hash that nonce is; the second takes the
 * ticket back, checks the provider's token against current settings, and finds or makes the
 * account. A team's own provider and the providers set up by environment variables share this
 * path, but differ in what they are believed about. Each successful check leaves a row in
 * identities, by which a person is recognised later and which also feeds the list of connected
 * apps.
 */
import { newUsername } from '#contract/account-shapes.ts';
import { cutText } from '#contract/cut-text.ts';
import {
  type ConnectedApp,
  defaultRedirect,
  isSecureAddress,
  type ProviderAttempt,
  type ProviderName,
  type ProviderSettings,
  type ProviderTokens,
  providerNames,
} from '#contract/records/ProviderRecord.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { type Tables, userColumn } from '../../store/Database.ts';
import { createSecret, hashSecret } from '../../store/secrets.ts';
import { Newcomers } from '../account/Newcomers.ts';
import { claimAccount } from './claim-account.ts';
import { type Claims, readIdToken } from './read-id-token.ts';
import { Teams } from './Teams.ts';
import { takeIntoTeam } from './take-into-team.ts';

interface Waiting {
  provider: ProviderName;
  /** The team whose own provider is asked. */
  team?: string;
  /**
   * In milliseconds since the epoch, compared with Date.now() when the ticket comes back.
   */
  until: number;
}

const attemptLifetime = 15 * 60_000;
/**
 * An attempt that nobody finishes stays in the map past its lifetime, so this bound is what limits
 * the memory.
 */
const mostWaiting = 10_000;
const scope = 'openid email profile';

/** Sign-ins for which an identity provider vouches. */
export class ProviderSignIns {
  /** The sign-ins under way by their nonce, the oldest first. */
  readonly #waiting = new Map<string, Waiting>();

  constructor(private readonly service: Service) {}

  async begin(provider: ProviderName, username: string): Promise<ProviderAttempt> {
    // Only single sign-on needs the username, to choose the team. If no team fits, #settingsOf
    // finds no issuer and refuses.
    const team = provider === 'sso' ? await this.service.use(Teams).findFor(username) : undefined;
    const waiting = { provider, team, until: Date.now() + attemptLifetime };
    // Read before anything is stored, so a provider that is not set up throws here and leaves no
    // attempt waiting.
    const settings = this.#settingsOf(waiting);
    // A token shows its nonce to whoever gets hold of it; the ticket cannot be told from that.
    const ticket = createSecret();
    const nonce = hashSecret(ticket);
    // A Map keeps the order of insertion and each nonce is new, so the first key is the oldest
    // attempt. The default only serves an empty map.
    const [oldest = ''] = this.#waiting.keys();
    if (this.#waiting.size >= mostWaiting) this.#waiting.delete(oldest);
    this.#waiting.set(nonce, waiting);
    return { ...settings, nonce, ticket };
  }

  /**
   * Answers null for an unknown, used or late ticket and for a token that does not hold; throws a
   * Refusal with a reason where the person can do something about it.
   */
  async finish(ticket: string, tokens: ProviderTokens): Promise<UserRecord | null> {
    const nonce = hashSecret(ticket);
    const waiting = this.#waiting.get(nonce);
    // Removed before the first await, so two calls with one ticket cannot both pass, and a failed
    // try uses it up too.
    this.#waiting.delete(nonce);
    if (!waiting || waiting.until < Date.now()) return null;
    const settings = this.#settingsOf(waiting);
    const claims = await readIdToken(tokens, { ...settings, nonce }, waiting.provider === 'sso');
    if (!claims) return null;
    if (waiting.team) await this.#checkBelieved(waiting.team, claims);
    // The team may have given this provider up while it was asked.
    if (this.#settingsOf(waiting).issuer !== settings.issuer) return null;
    const { accounts, database } = this.service;
    // From the issuer comparison to here nothing is awaited, so the team's settings cannot change
    // in this process before the account is chosen.
    const user = waiting.team ? this.#findOrTake(waiting.team, claims) : this.#findOrCreate(waiting.provider, claims);
    // On a second sign-in the primary key is taken already; the insert is then ignored and the
    // first createDate stays.
    database.run(
      'INSERT OR IGNORE INTO identities (provider, issuer, subject, username, createDate) VALUES (?, ?, ?, ?, ?)',
      waiting.provider,
      claims.iss,
      claims.sub,
      user.username,
      Date.now(),
    );
    return accounts.admit(user, true);
  }

  list({ username }: UserRow): ConnectedApp[] {
    const sql = 'SELECT provider, issuer, createDate FROM identities WHERE username = ? ORDER BY createDate';
    return this.service.database.all<{ provider: ProviderName; issuer: string; createDate: number }>(sql, username).map((row) => ({
      name: row.provider === 'sso' ? new URL(row.issuer).host : providerNames[row.provider],
      description: 'Signs you in to Quazel',
      createDate: new Date(row.createDate),
    }));
  }

  /** The providers that are set up; a team has its own. */
  available(): ProviderName[] {
    const isSetUp = (provider: ProviderName) => {
      try {
        // Only whether this throws matters; #settingsOf does not look at the time.
        return Boolean(this.#settingsOf({ provider, until: 0 }));
      } catch {
        return false;
      }
    };
    const names = Object.keys(providerNames) as ProviderName[];
    // Without a team #settingsOf would refuse single sign-on, so that is offered as soon as one
    // company has an issuer.
    return names.filter((name) => (name === 'sso' ? this.service.use(Teams).haveProvider() : isSetUp(name)));
  }

  #settingsOf({ provider, team = '' }: Waiting): ProviderSettings {
    if (provider === 'sso') {
      const { issuer, clientId } = this.service.use(Teams).settingsOf(team);
      if (!issuer) throw new Refusal('There is no single sign-on for this address.');
      return { issuer, clientId, redirect: defaultRedirect, scope };
    }
    // For google and ISSUER this reads QZ_GOOGLE_ISSUER. An empty variable counts as absent, so
    // that the defaults below apply.
    const setting = (name: string) => process.env[`QZ_${provider.toUpperCase()}_${name}`] || undefined;
    const [issuer = '', clientId, clientSecret] = ['ISSUER', 'CLIENT_ID', 'CLIENT_SECRET'].map(setting);
    if (!clientId || !isSecureAddress(issuer))
      throw new Refusal(`Signing in with ${providerNames[provider]} is not set up on this service.`);
    return {
      issuer,
      clientId,
      ...(clientSecret && { clientSecret }),
      redirect: setting('REDIRECT') ?? defaultRedirect,
      scope: setting('SCOPE') ?? scope,
    };
  }

  /** Any owner can name a provider that says anything: it is believed about that owner, and about the domains that name the team. */
  async #checkBelieved(team: string, { email, email_verified }: Claims): Promise<void> {
    if (!newUsername.safeParse(email).success) throw new Refusal('The identity provider does not tell your address.');
    // A missing claim passes here, unlike in #findOrCreate, because ownership or the domain's
    // record still has to vouch for the address.
    if (email_verified === false) throw new Refusal(unverified);
    if (!this.#isOwner(team, email)) await this.service.use(Teams).checkDomain(team, email);
  }

  /** The owner's own word proves nothing about the owner's address. */
  #findOrTake(team: string, { email, given_name }: Claims): UserRow {
    // The owner's account is answered as it stands, without being marked as verified; everybody
    // else goes through takeIntoTeam.
    const owner = this.#isOwner(team, email) ? this.service.accounts.find(email) : undefined;
    return owner ?? takeIntoTeam(this.service, team, email, given_name);
  }

  #isOwner(team: string, email: string): boolean {
    const user = this.service.accounts.find(email);
    return user !== undefined && this.service.use(Teams).hasNamedProvider(user, team);
  }

  /** Once known, a person is found again whatever becomes of their address. */
  #findOrCreate(provider: ProviderName, claims: Claims): UserRow {
    const { accounts, database } = this.service;
    // The address plays no part in this lookup: a known subject who comes with a new address still
    // gets the old account.
    const known = database.get<UserRow>(
      'SELECT users.* FROM identities JOIN users USING (username) WHERE provider = ? AND issuer = ? AND subject = ?',
      provider,
      claims.iss,
      claims.sub,
    );
    if (known) return known;
    const { data: username } = newUsername.safeParse(claims.email);
    if (!username || !(claims.email_verified || claims.xms_edov)) throw new Refusal(unverified);
    const existing = accounts.find(username);
    // The team decides how its members sign in, and its provider would open what the user makes.
    if (existing && accounts.ownerOf(existing) !== existing.username)
      throw new Refusal('This account belongs to a team: sign in with SSO.');
    // An account whose address was never proved loses its password and former sign-ins here; a
    // verified one comes back unchanged.
    if (existing) return claimAccount(this.service, existing);
    if (!this.service.use(Newcomers).mayJoin(username))
      throw new Refusal('Accounts are made by invitation here: ask somebody who has one.');
    const firstName = claims.given_name || cutText(username.replace(/@.*/, ''), 100);
    accounts.create({ username, firstName, lastName: claims.family_name });
    // The provider has just vouched for the address. Left unmarked, the account would be reset by
    // claimAccount if its owner came through another provider.
    accounts.markVerified(username);
    return accounts.find(username) as UserRow;
  }
}

const unverified = 'The identity provider has not verified your address.';

/**
 * One subject of an issuer leads to one account, while an account may have several identities; the
 * index serves looking them up by username.
 */
export const identityTables: Tables = {
  identities: `
    CREATE TABLE identities (
      provider TEXT NOT NULL,
      issuer TEXT NOT NULL,
      subject TEXT NOT NULL,
      username ${userColumn},
      createDate INTEGER NOT NULL,
      PRIMARY KEY (provider, issuer, subject)
    );
    CREATE INDEX identitiesOfUser ON identities (username);`,
};
