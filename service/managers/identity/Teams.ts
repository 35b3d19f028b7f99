import dns from 'node:dns/promises';
import { isSecureAddress, type SSOSettings } from '#contract/records/ProviderRecord.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import type { Tables } from '../../store/Database.ts';
import { createSecret, hashSecret } from '../../store/secrets.ts';

/** The identity provider of each team, and the token with which it manages the members. */
export class Teams {
  constructor(private readonly service: Service) {}

  /** The id of the user's team; refuses all but its owner. */
  ownedBy(user: UserRow): string {
    if (this.service.accounts.ownerOf(user) !== user.username) throw new Refusal('Only the owner of the team may do this.');
    return user.company;
  }

  haveProvider(): boolean {
    return this.service.database.get("SELECT 1 FROM companies WHERE ssoIssuer <> ''") !== undefined;
  }

  settingsOf(team: string): SSOSettings {
    const {
      issuer = '',
      clientId = '',
      hash,
    } = this.service.database.get<Row>(
      'SELECT ssoIssuer AS issuer, ssoClientId AS clientId, scimHash AS hash FROM companies WHERE id = ?',
      team,
    ) ?? {};
    return { issuer, clientId, hasSCIMToken: Boolean(hash), domainRecord: domainRecordOf(team) };
  }

  /**
   * The team whose provider signs in somebody with this address: their own, if they have set one up for it, or else the one that the domain
   * names. That an account was invited into a team proves nothing, as anybody can invite.
   */
  async findFor(address: string): Promise<string | undefined> {
    const { accounts, database } = this.service;
    const account = accounts.find(address);
    if (account && accounts.ownerOf(account) === account.username && this.settingsOf(account.company).issuer) return account.company;
    const teams = database.all<{ id: string }>("SELECT id FROM companies WHERE ssoIssuer <> ''");
    const records = teams.length > 0 ? await recordsOf(domainOf(address)) : [];
    return teams.find(({ id }) => records.includes(domainRecordOf(id)))?.id;
  }

  /** Refuses an address whose domain does not name the team. It is asked each time, since domains change hands. */
  async checkDomain(team: string, address: string): Promise<void> {
    const [domain, record] = [domainOf(address), domainRecordOf(team)];
    if (!(await recordsOf(domain)).includes(record))
      throw new Refusal(`Show that ${domain} belongs to the team: give it the TXT record ${record}`, 403);
  }

  setProvider(owner: UserRow, issuer: string, clientId: string): void {
    const team = this.ownedBy(owner);
    if ((issuer || clientId) && !isSecureAddress(issuer)) throw new Refusal('The issuer is an address that begins with https://');
    if (issuer && !clientId) throw new Refusal('The client ID is missing.');
    const sql = 'UPDATE companies SET ssoIssuer = ?, ssoClientId = ?, ssoNamedBy = owner WHERE id = ?';
    this.service.database.run(sql, issuer, clientId, team);
  }

  /** Whether the user runs the team and has named its provider: that one can sign in as them. Whoever runs the team next has not said so. */
  hasNamedProvider({ username }: UserRow, team: string): boolean {
    const sql = 'SELECT 1 FROM companies JOIN users ON username = owner AND company = id WHERE id = ? AND owner = ? AND ssoNamedBy = owner';
    return this.service.database.get(sql, team, username) !== undefined;
  }

  createToken(owner: UserRow): string {
    const token = createSecret();
    this.service.database.run('UPDATE companies SET scimHash = ? WHERE id = ?', hashSecret(token), this.ownedBy(owner));
    return token;
  }

  /** Forgets the provider and the token; false when the team had neither. */
  disconnect(team: string): boolean {
    const { issuer, hasSCIMToken } = this.settingsOf(team);
    this.service.database.run("UPDATE companies SET ssoIssuer = '', ssoClientId = '', scimHash = NULL WHERE id = ?", team);
    return Boolean(issuer) || hasSCIMToken;
  }

  /** The id of the team that a token belongs to, as long as somebody runs it. */
  findByToken(token: string): string | undefined {
    const id = this.service.database.get<{ id: string }>('SELECT id FROM companies WHERE scimHash = ?', hashSecret(token))?.id;
    return id !== undefined && this.isRun(id) ? id : undefined;
  }

  /** Whether the team brings new people: not by the word of an owner whose account was closed, unless by the team's own provider. */
  isRun(team: string): boolean {
    const sql = 'SELECT 1 FROM companies JOIN users ON username = owner AND company = id WHERE id = ? AND (isActive OR closedBy = id)';
    return this.service.database.get(sql, team) !== undefined;
  }
}

const domainOf = (address: string) => address.replace(/^.*@/, '');

async function recordsOf(domain: string): Promise<string[]> {
  const records = await dns.resolveTxt(domain).catch(({ code }: NodeJS.ErrnoException) => {
    if (code === dns.NODATA || code === dns.NOTFOUND || code === dns.BADNAME) return [];
    throw new Refusal(`The records of ${domain} could not be read. Try again.`, 503);
  });
  return records.map((pieces) => pieces.join(''));
}

/** Anybody can read it, so it does not tell the team's id. */
const domainRecordOf = (team: string) => `quazel-team=${hashSecret(`domain ${team}`)}`;

type Row = { issuer: string; clientId: string; hash: string | null };

export const teamTables: Tables = {
  teamProviders: `
    ALTER TABLE companies ADD ssoIssuer TEXT NOT NULL DEFAULT '';
    ALTER TABLE companies ADD ssoClientId TEXT NOT NULL DEFAULT '';
    ALTER TABLE companies ADD scimHash TEXT;
    CREATE UNIQUE INDEX companyOfToken ON companies (scimHash);`,
  'a team knows who has named its provider': `
    ALTER TABLE companies ADD ssoNamedBy TEXT COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE SET NULL;
    UPDATE companies SET ssoNamedBy = owner WHERE ssoIssuer <> '' AND owner IN (SELECT username FROM users);`,
  // Whoever runs the team next makes one that only they know.
  'a token ends with the account of its owner': `
    CREATE TRIGGER ownerDeleted BEFORE DELETE ON users BEGIN UPDATE companies SET scimHash = NULL WHERE owner = old.username; END;`,
};
