import type { Manager } from '../../base/manager.ts';

/** What `VoteGuard` remembers. Votes themselves are a part of their page. */
export default {
  tables: {
    ballots: `
      CREATE TABLE ballots (
        projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
        pageid TEXT NOT NULL,
        cid TEXT NOT NULL,
        -- Users stand here as the page names them.
        owner TEXT NOT NULL,
        votes TEXT NOT NULL,
        PRIMARY KEY (projectid, pageid, cid)
      ) WITHOUT ROWID;`,
  },
} satisfies Manager;
