import { join } from 'node:path';
import { askService } from './managers/administration/ask-service.ts';
import { Backups } from './store/Backups.ts';
import { closeAgain } from './store/close-again.ts';
import { copySqlite, openSqlite } from './store/sqlite.ts';

const usage = `quazel members                   who has an account, or is invited to make one
quazel close ADDRESS [HEIR]      ends an account and its sign-ins; HEIR gets its spaces and boards
quazel reopen ADDRESS            lets a closed account in again
quazel confirm ADDRESS …         says that these addresses belong to whoever has their accounts
quazel backup                    copies all data to the backups, now`;

const [name = '', ...words] = process.argv.slice(2);
const { QZ_DATA = '' } = process.env;

try {
  if (!name || name === 'help') console.log(usage);
  else if (name === 'backup') console.log(await backUp());
  // The installation asks so on the way back from a backup, with the folder of what was there, and whom else to close.
  else if (name === 'close-again') console.log(closeAgain(QZ_DATA, words.slice(1), words[0]));
  else {
    const answer = await askService(QZ_DATA, [name, ...words]);
    if (!answer) throw new Error('The service does not run. Start it with: systemctl start quazel');
    if ('refused' in answer) throw new Error(answer.refused);
    console.log(answer.said);
  }
} catch (error) {
  console.error((error as Error).message);
  process.exitCode = 1;
}

/** Makes a backup, also if the service does not run or is of an older version. */
async function backUp(): Promise<string> {
  const sqlite = openSqlite(join(QZ_DATA, 'service.db'));
  const database = { copyTo: async (path: string) => void (await copySqlite(sqlite, path, true)), get: () => undefined };
  try {
    return `The backup lies in ${await new Backups({ folder: QZ_DATA, report: console.error, database }).make()}`;
  } finally {
    sqlite.close();
  }
}
