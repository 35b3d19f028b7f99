import { get_gravatar } from '../utils/addresses.ts';
import { avatarURL, displayName, memberType } from './people.ts';
import { nullText, own, record } from './record.ts';
import type { QZ_SharePerm } from './share-permissions.ts';

/** A member of a project. @public */
export class QZ_Collaborator extends record(
  { id: nullText, projectid: nullText, userid: nullText, type: nullText, online: false, name: '', sharePerm: null as QZ_SharePerm | null },
  { profileImage: ({ userid }) => get_gravatar(userid, 64), memberType, displayName },
) {}

/** A member of a project's team chat. @public */
export class QZ_ChatMember extends record(
  { id: own(nullText), userid: nullText, name: nullText, online: own(false), type: nullText },
  { profileImage: ({ userid }) => get_gravatar(userid, 32), memberType },
) {}

/** A contact of the user's team, offered when sharing. */
export class QZ_TeamMember extends record(
  { id: nullText, userid: nullText, type: nullText, name: nullText, license: nullText },
  { profileImage: ({ userid }) => avatarURL(userid, 48), displayName },
) {}
