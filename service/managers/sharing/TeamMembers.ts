import { type AlertRecord, seatOffer } from '#contract/records/LogRecord.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { teamMembers } from '../../store/members.ts';
import { isConfirmed, stands } from './Members.ts';

interface Teammate {
  readonly email: string;
  /** Only of who belongs to the team. */
  readonly name: string;
  /** "accepted" for who belongs to the team, "pending" for who edits in its workspaces, or is invited to, and has not said yes. */
  readonly status: 'accepted' | 'pending';
}

/**
 * Who belongs to a team, which is named by its company: the one answer for packs, brands, templates and for whom a workspace can be handed
 * to. Whoever comes to edit in a workspace is offered a seat by the team, and belongs to it once they have accepted. Whom one project was
 * shared with is a guest.
 */
export class TeamMembers {
  constructor(private readonly service: Service) {}

  isInTeam({ username }: Pick<UserRow, 'username'>, company: string): boolean {
    return this.service.database.get(`SELECT 1 FROM ${teamMembers} WHERE company = ? AND username = ?`, company, username) !== undefined;
  }

  /** The companies of all teams that the user is in. */
  teamsOf({ username }: Pick<UserRow, 'username'>): string[] {
    const rows = this.service.database.all<{ company: string }>(`SELECT company FROM ${teamMembers} WHERE username = ?`, username);
    return rows.map(({ company }) => company);
  }

  /**
   * Whether the user looks after something that a member has made for a team. Its maker does while they belong to the team; after that it is
   * everybody's there. Nobody is named who has no account any more.
   */
  looksAfter(user: Pick<UserRow, 'username'>, { creator, company }: { creator: string | null; company: string }): boolean {
    if (!this.isInTeam(user, company)) return false;
    return !creator || creator.toLowerCase() === user.username.toLowerCase() || !this.isInTeam({ username: creator }, company);
  }

  /** The user names of all who are in it. */
  teamOf(company: string): string[] {
    const rows = this.service.database.all<{ username: string }>(`SELECT username FROM ${teamMembers} WHERE company = ?`, company);
    return rows.map(({ username }) => username);
  }

  /** The user names of those to whom the user can hand a workspace: who has said yes to the team, at an address that is theirs. */
  heirsOf({ username, company }: Pick<UserRow, 'username' | 'company'>): string[] {
    const mates = this.teamOf(company).flatMap((name) => this.service.accounts.find(name) ?? []);
    return mates.filter((mate) => mate.username !== username && isConfirmed(mate)).map((mate) => mate.username);
  }

  /** The team that owns what the user makes at a place of this company. */
  teamAt(user: UserRow, company: string | undefined): string {
    return company !== undefined && this.isInTeam(user, company) ? company : user.company;
  }

  /** The team that owns what the user makes in this project. */
  teamIn(user: UserRow, projectId: string): string {
    return this.teamAt(user, this.service.projects.find(user, projectId)?.company);
  }

  /** The members, and who could become one, as the owner of the team sees them. */
  list(company: string): Teammate[] {
    return this.service.database.all<Teammate>(
      `WITH accepted AS (SELECT username FROM ${teamMembers} WHERE company = $company)
       SELECT lower(username) AS email, trim(firstName || ' ' || lastName) AS name, 'accepted' AS status FROM accepted JOIN users USING (username)
       UNION SELECT lower(userid), '', 'pending' FROM (
         SELECT userid FROM spaceMembers JOIN spaces ON spaces.id = spaceid WHERE clientid = $company AND type <> 'Reviewer'
         UNION SELECT userid FROM invitations WHERE seat = $company AND ${stands}
       ) WHERE userid NOT IN accepted ORDER BY email`,
      { company },
    );
  }

  /** Offers a seat to whoever edits in a workspace, or is invited there; a Reviewer has none. Only somebody of its team can. */
  offerSeat(by: UserRow, spaceId: string, userid: string): void {
    const { accounts, database, notices } = this.service;
    const { clientid: company } = database.get<{ clientid: string }>('SELECT clientid FROM spaces WHERE id = ?', spaceId) ?? {};
    if (!company || !this.isInTeam(by, company)) return;
    const values = { company, spaceId, userid, now: Date.now(), isIn: Number(this.isInTeam({ username: userid }, company)) };
    database.run(
      `UPDATE spaceMembers SET hasSeat = $isIn, seat = ${offered}, seatDate = $now WHERE spaceid = $spaceId AND userid = $userid`,
      values,
    );
    database.run(`UPDATE invitations SET seat = ${offered}, seatDate = $now WHERE spaceid = $spaceId AND userid = $userid`, values);
    const user = accounts.find(userid);
    const offer = user && this.offersFor(user).find(({ id }) => id === idOf(company));
    if (!offer) return;
    const { creator: sender, creatorName: senderName, logMessage: message, logtype: logcmd, logdata } = offer;
    notices.tell(userid, () => ({ cmd: 'notification_sync', sessionID: '', sender, senderName, message, logcmd, logdata }));
  }

  /** The seats that the user has not answered yet, as they stand among the alerts. */
  offersFor(user: UserRow): AlertRecord[] {
    if (!isConfirmed(user)) return [];
    const rows = this.service.database.all<{ seat: string; seatDate: number; owner: string; firstName: string }>(
      `SELECT seat, max(seatDate) AS seatDate, owner, firstName
       FROM spaceMembers JOIN spaces ON spaces.id = spaceid AND clientid = seat JOIN companies ON companies.id = seat
         JOIN users ON users.username = owner
       WHERE userid = $username AND type <> 'Reviewer' AND NOT hasSeat AND spaces.deletedon IS NULL GROUP BY seat`,
      { username: user.username },
    );
    return rows.map(({ seat, seatDate, owner, firstName }) => ({
      id: idOf(seat),
      creator: owner,
      creatorName: firstName,
      receiver: user.username,
      logtype: seatOffer,
      logMessage: 'has a seat for you in the team',
      logdata: JSON.stringify({ company: seat }),
      projectid: '',
      projectName: '',
      projectType: '',
      createDate: new Date(seatDate),
      opened: false,
    }));
  }

  /** Only a confirmed address takes a seat: under any other one anybody can have signed up. False if the team has none for the user. */
  answerSeat(user: UserRow, company: string, isAccepted: boolean): boolean {
    if (!isConfirmed(user)) throw new Refusal('Nobody has confirmed your address yet.');
    const { database, notices } = this.service;
    // They may have taken it in another window.
    if (isAccepted && !this.offersFor(user).some(({ id }) => id === idOf(company))) return this.isInTeam(user, company);
    const answer = isAccepted ? 'hasSeat = 1' : 'seat = NULL';
    database.run(`UPDATE spaceMembers SET ${answer} WHERE userid = ? AND seat = ? AND NOT hasSeat`, user.username, company);
    if (isAccepted) for (const mate of this.teamOf(company)) notices.tell(mate, () => ({ cmd: 'team_joined', sessionID: '' }));
    return true;
  }
}

const offered = "iif(type = 'Reviewer', NULL, $company)";

const idOf = (company: string): string => `seat-${company}`;
