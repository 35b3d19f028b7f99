/*
 * Records alerts and activity and reads them back for the signed-in user. Both ways of sending an
 * alert end in alertMembers, which checks the log against its project or space before anyone is
 * told; activity passes through checkActivity in the same manner. When a check yields nothing, the
 * call is refused and nothing is stored. Reading goes straight to Alerts or Activities.
 */
import { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import { QZ_AtelionTrackManager } from '#contract/managers/QZ_AtelionTrackManager.ts';
import { QZ_LogManager } from '#contract/managers/QZ_LogManager.ts';
import { QZ_LogSharedManager } from '#contract/managers/QZ_LogSharedManager.ts';
import { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { Caller } from '../base/Caller.ts';
import { answer, inProject, inSpace, type Manager, signedIn } from '../base/manager.ts';
import { Activities, activityTables, checkActivity } from '../notices/Activities.ts';
import { Alerts, alertTables } from '../notices/Alerts.ts';
import { isPersonal, meantBy } from '../notices/audience.ts';
import { checkLog, readLogData } from '../notices/check-log.ts';
import { formerMemberTables, Subject } from '../notices/Subject.ts';
import { Refusal } from '../Refusal.ts';

const notYours = 'You may not record this.';

/** Alerts and activity. */
export default {
  tables: { ...formerMemberTables, ...alertTables, ...activityTables },
  calls: {
    QZ_LogManager: answer(QZ_LogManager, {
      logSpaceNotification: signedIn((caller, { log }) => {
        // A personal log type goes to exactly the people named. For other types meantBy works out
        // the audience from the subject, the names and the exceptions. Either list is still
        // narrowed to members in alertMembers.
        const { logtype, projectid, spaceid, collaborators: named, except } = log;
        const subject = new Subject(caller.service.database, spaceid ?? '', projectid);
        alertMembers(caller, log, isPersonal(logtype) ? named : meantBy(caller, subject, named, except));
      }),
      add: signedIn((caller, { log, alert }) => alertMembers(caller, log, [alert.receiver])),
    }),
    QZ_LogSharedManager: answer(QZ_LogSharedManager, {
      list: signedIn(({ service, user }) => service.use(Alerts).list(user)),
      readAll: signedIn(({ service, user }) => service.use(Alerts).readAll(user)),
      read: signedIn(({ service, user }, { creator, logMessage }) => service.use(Alerts).read(user, creator, logMessage)),
    }),
    QZ_AccountManager: answer(QZ_AccountManager, {
      emptyAlerts: signedIn(({ service, user }) => service.use(Alerts).empty(user)),
    }),
    QZ_ProjectManager: answer(QZ_ProjectManager, {
      addActivity: signedIn((caller, { activity }) => {
        // What gets stored is the checked activity that checkActivity returns, not the one that
        // was sent.
        const checked = checkActivity(caller, activity);
        if (!checked) throw new Refusal(notYours);
        caller.service.use(Activities).add(checked);
      }),
      listProjectActivity: inProject(
        'Reviewer',
        ({ service, user }, project, { limit, start, search, category }) =>
          service.use(Activities).listOfProject(user, project, { limit, start, search, category }),
        { needs: 'canViewLog' },
      ),
      listSpaceActivity: signedIn((caller, { spaceId, limit, start, search, category }) => {
        // The id 'default' is not looked up as a space: its client is the user's own company.
        // Other ids go through caller.space, which supplies the client id.
        const clientid = spaceId === 'default' ? caller.user.company : caller.space(spaceId).clientid;
        return caller.service.use(Activities).list(caller.user, spaceId, clientid, { limit, start, search, category });
      }),
    }),
    QZ_AtelionTrackManager: answer(QZ_AtelionTrackManager, {
      countActivity: inSpace('Reviewer', ({ service }, { id }, { starts }) =>
        starts.map((start, index) => service.use(Activities).count(id, start, starts[index + 1])),
      ),
    }),
  },
} satisfies Manager;

type Log = { logtype: string; logdata?: string | null; projectid?: string; spaceid?: string };

/** Alerts the named people who are members; for a removal, only the one who was removed. */
function alertMembers(caller: Caller, { logtype, logdata, projectid, spaceid = '' }: Log, named: string[]): void {
  const { service, user } = caller;
  // The log must pass for this subject and sender before any receiver is looked at, so a refused
  // log alerts nobody, not even in part.
  const subject = new Subject(service.database, spaceid, projectid);
  const log = checkLog(subject, user.username, logtype, readLogData(logdata));
  if (!log) throw new Refusal(notYours);
  // Someone just removed has no present role to find, so a DEL-MEMBER log asks for the former one.
  // The result serves only as a yes or no in the filter below.
  const isConcerned = (userid: string) => (logtype === 'DEL-MEMBER' ? subject.formerRoleOf(userid) : subject.roleOf(userid));
  // Names are lowered before the Set drops duplicates; the other way round, "Ada" and "ada" would
  // stay two entries and be alerted twice. ["Ada", "ada", "Bob"] becomes ["ada", "bob"], and then
  // those without a role fall out. Names that do not match are dropped silently, so the list
  // handed on may be empty.
  service.use(Alerts).add(user, [...new Set(named.map((userid) => userid.toLowerCase()))].filter(isConcerned), log);
}
