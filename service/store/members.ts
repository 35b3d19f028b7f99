import { type Role, roles } from '../../contract/records/ProjectRecord.ts';

/** An SQL value: the members of one project or workspace as a JSON list of `MemberRecord`. */
export const memberList = (table: 'projectMembers' | 'spaceMembers', owner: string): string => {
  const key = table === 'projectMembers' ? 'projectid' : 'spaceid';
  return `(
    SELECT json_group_array(json_object(
      'id', userid, 'userid', userid, 'type', members.type, '${key}', ${key}, 'name', coalesce(trim(firstName || ' ' || lastName), '')
    ))
    FROM ${table} AS members LEFT JOIN users ON username = userid WHERE ${key} = ${owner}
  )`;
};

/** A project in a workspace opens to the members of both, with the better of their roles. */
export const strongerRole = (own: Role | null, shared: Role | null): Role | undefined =>
  roles.findLast((role) => role === own || role === shared);

export const reaches = (role: Role | undefined, needed: Role): boolean =>
  role !== undefined && roles.indexOf(role) >= roles.indexOf(needed);
