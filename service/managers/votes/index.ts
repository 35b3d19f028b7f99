import type { Manager } from '../../base/manager.ts';

/** What `VoteGuard` remembers. Votes themselves are a part of their page. */
export default {
  tables: {
    ballots: `
      CREATE TABLE ballots (
        projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
        pageid TEXT NOT NULL,
        cid TEXT NOT NULL,
        owner TEXT NOT NULL,
        -- Voters stand here as the page names them.
        votes TEXT NOT NULL,
        PRIMARY KEY (projectid, pageid, cid)
      ) WITHOUT ROWID;`,
    'a vote follows its owner’s account': `
      CREATE TRIGGER ballotOwnerRenamed AFTER UPDATE OF username ON users BEGIN
        UPDATE ballots SET owner = new.username WHERE owner = old.username;
      END;
      CREATE TRIGGER ballotOwnerDeleted AFTER DELETE ON users BEGIN
        UPDATE ballots SET owner = '' WHERE owner = old.username;
      END;`,
  },
} satisfies Manager;
