import { randomUUID } from 'node:crypto';
import { cutText } from '#contract/cut-text.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { claimAccount } from './claim-account.ts';
import { Teams } from './Teams.ts';

/**
 * Takes somebody into a team, once `Teams.checkDomain` has let their address pass: whoever has the domain has its mail. An account that is
 * there already keeps what it has made.
 */
export function takeIntoTeam(service: Service, team: string, username: string, firstName = ''): UserRow {
  const { accounts, database } = service;
  const former = accounts.find(username);
  if (former && !former.isActive) return former;
  if (former && former.company !== team) claimAccount(service, former);
  if (!former) {
    if (!service.use(Teams).isRun(team)) throw new Refusal('The account of who runs this team was closed.', 403);
    accounts.create({ username, firstName: firstName || cutText(username.replace(/@.*/, ''), 100), lastName: '' }, '', team);
  }
  accounts.markVerified(username);
  database.run(
    `INSERT INTO provisioned (id, username, company) VALUES ($id, $username, $team)
     ON CONFLICT (username) DO UPDATE SET id = $id, company = $team, externalId = '' WHERE company <> $team`,
    { id: randomUUID(), username: former?.username ?? username, team },
  );
  return accounts.find(username) as UserRow;
}
