import { teamOwner } from '#contract/records/LogRecord.ts';
import type { SharedWorkRecord } from '#contract/records/SharingRecord.ts';
import { Alerts } from '../../notices/Alerts.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { pinnedFrom } from '../../store/Projects.ts';
import { handOverProjects, handOverSpace, handOverTeam } from './handing-over.ts';
import { TeamMembers } from './TeamMembers.ts';

interface Row {
  kind: 'space' | 'project';
  id: string;
  company: string;
  title: string;
  /** A JSON list. */
  others: string;
  heir: string | null;
}

/** A pin goes with its drawing, and what is in the trash was given up. */
const sharedOf = (kind: Row['kind'], company: string, condition: string) => `
  SELECT '${kind}' AS kind, id, ${company} AS company, title,
    (SELECT json_group_array(userid) FROM ${kind}Members WHERE ${kind}id = id AND userid <> $user) AS others,
    (
      SELECT username FROM ${kind}Members AS mate JOIN users ON username = mate.userid
      WHERE mate.${kind}id = id AND mate.type <> 'Reviewer' AND username IN (SELECT value FROM json_each($heirs))
      ORDER BY users.company = $company DESC, mate.type = 'Admin' DESC, users.createDate, username LIMIT 1
    ) AS heir
  FROM ${kind}s JOIN ${kind}Members AS own ON own.${kind}id = id
  WHERE own.userid = $user AND own.type = 'Owner' AND deletedon IS NULL AND others <> '[]' AND ${condition}`;

const shared = `
  ${sharedOf('space', 'clientid', 'true')} UNION ALL
  ${sharedOf('project', 'company', "spaceId IS NULL AND NOT (projectType IN ('powerup', 'pinpage') AND category IN (SELECT id FROM projects))")}
  ORDER BY kind DESC, title COLLATE NOCASE`;

/**
 * What a user owns and others have too. When the account is deleted, each goes on under somebody who works there and to whom the user could
 * hand a workspace: rather in the user's own company, where the seats of the others still hold, and rather an administrator.
 */
export class SharedWork {
  constructor(private readonly service: Service) {}

  list(user: UserRow): SharedWorkRecord[] {
    const { accounts } = this.service;
    return this.#find(user).map(({ kind, title, others, heir }) => {
      const { username, firstName, lastName } = (heir && accounts.find(heir)) || {};
      return {
        kind,
        title,
        others: JSON.parse(others).length,
        heir: username ? { username, name: `${firstName} ${lastName}`.trim() } : null,
      };
    });
  }

  /**
   * Hands over what goes on, with what the user has made for the team, and then erases the rest. Should something fail, the others still learn
   * what has become of their work until then: the next try does not find that any more.
   */
  async handOver(user: UserRow, eraseRest: () => Promise<void>): Promise<void> {
    const { accounts } = this.service;
    const all = this.#find(user);
    const hasRunTeam = accounts.ownerOf(user) === user.username;
    const heirs = all.flatMap(({ heir }) => (heir && accounts.find(heir)) || []);
    const changesOfCodes = this.keepCodes(user, new Map(heirs.map((heir) => [heir.username, heir])));
    try {
      await this.#giveAll(user, all, heirs);
      await eraseRest();
    } finally {
      const deed = accounts.find(user.username) ? 'Is deleting their account' : 'Deleted their account';
      for (const row of all) if (!this.#isOwned(user, row)) this.#tell(user, row, deed);
      const owner = hasRunTeam && accounts.ownerOf(user);
      if (owner && owner !== user.username) this.alertOfTeam(user, owner, `${deed}: you run the team now, and how its members sign in`);
      for (const [heir, change] of changesOfCodes) this.alertOfTeam(user, heir, `${deed}: ${change}`);
    }
  }

  /**
   * A team that asks for login codes protects what goes on in the team of an heir, too: by itself if that is the heir alone, who enters them
   * already. Others there have never agreed to it. Answers what the heirs read.
   */
  keepCodes(user: UserRow, heirs: ReadonlyMap<string, UserRow>): [heir: string, message: string][] {
    const { accounts } = this.service;
    if (!accounts.hasTwoFactor(user)) return [];
    const unprotected = [...heirs.values()].filter((heir) => !accounts.hasTwoFactor(heir));
    return unprotected.map((heir) => {
      const team = this.service.use(TeamMembers).teamOf(heir.company);
      const isAlone = team.every((username) => username === heir.username || username === user.username);
      // Where no mail leaves, a code would keep out who has needed none.
      const goesOn = isAlone && accounts.asksForCode(heir) && accounts.askForCode(heir, true);
      return [heir.username, goesOn ? codesGoOn : codesEnd];
    });
  }

  alertOfTeam(user: UserRow, username: string, message: string): void {
    this.service.use(Alerts).tell(username, nameOf(user), { logcmd: teamOwner, logdata: {}, message });
  }

  async #giveAll(user: UserRow, all: readonly Row[], heirs: readonly UserRow[]): Promise<void> {
    const { service } = this;
    for (const { kind, id, company, heir: name } of all) {
      const heir = heirs.find(({ username }) => username === name);
      if (!heir) continue;
      const pins = `SELECT id, company FROM projects WHERE ${pinnedFrom} AND spaceId IS NULL`;
      if (kind === 'space') await handOverSpace(service, { id, clientid: company }, user, heir);
      else
        await handOverProjects(service, [{ id, company }, ...service.database.all<{ id: string; company: string }>(pins, id)], user, heir);
    }
    // Whoever goes on with most of the work has the brands and templates for it.
    const shareOf = (heir: UserRow) => heirs.filter(({ username }) => username === heir.username).length;
    const [first] = heirs.toSorted((one, other) => shareOf(other) - shareOf(one));
    if (first) handOverTeam(service, user, first);
  }

  #find({ username, company }: UserRow): Row[] {
    const heirs = this.service.use(TeamMembers).heirsOf({ username, company });
    return this.service.database.all<Row>(shared, { user: username, company, heirs: JSON.stringify(heirs) });
  }

  #isOwned({ username }: UserRow, { kind, id }: Row): boolean {
    const sql = `SELECT 1 FROM ${kind}Members WHERE ${kind}id = ? AND userid = ? AND type = 'Owner'`;
    return this.service.database.get(sql, id, username) !== undefined;
  }

  /** Open windows list what there is now, and who has got or lost something finds it among their alerts. */
  #tell(user: UserRow, { kind, id, title, others, heir }: Row, deed: string): void {
    const { spaces, projects } = this.service;
    const isSpace = kind === 'space';
    const cmd = `${isSpace ? 'atelion' : 'atelionproject'}_${heir ? 'restore' : 'trashdelete'}`;
    const about = (receiver: UserRow) =>
      isSpace ? { cmd, space: spaces.find(receiver, id) ?? { id } } : { cmd, project: projects.find(receiver, id) ?? { id } };
    const logdata = isSpace ? { spaceid: id, spacename: title } : { projectid: id, projectname: title };
    for (const username of JSON.parse(others) as string[]) {
      const isHeir = username.toLowerCase() === heir?.toLowerCase();
      const message = `${deed}: “${title}” is ${isHeir ? 'yours now' : 'gone with it'}`;
      const log = { logcmd: isHeir ? 'ADD-SPACE-OWNER' : 'SPACE-DELETED', logdata, message };
      this.service.use(Alerts).tell(username, nameOf(user), isHeir || !heir ? log : undefined, about);
    }
  }
}

/** The user may have no account any more, and is named as one who never had one. */
const nameOf = ({ firstName, lastName }: UserRow) => `${firstName} ${lastName}`.trim();

const codesGoOn = 'your team asks for login codes now, as theirs did. “Team sign-in” names who is not in it yet';
const codesEnd = 'their team asked for login codes, and yours does not. Its owner can change that under “Team sign-in”';
