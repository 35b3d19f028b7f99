import { newUsername } from '#contract/account-shapes.ts';
import type { MemberRecord, Role } from '#contract/records/ProjectRecord.ts';
import { type InvitationRecord, invitationSubject, type SharePermRecord } from '#contract/records/SharingRecord.ts';
import { publicAddress } from '../../base/origins.ts';
import { checkShape } from '../../base/rights.ts';
import { letJoin, tellInvited } from '../../notices/let-join.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { type Tables, userColumn } from '../../store/Database.ts';
import { reachesRole } from '../../store/members.ts';
import { createSecret, hashSecret } from '../../store/secrets.ts';
import { TeamMembers } from './TeamMembers.ts';

/** A workspace or a project, with the role of the user who asks. */
export interface Shared {
  kind: 'space' | 'project';
  id: string;
  title: string;
  permissionType: Role;
}

interface Grant {
  userid: string;
  role: Role;
  sharePerm?: SharePermRecord;
}

interface Invitation {
  readonly id: string;
  readonly userid: string;
  /** 0 for a link that was handed over. */
  readonly isMailed: number | null;
  /** Who has handed the link over, or was the last to have it mailed of those who could still invite there. */
  readonly sender: string;
}

const linkDays = 14;
const day = 86_400_000;
/** What the application asks for. */
const teamLine = publicAddress ? `\n\nIn Quazel, the address of the team is ${publicAddress.host}` : '';

/** An SQL condition: a member can give the role of an invitation. Only owners make administrators. */
const mayGive = "(type = 'Owner' OR (type = 'Admin' AND invitations.type <> 'Admin'))";

/** An SQL condition: one of the `inviters` of an invitation could still invite there. */
const mayInvite = `EXISTS (
  SELECT 1 FROM users WHERE username = inviters.username AND isActive AND (
    EXISTS (SELECT 1 FROM projectMembers WHERE projectid = invitations.projectid AND userid = username AND ${mayGive})
    OR EXISTS (
      SELECT 1 FROM spaceMembers WHERE userid = username AND ${mayGive}
        AND spaceid = coalesce(invitations.spaceid, (SELECT spaceId FROM projects WHERE id = invitations.projectid))
    )
  )
)`;

/**
 * An SQL condition: an invitation that stands, as somebody who has sent it could still invite there. All others count as withdrawn for as long
 * as that is so: nobody new comes in by the word of somebody who has left.
 */
export const stands = `EXISTS (SELECT 1 FROM inviters WHERE invitation = invitations.id AND ${mayInvite})`;

/** An SQL condition: an invitation leads somewhere. One to what lies in the trash waits there, too. */
const leads = `NOT EXISTS (
  SELECT 1 FROM projects LEFT JOIN spaces ON spaces.id = spaceId
  WHERE projects.id = invitations.projectid AND coalesce(projects.deletedon, spaces.deletedon) IS NOT NULL
) AND NOT EXISTS (SELECT 1 FROM spaces WHERE id = invitations.spaceid AND deletedon IS NOT NULL)`;

/** Makes memberships of the invitations that stand. The columns and the condition are others in older databases. */
const joining = (
  kind: string,
  username: string,
  which: string,
  columns = kind === 'space' ? 'type, sharePerm, seat, seatDate' : 'type, sharePerm',
  condition = stands,
) => `
  INSERT OR IGNORE INTO ${kind}Members (${kind}id, userid, ${columns})
  SELECT ${kind}id, ${username}, ${columns} FROM invitations WHERE (${which}) AND ${kind}id IS NOT NULL AND ${condition}`;

/** What becomes of the invitations of an address that is confirmed. */
const confirming = (columns?: string, condition?: string) => `
    CREATE TRIGGER addressConfirmed AFTER UPDATE OF isVerified ON users WHEN new.isVerified BEGIN
      ${['space', 'project'].map((kind) => `${joining(kind, 'new.username', 'userid = new.username', columns, condition)};`).join('')}
      DELETE FROM invitations WHERE userid = new.username;
    END;`;

/**
 * The members of workspaces and projects. An address that nobody has confirmed is only invited: anybody can sign up under it, but only its
 * owner has the mail.
 */
export class Members {
  constructor(private readonly service: Service) {}

  add(by: UserRow, shared: Shared, grant: Grant): 'success' | 'spam' {
    const { database, accounts, rooms } = this.service;
    const { kind, id } = shared;
    const email = checkShape(newUsername, grant.userid).toLowerCase();
    checkRole(shared, grant.role);
    if (isTemporary(email)) return 'spam';
    if (this.#roleOf(shared, email)) throw new Refusal('Project already shared with this user');
    const user = accounts.find(email);
    const username = user && this.#knows(by, user) ? user.username : undefined;
    const given = [id, username ?? email, grant.role, stored(grant)];
    // Whoever hears nothing of it is not added.
    database.transaction(() => {
      // One that has ended leaves nothing to the new one.
      database.run(`DELETE FROM invitations WHERE ${kind}id = ? AND userid = ?`, id, email);
      if (username) database.run(`INSERT INTO ${kind}Members (${kind}id, userid, type, sharePerm) VALUES (?, ?, ?, ?)`, ...given);
      else {
        const invitation = crypto.randomUUID();
        database.run(`INSERT INTO invitations (${kind}id, userid, type, sharePerm, id) VALUES (?, ?, ?, ?, ?)`, ...given, invitation);
        database.run('INSERT INTO inviters (invitation, username) VALUES (?, ?)', invitation, by.username);
      }
      this.mail(by, shared, email);
    });
    // A member of the workspace may have been given more in one project.
    rooms.checkRights();
    if (kind === 'project') rooms.tellPresence(id);
    return 'success';
  }

  async update(by: UserRow, shared: Shared, grant: Grant): Promise<'success'> {
    const { database, rooms } = this.service;
    await rooms.changeRights(() => {
      this.#checkManaged(by, shared, grant.userid);
      checkRole(shared, grant.role);
      if (grant.role === 'Admin') this.#checkKnown(by, shared, grant.userid);
      for (const table of [`${shared.kind}Members`, 'invitations']) {
        const sql = `UPDATE ${table} SET type = ?, sharePerm = ? WHERE ${shared.kind}id = ? AND userid = ?`;
        database.run(sql, grant.role, stored(grant), shared.id, grant.userid);
      }
      const sql = `INSERT OR IGNORE INTO inviters (invitation, username) SELECT id, ? FROM invitations WHERE ${shared.kind}id = ? AND userid = ?`;
      database.run(sql, by.username, shared.id, grant.userid);
      if (shared.kind === 'space') this.service.use(TeamMembers).offerSeat(by, shared.id, grant.userid);
    });
    return 'success';
  }

  async remove(by: UserRow, shared: Shared, userid: string): Promise<'success'> {
    const { database, spaces, rooms } = this.service;
    await rooms.changeRights(() => {
      this.#checkManaged(by, shared, userid);
      database.run(`DELETE FROM invitations WHERE ${shared.kind}id = ? AND userid = ?`, shared.id, userid);
      if (shared.kind === 'space') spaces.removeMember(shared, userid);
      else database.run('DELETE FROM projectMembers WHERE projectid = ? AND userid = ?', shared.id, userid);
    });
    if (shared.kind === 'project') rooms.tellPresence(shared.id);
    return 'success';
  }

  /** Empty if the user does not administer it. */
  listInvited({ kind, id, permissionType }: Shared): MemberRecord[] {
    if (!reachesRole(permissionType, 'Admin')) return [];
    const sql = `SELECT userid AS id, userid, '' AS name, type, sharePerm FROM invitations WHERE ${kind}id = ? AND ${stands} ORDER BY rowid`;
    const rows = this.service.database.all<Omit<MemberRecord, 'sharePerm'> & { sharePerm: string | null }>(sql, id);
    return rows.map((row) => ({ ...row, sharePerm: JSON.parse(row.sharePerm ?? 'null') }));
  }

  /** The link of an earlier mail ends once the new one has left. */
  mail(by: UserRow, shared: Shared, userid: string): void {
    const { database, mails, mailedKeys, url } = this.service;
    const { kind, id, title } = shared;
    const role = this.#roleOf(shared, userid);
    if (!role || role === 'Owner') throw new Refusal('This user is no longer invited.');
    const secret = createSecret();
    const sql = `
      INSERT INTO inviters (invitation, username, mailDate)
      SELECT id, $by, $now FROM invitations WHERE ${kind}id = $id AND userid = $userid AND ${stands}
      ON CONFLICT DO UPDATE SET mailDate = excluded.mailDate RETURNING invitation`;
    const isInvited = database.transaction(() => {
      const { invitation } = database.get<{ invitation: string }>(sql, { by: by.username, now: Date.now(), id, userid }) ?? {};
      const join = invitation ? `Open this page within ${linkDays} days to join:\n\n${url}join?key=${secret}\n\nFrom then on it` : 'It';
      const way = `${join} opens here:\n\n${url}#/${kind === 'space' ? 'space' : 'board'}/${encodeURIComponent(id)}`;
      const name = `${by.firstName} ${by.lastName}`.trim();
      const text = `${name} (${by.username}) has added you as "${role}" for the ${kind} "${title}".\n\n${way}${teamLine}`;
      const mail = mails.send({ to: userid, subject: `${name} has shared “${title}” ${invitationSubject}`, text }, by);
      if (invitation) mailedKeys.add(invitation, hashSecret(secret), linkDays * day, mail);
      return invitation !== undefined;
    });
    if (kind === 'space') this.service.use(TeamMembers).offerSeat(by, id, userid);
    if (isInvited) tellInvited(this.service, [userid]);
  }

  /**
   * A link for whoever invites to hand over where no mail arrives. It does not show to others whose the address is, so it opens only what
   * the same user shares with it, then and later.
   */
  linkFor(by: UserRow, shared: Shared, userid: string): string {
    const { database, url } = this.service;
    const { kind, id } = shared;
    const secret = createSecret();
    checkRole(shared, this.#roleOf(shared, userid));
    const sql = `
      INSERT INTO inviters (invitation, username, handedHash, handedDate)
      SELECT id, ?, ?, ? FROM invitations WHERE ${kind}id = ? AND userid = ? AND ${stands}
      ON CONFLICT DO UPDATE SET handedHash = excluded.handedHash, handedDate = excluded.handedDate`;
    if (!database.run(sql, by.username, hashSecret(secret), Date.now(), id, userid))
      throw new Refusal('This user has joined already, or is no longer invited.');
    return `${url}join?key=${secret}`;
  }

  /** The invitation that the key of a link opens. */
  openedBy(key: string): Invitation | undefined {
    const { database, mailedKeys } = this.service;
    const hash = hashSecret(key);
    const sql = `
      SELECT id, userid, id = $mailed AS isMailed, username AS sender FROM invitations JOIN inviters ON invitation = id
      WHERE (id = $mailed OR (handedHash = $hash AND handedDate > $since)) AND ${mayInvite} AND ${leads}
      ORDER BY mailDate DESC LIMIT 1`;
    return database.get<Invitation>(sql, { hash, mailed: mailedKeys.find(hash), since: Date.now() - linkDays * day });
  }

  /** What the key of a link invites to, for whoever has the link. */
  describe(key: string): InvitationRecord | undefined {
    const invitation = this.openedBy(key);
    const row = this.service.database.get<Omit<InvitationRecord, 'hasAccount' | 'hasSeat'> & { hasAccount: number; hasSeat: number }>(
      `SELECT invited.userid, account.username IS NOT NULL AS hasAccount, invited.type AS role, iif(invited.spaceid IS NULL, 'board', 'space') AS kind,
         coalesce(spaces.id, projects.id) AS id, coalesce(spaces.title, projects.title) AS title,
         coalesce(trim(sender.firstName || ' ' || sender.lastName), '') AS sender,
         invited.seat IS NOT NULL AS hasSeat
       FROM invitations AS invited LEFT JOIN spaces ON spaces.id = invited.spaceid LEFT JOIN projects ON projects.id = invited.projectid
         LEFT JOIN users AS account ON account.username = invited.userid LEFT JOIN users AS sender ON sender.username = ?
       WHERE invited.id = ?`,
      invitation?.sender,
      invitation?.id,
    );
    return row && { ...row, hasAccount: row.hasAccount === 1, hasSeat: row.hasSeat === 1 };
  }

  /** How much waits for an address that is not confirmed. */
  countFor(user: UserRow): number {
    this.takeUp(user);
    return this.service.database.all(`SELECT 1 FROM invitations WHERE userid = ? AND ${stands} AND ${leads}`, user.username).length;
  }

  /** What somebody was invited to under a trusted address is theirs at once. */
  takeUp(user: UserRow): void {
    const { database, rooms } = this.service;
    const { username } = user;
    if (!isConfirmed(user) || !database.get('SELECT 1 FROM invitations WHERE userid = ?', username)) return;
    this.#join('userid = $username', { username });
    rooms.checkRights();
  }

  /**
   * A mailed link shows that the address is the user's, and so does the word of whoever has the first account: all its invitations become
   * memberships.
   */
  accept(username: string, { id, isMailed, sender }: Invitation): void {
    const { database, accounts, rooms } = this.service;
    const { seat } = database.get<{ seat: string | null }>('SELECT seat FROM invitations WHERE id = ?', id) ?? {};
    if (isMailed || accounts.isFirst(sender)) accounts.markVerified(username);
    else {
      database.run('INSERT OR IGNORE INTO handedLinks (username, handedBy) VALUES (?, ?)', username, sender);
      const isOfSender = `EXISTS (SELECT 1 FROM inviters WHERE invitation = invitations.id AND inviters.username = $sender AND ${mayInvite})`;
      this.#join(`userid = $username AND ${isOfSender}`, { username, sender });
    }
    const user = accounts.find(username);
    // The mark that the name keeps has to be in sight.
    if (user && !user.isVerified) accounts.rename(user, user.firstName, user.lastName);
    if (seat && user && isConfirmed(user)) this.service.use(TeamMembers).answerSeat(user, seat, true);
    rooms.checkRights();
  }

  /** Makes the user a member by these invitations. */
  #join(which: string, values: { username: string; sender?: string }): void {
    const { database } = this.service;
    const join = () => {
      for (const kind of ['space', 'project']) database.run(joining(kind, '$username', which), values);
      database.run(`DELETE FROM invitations WHERE ${which}`, values);
    };
    letJoin(this.service, values.username, () => database.transaction(join));
  }

  /** An administrator stays one when whoever has brought them has left: by the link of somebody else, that one may have come as them. */
  #checkKnown(by: UserRow, { kind, id }: Shared, userid: string): void {
    const sql = `SELECT users.* FROM ${kind}Members JOIN users ON username = userid WHERE ${kind}id = ? AND userid = ?`;
    const user = this.service.database.get<UserRow>(sql, id, userid);
    if (!user || this.#knows(by, user)) return;
    const way =
      this.service.mails.state === 'kept'
        ? 'Whoever runs the service can confirm it. Or remove them, invite them again as Admin, and hand them the link.'
        : 'They confirm it by a new password: "Forgot Password ?" mails them the way.';
    throw new Refusal(`Nobody has confirmed this address yet, so this may be somebody else. ${way}`);
  }

  /** Whether what somebody shares with an address reaches whom they mean, by this account. */
  #knows(by: UserRow, user: UserRow): boolean {
    const sql = 'SELECT 1 FROM handedLinks WHERE username = ? AND handedBy = ?';
    return isConfirmed(user) || this.service.database.get(sql, user.username, by.username) !== undefined;
  }

  #roleOf({ kind, id }: Shared, userid: string): Role | undefined {
    const isMeant = `${kind}id = $id AND userid = $userid`;
    const sql = `SELECT type FROM ${kind}Members WHERE ${isMeant} UNION ALL SELECT type FROM invitations WHERE ${isMeant} AND ${stands}`;
    return this.service.database.get<{ type: Role }>(sql, { id, userid })?.type;
  }

  #checkManaged(by: UserRow, shared: Shared, userid: string): void {
    const role = this.#roleOf(shared, userid);
    if (!role) throw new Refusal('This user is no member.');
    if (role === 'Owner') throw new Refusal('The owner cannot be changed or removed.');
    if (shared.permissionType === 'Admin' && userid.toLowerCase() === by.username.toLowerCase())
      throw new Refusal('You cannot change your own role.');
  }
}

function checkRole({ permissionType, kind }: Shared, role: Role | undefined): void {
  if (role === 'Admin' && permissionType !== 'Owner') throw new Refusal(`Your role in this ${kind} does not allow this.`);
}

const stored = ({ role, sharePerm }: Grant) => (sharePerm && role !== 'Admin' ? JSON.stringify(sharePerm) : null);

/** Whether an address is a temporary one: a setting of the service names their domains, with blanks between them. */
const isTemporary = (email: string) => isOfDomain(email, process.env.QZ_TEMPORARY_MAIL_DOMAINS);

/** Whether what is shared with the address may go to this account: another person may have signed up under it first, but for what other computers reach: there a mail comes before the account. */
export const isConfirmed = ({ username, isVerified }: UserRow): boolean =>
  isVerified === 1 || (!publicAddress && isOfDomain(username, process.env.QZ_TRUSTED_MAIL_DOMAINS));

/** Whether whoever runs the service has named the account in a setting. Under an address that nobody has confirmed anybody can sign up. */
export const isNamed = (user: UserRow, accounts = ''): boolean =>
  isConfirmed(user) &&
  accounts
    .toLowerCase()
    .split(/[\s,]+/)
    .includes(user.username.toLowerCase());

export const isOfDomain = (email: string, domains = '') =>
  domains
    .toLowerCase()
    .split(/[\s,]+/)
    .some((domain) => email.toLowerCase().endsWith(`@${domain}`));

const now = "CAST(unixepoch('subsec') * 1000 AS INTEGER)";

/** An SQL value: since when somebody has a project by its workspace. Who was in its former one, too, has had it since then. */
const sinceThere = (member: string, project: string) => `iif(${member}.sinceDate > ${project}.placeDate, ${member}.sinceDate,
  coalesce((SELECT since FROM stays WHERE projectid = ${project}.id AND userid = ${member}.userid), ${project}.placeDate))`;

export const memberTables: Tables = {
  invitations: `
    ALTER TABLE projectMembers ADD sharePerm TEXT;
    ALTER TABLE spaceMembers ADD sharePerm TEXT;
    CREATE TABLE invitations (
      spaceid TEXT REFERENCES spaces (id) ON DELETE CASCADE,
      projectid TEXT REFERENCES projects (id) ON DELETE CASCADE,
      userid TEXT NOT NULL COLLATE NOCASE,
      type TEXT NOT NULL,
      sharePerm TEXT,
      hash TEXT UNIQUE,
      mailDate INTEGER,
      UNIQUE (spaceid, userid),
      UNIQUE (projectid, userid)
    );`,
  'invitations wait for a confirmed address': `
    ALTER TABLE invitations ADD handedHash TEXT;
    ALTER TABLE invitations ADD handedDate INTEGER;
    ${confirming('type, sharePerm', 'true')}`,
  'invitations name who invites': `
    ALTER TABLE invitations ADD invitedBy TEXT COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE SET NULL;`,
  'one handed link is enough': `
    ALTER TABLE invitations ADD handedBy TEXT COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE SET NULL;
    CREATE TABLE handedLinks (username ${userColumn}, handedBy ${userColumn}, PRIMARY KEY (username, handedBy)) WITHOUT ROWID;`,
  // Reviewers who are older than the choice of what they may do keep what all of them could.
  'reviewers before the choice': ['projectMembers', 'spaceMembers', 'invitations']
    .map(
      (table) => `
    UPDATE ${table} SET sharePerm = '{"canExportData":true,"canPreviewRevision":true,"canViewLog":true,"canViewMembers":true}'
    WHERE type = 'Reviewer' AND sharePerm IS NULL;`,
    )
    .join(''),
  // Who has edited in a workspace until now was in its team, and stays there.
  'who belongs to a team has accepted a seat': `
    ALTER TABLE spaceMembers ADD seat TEXT;
    ALTER TABLE spaceMembers ADD seatDate INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE spaceMembers ADD hasSeat INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE invitations ADD seat TEXT;
    ALTER TABLE invitations ADD seatDate INTEGER NOT NULL DEFAULT 0;
    UPDATE spaceMembers SET hasSeat = 1, seat = (SELECT clientid FROM spaces WHERE spaces.id = spaceid) WHERE type <> 'Reviewer';
    UPDATE invitations SET seat = (SELECT clientid FROM spaces WHERE spaces.id = spaceid) WHERE type <> 'Reviewer';`,
  'invitations bring the offer of a seat': `
    DROP TRIGGER addressConfirmed;
    ${confirming()}`,
  'invitations end with the right to invite': `
    DROP TRIGGER addressConfirmed;
    ${confirming()}`,
  'an invitation has several mailed keys': `
    INSERT INTO mailedKeys (hash, opens, endDate) SELECT hash, hash, mailDate + ${linkDays * day} FROM invitations WHERE hash IS NOT NULL;`,
  'nobody is invited to a private board': `
    DELETE FROM invitations WHERE projectid IN (SELECT projects.id FROM projects JOIN spaces ON spaces.id = spaceId WHERE privateSpace);`,
  // Who is there already has been there for ever.
  'members know since when they are there': `
    ${['projectMembers', 'spaceMembers', 'invitations'].map((table) => `ALTER TABLE ${table} ADD sinceDate INTEGER NOT NULL DEFAULT 0;`).join('')}
    CREATE TRIGGER invitedSince AFTER INSERT ON invitations BEGIN
      UPDATE invitations SET sinceDate = ${now} WHERE rowid = new.rowid;
    END;
    ${['project', 'space']
      .map(
        (kind) => `
    CREATE TRIGGER ${kind}MemberSince AFTER INSERT ON ${kind}Members BEGIN
      UPDATE ${kind}Members
      SET sinceDate = coalesce((SELECT sinceDate FROM invitations WHERE ${kind}id = new.${kind}id AND userid = new.userid), ${now})
      WHERE ${kind}id = new.${kind}id AND userid = new.userid;
    END;`,
      )
      .join('')}
    ALTER TABLE projects ADD placeDate INTEGER NOT NULL DEFAULT 0;
    CREATE TRIGGER projectPlaced AFTER UPDATE OF spaceId ON projects WHEN new.spaceId IS NOT old.spaceId BEGIN
      UPDATE projects SET placeDate = ${now} WHERE id = new.id;
    END;`,
  'whoever has inherited a space may do all there': "UPDATE spaceMembers SET sharePerm = NULL WHERE type = 'Owner';",
  // What its mailed keys open has always been its id.
  'an invitation keeps all who have sent it': `
    DROP TRIGGER addressConfirmed;
    ALTER TABLE invitations RENAME hash TO id;
    UPDATE invitations SET id = hex(randomblob(16)) WHERE id IS NULL;
    CREATE TABLE inviters (
      invitation TEXT NOT NULL REFERENCES invitations (id) ON DELETE CASCADE,
      username ${userColumn},
      mailDate INTEGER NOT NULL DEFAULT 0,
      handedHash TEXT,
      handedDate INTEGER,
      PRIMARY KEY (invitation, username)
    );
    INSERT INTO inviters
      SELECT id, username, iif(username = invitedBy, sinceDate, 0), iif(username = handedBy, handedHash, NULL), handedDate
      FROM invitations JOIN users ON username IN (invitedBy, handedBy);
    ${['invitedBy', 'handedBy', 'handedHash', 'handedDate', 'mailDate'].map((column) => `ALTER TABLE invitations DROP ${column};`).join('')}
    ${confirming()}`,
  'only owners invite administrators': `
    DROP TRIGGER addressConfirmed;
    ${confirming()}`,
  'who is in both workspaces keeps a project that moves': `
    CREATE TABLE stays (
      projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
      userid ${userColumn},
      since INTEGER NOT NULL,
      PRIMARY KEY (projectid, userid)
    ) WITHOUT ROWID;
    CREATE INDEX staysOfUser ON stays (userid);
    DROP TRIGGER projectPlaced;
    CREATE TRIGGER projectPlaced AFTER UPDATE OF spaceId ON projects WHEN new.spaceId IS NOT old.spaceId BEGIN
      REPLACE INTO stays SELECT old.id, username, ${sinceThere('former', 'old')}
        FROM users JOIN spaceMembers AS former ON former.userid = username JOIN spaceMembers AS next ON next.userid = username
        WHERE former.spaceid = old.spaceId AND next.spaceid = new.spaceId;
      DELETE FROM stays WHERE projectid = old.id AND userid NOT IN (
        SELECT userid FROM spaceMembers WHERE spaceid = old.spaceId INTERSECT SELECT userid FROM spaceMembers WHERE spaceid = new.spaceId
      );
      UPDATE projects SET placeDate = ${now} WHERE id = new.id;
    END;`,
};

/**
 * An SQL table: since when each belongs to `$projectId`, themselves or by its workspace; 0 for a time that nobody has noted. An invitation that
 * nobody has accepted gives no rights yet: it counts for who is not there otherwise, while its inviter could still invite there.
 */
const belonging = `(
  WITH members AS (
    SELECT userid, type, sharePerm, sinceDate AS since FROM projectMembers WHERE projectid = $projectId
    UNION ALL SELECT userid, spaceMembers.type, sharePerm, ${sinceThere('spaceMembers', 'projects')}
      FROM spaceMembers JOIN projects ON projects.spaceId = spaceMembers.spaceid WHERE projects.id = $projectId
  ), invited AS (
    SELECT userid, type, sharePerm, sinceDate FROM invitations WHERE projectid = $projectId AND ${stands}
    UNION ALL SELECT userid, invitations.type, sharePerm, max(sinceDate, placeDate) FROM invitations JOIN projects ON projects.spaceId = invitations.spaceid
      WHERE projects.id = $projectId AND ${stands}
  )
  SELECT * FROM members UNION ALL SELECT * FROM invited WHERE userid NOT IN (SELECT userid FROM members)
)`;

/** When a user was invited to a project or its workspace, or when it came there. */
export function sinceWhen({ database }: Service, { username }: UserRow, projectId: string): number {
  const sql = `SELECT min(since) AS since FROM ${belonging} WHERE userid = $username`;
  return database.get<{ since: number | null }>(sql, { projectId, username })?.since ?? 0;
}

/** Since when all have belonged to a project who may not see its earlier versions, but for those whose account is closed. */
export function sinceWhenAll({ database }: Service, projectId: string): number {
  const maySeeAll = "coalesce(json_extract(sharePerm, '$.canPreviewRevision'), type <> 'Reviewer')";
  // Of several memberships the one with the stronger role counts.
  const isKeptFrom = `max((type <> 'Reviewer') * 2 + ${maySeeAll}) IN (0, 2)`;
  const sql = `SELECT max(since) AS since FROM (
    SELECT min(since) AS since FROM ${belonging}
    WHERE userid NOT IN (SELECT username FROM users WHERE NOT isActive) GROUP BY userid HAVING ${isKeptFrom}
  )`;
  return database.get<{ since: number | null }>(sql, { projectId })?.since ?? 0;
}
