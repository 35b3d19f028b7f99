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

  /** Refuses an address whose domain does not name the team. It is asked each time, since domains change hands. */
  async checkDomain(team: string, address: string): Promise<void> {
    const domain = address.replace(/^.*@/, '');
    const records = await dns.resolveTxt(domain).catch(({ code }: NodeJS.ErrnoException) => {
      if (code === dns.NODATA || code === dns.NOTFOUND || code === dns.BADNAME) return [];
      throw new Refusal(`The records of ${domain} could not be read. Try again.`, 503);
    });
    const record = domainRecordOf(team);
    if (!records.some((pieces) => pieces.join('') === record))
      throw new Refusal(`Show that ${domain} belongs to the team: give it the TXT record ${record}`, 403);
  }

  setProvider(owner: UserRow, issuer: string, clientId: string): void {
    const team = this.ownedBy(owner);
    if ((issuer || clientId) && !isSecureAddress(issuer)) throw new Refusal('The issuer is an address that begins with https://');
    if (issuer && !clientId) throw new Refusal('The client ID is missing.');
    this.service.database.run('UPDATE companies SET ssoIssuer = ?, ssoClientId = ? WHERE id = ?', issuer, clientId, team);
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

  /** The id of the team that a token belongs to, as long as the team has its owner. */
  findByToken(token: string): string | undefined {
    const sql = 'SELECT id FROM companies JOIN users ON username = owner AND company = id WHERE scimHash = ?';
    return this.service.database.get<{ id: string }>(sql, hashSecret(token))?.id;
  }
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
};
