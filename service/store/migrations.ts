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
    codeDate INTEGER,
    codeTries INTEGER NOT NULL DEFAULT 0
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
];
