import { get_gravatar } from '../utils/addresses.ts';
import { avatarURL, displayName, memberType } from './people.ts';
import { own, record, text } from './record.ts';
import type { QZ_SharePerm } from './share-permissions.ts';

/** A member of a project. @public */
export class QZ_Collaborator extends record(
  { id: text, projectid: text, userid: text, type: text, online: false, name: '', sharePerm: null as QZ_SharePerm | null },
  { profileImage: ({ userid }) => get_gravatar(userid, 64), memberType, displayName },
) {}

/** A member of a project's team chat. @public */
export class QZ_ChatMember extends record(
  { id: own(text), userid: text, name: text, online: own(false), type: text },
  { profileImage: ({ userid }) => get_gravatar(userid, 32), memberType },
) {}

/** A contact of the user's team, offered when sharing. */
export class QZ_TeamMember extends record(
  { id: text, userid: text, type: text, name: text, license: text },
  { profileImage: ({ userid }) => avatarURL(userid, 48), displayName },
) {}
