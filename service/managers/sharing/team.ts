/*
 * Answers the calls for a company's contacts and for the seats in its team, and declares the table
 * that holds the contacts. Contacts belong to the company and not to one user, so colleagues see
 * and change the same list; the company is taken from the signed-in user. Seats and licences are
 * left to TeamMembers.
 */
import { QZ_LicenseManager } from '#contract/managers/QZ_LicenseManager.ts';
import { QZ_TeamManager } from '#contract/managers/QZ_TeamManager.ts';
import { answer, signedIn } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';
import type { Tables } from '../../store/Database.ts';
import { visible } from '../../store/Projects.ts';
import { TeamMembers } from './TeamMembers.ts';

/**
 * An SQL condition: the user or somebody of their company has something together with a contact. Anybody can write an address down, and nobody
 * learns by that whose it is.
 */
const isKnown = `EXISTS (
  SELECT 1 FROM spaceMembers JOIN spaces ON spaces.id = spaceid
  WHERE userid = contacts.userid AND (clientid = $company OR spaceid IN (SELECT spaceid FROM spaceMembers WHERE userid = $user))
  UNION ALL SELECT 1 FROM projectMembers JOIN projects ON projects.id = projectid
  WHERE userid = contacts.userid AND (projects.company = $company OR projectid IN (${visible}))
)`;

/**
 * The list keeps contacts without an account through the LEFT JOIN. A name is shown only for
 * colleagues or where isKnown holds; otherwise it is empty, so a contact without an account looks
 * the same as a stranger with one.
 */
export const teamCalls = {
  QZ_TeamManager: answer(QZ_TeamManager, {
    list: signedIn(({ service, user }) =>
      service.database.all(
        `SELECT id, userid, coalesce(iif(users.company = $company OR ${isKnown}, trim(firstName || ' ' || lastName), ''), '') AS name,
           '' AS type, '' AS license
         FROM contacts LEFT JOIN users ON username = userid WHERE contacts.company = $company ORDER BY contacts.rowid DESC`,
        { company: user.company, user: user.username },
      ),
    ),
    addMember: signedIn(({ service, user }, { member }) => {
      const sql = 'INSERT OR IGNORE INTO contacts (company, id, userid) VALUES (?, ?, ?)';
      service.database.run(sql, user.company, member.id, member.userid.toLowerCase());
      return 'success';
    }),
    deleteMember: signedIn(({ service, user }, { userid }) => {
      // The column compares without regard to case, so the spelling need not match the stored one.
      // Seats are not touched.
      service.database.run('DELETE FROM contacts WHERE company = ? AND userid = ?', user.company, userid);
    }),
    answerSeat: signedIn(({ service, user }, { team, isAccepted }) => {
      if (!service.use(TeamMembers).answerSeat(user, team, isAccepted)) throw new Refusal('This team has no seat for you any more.');
    }),
  }),

  QZ_LicenseManager: answer(QZ_LicenseManager, {
    getLicenseData: signedIn(({ service, user }) => ({ userLicenses: service.use(TeamMembers).list(user.company) })),
  }),
};

/**
 * Each key names a step that the database remembers once it has run, so a change comes as a
 * further entry, not as an edit of an old one. After both steps contactRenamed is gone, while
 * contactDeleted still removes the contacts of a deleted account.
 */
export const contactTables: Tables = {
  contacts: `
    CREATE TABLE contacts (
      company TEXT NOT NULL REFERENCES companies (id) ON DELETE CASCADE,
      id TEXT NOT NULL,
      userid TEXT NOT NULL COLLATE NOCASE,
      UNIQUE (company, userid)
    );
    CREATE TRIGGER contactRenamed AFTER UPDATE OF username ON users BEGIN
      UPDATE OR REPLACE contacts SET userid = lower(new.username) WHERE userid = old.username;
    END;
    CREATE TRIGGER contactDeleted AFTER DELETE ON users BEGIN DELETE FROM contacts WHERE userid = old.username; END;`,
  // Anybody can make an account at an address and move it elsewhere: what a team then shares with its contact would go there.
  'contacts are the addresses that the team has written': 'DROP TRIGGER contactRenamed;',
};
