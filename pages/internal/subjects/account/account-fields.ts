import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_User } from '#common/records/QZ_User.ts';

/** The fields that name the user in requests to the AI. The service believes only the connection. */
export function accountFields(): { clientid: string; accountType: string; userobj: QZ_User } {
  const userobj = QZ_UserSession.getUser();
  return { clientid: userobj.company, accountType: userobj.accountType, userobj };
}
