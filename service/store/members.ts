import { type MemberRecord, type Role, roles } from '#contract/records/ProjectRecord.ts';
import { editorPermissions, reviewerPermissions, type SharePermRecord } from '#contract/records/SharingRecord.ts';

/** An SQL value: the members of one project or workspace as a JSON list of `MemberRecord`. */
export const memberList = (table: 'projectMembers' | 'spaceMembers', owner: string): string => {
  const key = table === 'projectMembers' ? 'projectid' : 'spaceid';
  return `(
    SELECT json_group_array(json_object(
      'id', userid, 'userid', userid, 'type', members.type, 'sharePerm', json(members.sharePerm),
      '${key}', ${key}, 'name', coalesce(trim(firstName || ' ' || lastName), '')
    ))
    FROM ${table} AS members LEFT JOIN users ON username = userid WHERE ${key} = ${owner}
  )`;
};

/**
 * An SQL table of `company` and `username`: who belongs to which team. Those are its own accounts, whom its identity provider has brought,
 * and who has accepted a seat while editing in one of its workspaces, as long as that is not in the trash. A workspace that is handed over
 * brings no seats along.
 */
export const teamMembers = `(
  SELECT company, username FROM users WHERE isActive
  UNION SELECT provisioned.company, username FROM provisioned JOIN users USING (username) WHERE isActive
  UNION SELECT clientid, username FROM spaceMembers JOIN spaces ON spaces.id = spaceid JOIN users ON username = userid
    WHERE seat = clientid AND hasSeat AND type <> 'Reviewer' AND isActive AND deletedon IS NULL
)`;

/** A project in a workspace opens to the members of both, with the better of their roles. */
export const strongerRole = (own: Role | null, shared: Role | null): Role | undefined =>
  roles.findLast((role) => role === own || role === shared);

export const reachesRole = (role: Role | undefined, needed: Role): boolean =>
  role !== undefined && roles.indexOf(role) >= roles.indexOf(needed);

/** Whether whoever has this record may see all members: a Reviewer only where an administrator allows it. */
export const seesMembers = ({ sharePerm }: { sharePerm?: SharePermRecord | null }): boolean => sharePerm?.canViewMembers !== false;

/** Whom somebody learns of who may not see the members: the owner, and the people whom they are shown anyway. */
export function keepKnown<Member extends MemberRecord>(members: readonly Member[], known: Iterable<string | null>): Member[] {
  const names = new Set(Array.from(known, (name) => name?.toLowerCase()));
  return members.filter(({ userid, type }) => type === 'Owner' || names.has(userid.toLowerCase()));
}

/** A Reviewer may do what one of the memberships that make them a Reviewer allows. */
export function reviewerPermissionsOf(memberships: (string | null)[]): SharePermRecord {
  const granted = memberships.map((json): Record<string, boolean> => JSON.parse(json ?? '{}'));
  return Object.fromEntries(Object.keys(reviewerPermissions).map((name) => [name, granted.some((each) => each[name] === true)]));
}

/** An Editor may do what one of the memberships that make them an Editor allows; each is the JSON of its permissions, or null for all. */
export function editorPermissionsOf(memberships: (string | null)[]): SharePermRecord | undefined {
  if (memberships.includes(null)) return undefined;
  const granted = memberships.map((json): Record<string, boolean> => JSON.parse(json ?? '{}'));
  return Object.fromEntries(Object.keys(editorPermissions).map((name) => [name, granted.some((each) => each[name] !== false)]));
}
