import { QZ_Authentication } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';

/**
 * Logs an action of the user with the service, as "-LATTICO-NEWLABEL-DASHBOARD-" with a JSON text. Nothing depends on it, so it never
 * fails.
 */
export function addUserLog(logtype: string, log: string, projectid = '', internal = false): void {
  if (!QZ_UserSession.isSignedIn()) return;
  const { username, ipaddress } = QZ_UserSession.getUser();
  QZ_Authentication.addUserLog(username, ipaddress, logtype, log, projectid, internal).catch(() => {});
}
