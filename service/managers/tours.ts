/*
 * Stores one preference text for each signed-in user and gives it back as it was saved.
 */
import { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import { answer, type Manager, signedIn } from '../base/manager.ts';
import { userColumn } from '../store/Database.ts';

/** Which tours a user has taken or skipped. */
export default {
  tables: { tourPreferences: `CREATE TABLE tourPreferences (username ${userColumn} PRIMARY KEY, preference TEXT NOT NULL)` },

  calls: {
    QZ_AtelionManager: answer(QZ_AtelionManager, {
      getProducttourPreference: signedIn(({ service, user }) => {
        const sql = 'SELECT preference FROM tourPreferences WHERE username = ?';
        // A user who has saved nothing yet gets an empty text, not null.
        return service.database.get<{ preference: string }>(sql, user.username)?.preference ?? '';
      }),
      updateProducttourPreference: signedIn(({ service, user }, { preference }) => {
        // The username is the primary key, so a new preference replaces the old one. Values go in
        // by position, in the order of the table's columns.
        service.database.run('INSERT OR REPLACE INTO tourPreferences VALUES (?, ?)', user.username, preference);
      }),
    }),
  },
} satisfies Manager;
