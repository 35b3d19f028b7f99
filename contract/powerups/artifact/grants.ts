import { isRecord } from '../../plain-data.ts';
import type { Grant } from './board-calls.ts';

/** The end of the question "… wants to". */
export const QZ_ARTIFACT_GRANTS: Readonly<Record<Grant, string>> = {
  selection: 'see what you select on this board',
  upload: 'add pictures to this project',
  create: 'add items to this board',
  change: 'change and remove items on this board in your name',
  comments: 'comment on this board in your name',
  chat: 'write to the team chat in your name',
  video: 'record videos of prototypes on this board',
};

interface Given {
  /** The user name. */
  readonly by: string;
  /** In milliseconds since the epoch. */
  readonly at: number;
}

export type Grants = Readonly<Record<string, Given>>;

/** What somebody has allowed counts for them alone: an application acts in the name of whoever uses it. */
export const grantKey = (name: Grant, user: string): string => `${name}:${user}`;

/** Reads the permissions that a tile stores for its application. A text that cannot be read allows nothing. */
export function readGrants(text: string): Grants {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? (value as Grants) : {};
  } catch {
    return {};
  }
}

export const hasGrant = (grants: Grants, name: Grant, user: string): boolean => user !== '' && Object.hasOwn(grants, grantKey(name, user));

export const grantsOf = (grants: Grants, user: string): Grant[] =>
  (Object.keys(QZ_ARTIFACT_GRANTS) as Grant[]).filter((name) => hasGrant(grants, name, user));
