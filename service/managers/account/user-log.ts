import { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import type { Caller } from '../../base/Caller.ts';
import { answer, type Manager, signedIn } from '../../base/manager.ts';
import { userColumn } from '../../store/Database.ts';

const keptDays = 90;

/** What users did, for whoever runs the service. Who it was is the service's to say. */
export default {
  tables: {
    userLogs: `
      CREATE TABLE userLogs (
        username ${userColumn},
        createDate INTEGER NOT NULL,
        logtype TEXT NOT NULL,
        log TEXT NOT NULL,
        projectid TEXT NOT NULL,
        internal INTEGER NOT NULL
      )`,
  },

  calls: {
    QZ_Authentication: answer(QZ_Authentication, {
      addUserLog: signedIn((caller, { logtype, log, about, internal }) => {
        const { service, user } = caller;
        const values = [user.username, Date.now(), logtype, log, ownProject(caller, about), Number(internal)];
        service.database.run('INSERT INTO userLogs VALUES (?, ?, ?, ?, ?, ?)', ...values);
      }),
    }),
  },

  tidy({ database }) {
    database.run('DELETE FROM userLogs WHERE createDate < ?', Date.now() - keptDays * 86_400_000);
  },
} satisfies Manager;

/** Nobody writes into the record of a project that they cannot open. */
function ownProject(caller: Caller, id?: string | null): string {
  try {
    return id ? caller.project(id, 'Reviewer').id : '';
  } catch {
    return '';
  }
}
