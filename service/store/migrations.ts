/** Each step runs once, in this order; a step that was released never changes. Dates are milliseconds. */
export const migrations: string[] = [
  `
  CREATE TABLE companies (
    id TEXT PRIMARY KEY,
    owner TEXT NOT NULL COLLATE NOCASE,
    asksForCode INTEGER NOT NULL DEFAULT 0
  );
  CREATE TABLE users (
    username TEXT PRIMARY KEY COLLATE NOCASE,
    passwordHash TEXT NOT NULL,
    firstName TEXT NOT NULL,
    lastName TEXT NOT NULL,
    company TEXT NOT NULL REFERENCES companies (id),
    emailAlert TEXT NOT NULL DEFAULT '{"flag":{}}',
    createDate INTEGER NOT NULL
  );
  CREATE TABLE credentials (
    hash TEXT PRIMARY KEY,
    username TEXT NOT NULL COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE CASCADE,
    createDate INTEGER NOT NULL,
    needsCode INTEGER NOT NULL,
    codeHash TEXT,
    codeDate INTEGER
  );
  CREATE INDEX credentialsOfUser ON credentials (username);
  CREATE TABLE windowKeys (
    publicId TEXT PRIMARY KEY,
    credential TEXT NOT NULL REFERENCES credentials (hash) ON DELETE CASCADE
  );
  CREATE INDEX windowKeysOfCredential ON windowKeys (credential);
  CREATE TABLE passwordResets (
    hash TEXT PRIMARY KEY,
    username TEXT NOT NULL COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE CASCADE,
    createDate INTEGER NOT NULL
  );
  `,
  `
  CREATE TABLE spaces (
    id TEXT PRIMARY KEY,
    clientid TEXT NOT NULL REFERENCES companies (id),
    creator TEXT NOT NULL COLLATE NOCASE,
    title TEXT NOT NULL,
    coverArt TEXT NOT NULL,
    icon INTEGER NOT NULL DEFAULT 0,
    privateSpace INTEGER NOT NULL DEFAULT 0,
    share INTEGER NOT NULL DEFAULT 0,
    publicURL TEXT NOT NULL DEFAULT '',
    urlslug TEXT NOT NULL DEFAULT '',
    sections TEXT NOT NULL DEFAULT '',
    createDate INTEGER NOT NULL,
    updateDate INTEGER NOT NULL,
    deletedon INTEGER
  );
  CREATE TABLE spaceMembers (
    spaceid TEXT NOT NULL REFERENCES spaces (id) ON DELETE CASCADE,
    userid TEXT NOT NULL COLLATE NOCASE,
    type TEXT NOT NULL,
    sort INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (spaceid, userid)
  ) WITHOUT ROWID;
  CREATE INDEX spacesOfUser ON spaceMembers (userid);

  CREATE TABLE projects (
    id TEXT PRIMARY KEY,
    company TEXT NOT NULL REFERENCES companies (id),
    spaceId TEXT REFERENCES spaces (id),
    creator TEXT NOT NULL COLLATE NOCASE,
    title TEXT NOT NULL,
    projectType TEXT NOT NULL,
    drawingType TEXT NOT NULL,
    category TEXT NOT NULL,
    powerupId TEXT NOT NULL,
    options TEXT NOT NULL,
    share INTEGER NOT NULL DEFAULT 0,
    publicURL TEXT NOT NULL DEFAULT '',
    urlview TEXT NOT NULL DEFAULT '',
    sort INTEGER NOT NULL DEFAULT 0,
    createDate INTEGER NOT NULL,
    updateDate INTEGER NOT NULL,
    deletedon INTEGER
  );
  CREATE TABLE projectXML (
    projectid TEXT PRIMARY KEY REFERENCES projects (id) ON DELETE CASCADE,
    data TEXT NOT NULL
  );
  CREATE INDEX projectsOfSpace ON projects (spaceId);
  CREATE TABLE projectMembers (
    projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
    userid TEXT NOT NULL COLLATE NOCASE,
    type TEXT NOT NULL,
    PRIMARY KEY (projectid, userid)
  ) WITHOUT ROWID;
  CREATE INDEX projectsOfUser ON projectMembers (userid);

  CREATE TABLE pages (
    projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
    eid TEXT NOT NULL,
    name TEXT NOT NULL,
    updateDate INTEGER NOT NULL,
    pictureDate INTEGER,
    deletedBy TEXT,
    deleteDate INTEGER,
    data TEXT NOT NULL,
    PRIMARY KEY (projectid, eid)
  );
  CREATE TABLE files (
    path TEXT PRIMARY KEY,
    type TEXT NOT NULL,
    size INTEGER NOT NULL,
    updateDate INTEGER NOT NULL
  );
  `,
  `
  CREATE TABLE rooms (
    projectid TEXT PRIMARY KEY REFERENCES projects (id) ON DELETE CASCADE,
    seq INTEGER NOT NULL,
    -- Edits up to this one may have been removed.
    removed INTEGER NOT NULL DEFAULT 0
  );
  CREATE TABLE roomEdits (
    projectid TEXT NOT NULL REFERENCES rooms (projectid) ON DELETE CASCADE,
    seq INTEGER NOT NULL,
    document TEXT NOT NULL,
    writer TEXT NOT NULL,
    number INTEGER NOT NULL,
    edit TEXT NOT NULL,
    PRIMARY KEY (projectid, seq)
  );
  CREATE INDEX editsOfDocument ON roomEdits (projectid, document, seq);
  -- How many of its edits the service has of each window.
  CREATE TABLE roomWriters (
    projectid TEXT NOT NULL REFERENCES rooms (projectid) ON DELETE CASCADE,
    document TEXT NOT NULL,
    writer TEXT NOT NULL,
    number INTEGER NOT NULL,
    PRIMARY KEY (projectid, document, writer)
  ) WITHOUT ROWID;
  -- The edits that a saved text holds.
  CREATE TABLE savedDocuments (
    projectid TEXT NOT NULL REFERENCES rooms (projectid) ON DELETE CASCADE,
    document TEXT NOT NULL,
    seq INTEGER NOT NULL,
    PRIMARY KEY (projectid, document)
  ) WITHOUT ROWID;
  `,
  `
  CREATE TABLE savedComponents (
    projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
    id TEXT NOT NULL,
    name TEXT NOT NULL,
    data TEXT NOT NULL,
    PRIMARY KEY (projectid, id)
  );
  `,
  `
  CREATE TABLE builtInSpaces (
    userid TEXT NOT NULL COLLATE NOCASE,
    id TEXT NOT NULL,
    sort INTEGER NOT NULL,
    PRIMARY KEY (userid, id)
  ) WITHOUT ROWID;
  `,
  `
  ALTER TABLE projectXML ADD COLUMN packOrder TEXT NOT NULL DEFAULT '';
  UPDATE projectXML SET packOrder = (SELECT category FROM projects WHERE id = projectid AND instr(category, '--||--'))
    WHERE projectid IN (SELECT id FROM projects WHERE instr(category, '--||--'));
  UPDATE projects SET category = substr(category, 1, instr(category, '--||--') - 1) WHERE instr(category, '--||--');
  `,
];
