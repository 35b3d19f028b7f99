import type { Role } from '#contract/records/ProjectRecord.ts';
import { get_gravatar } from '../utils/addresses.ts';

/** Accounts of the service itself, which show a placeholder instead of a person. */
export const supportAccount: string = import.meta.env.VITE_SUPPORT_ADDRESS ?? 'support@quazel.example';
export const systemAccount = 'system@quazel.example';

/** The avatar of a user id; `hidden` names the account of the service that shows the placeholder. */
export const avatarURL = (userid: string | null, size: number, hidden = supportAccount): string =>
  get_gravatar(userid === hidden ? 'dummyqz' : userid, size);

/** The name, or without one the part of the e-mail address before the "@". */
export function displayName({ name, userid }: { name: string | null; userid: string | null }): string {
  return name?.trim() ? name : (userid?.split('@')[0] ?? '');
}

/** The member type of a role. Every role but the three that are granted is the owner's. */
export function memberType({ type }: { type: string | null }): Role {
  return type === 'Admin' || type === 'Editor' || type === 'Reviewer' ? type : 'Owner';
}
