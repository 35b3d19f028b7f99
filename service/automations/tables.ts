/*
 * Declares the SQL tables for automations, their runs and templates, and for the apps that users
 * have signed in to. Runs and watches refer to their automation and are deleted with it, while a
 * template keeps a record of its own and hangs on a company.
 */
import { type Tables, userColumn } from '../store/Database.ts';

/**
 * The partial indexes serve only queries whose condition implies theirs. An automation without a
 * next time is not in dueAutomations, and a run that is neither queued nor running stays in
 * runsUnderWay while its thenStatus is 'sending'. As the automation is the primary key of
 * automationWatches, it has one place at most. A template outlives its creator's account, with
 * NULL as creator.
 */
export const automationTables: Tables = {
  automations: `
    CREATE TABLE automations (
      id TEXT PRIMARY KEY,
      username ${userColumn},
      record TEXT NOT NULL,
      active INTEGER NOT NULL,
      pausedReason TEXT,
      next INTEGER,
      createDate INTEGER NOT NULL
    );
    CREATE INDEX automationsOfUser ON automations (username);
    CREATE INDEX dueAutomations ON automations (next) WHERE next IS NOT NULL;
    CREATE TABLE automationRuns (
      id TEXT PRIMARY KEY,
      automation TEXT NOT NULL REFERENCES automations (id) ON DELETE CASCADE,
      triggerKind TEXT NOT NULL,
      status TEXT NOT NULL,
      stage TEXT,
      reason TEXT,
      createdAt INTEGER NOT NULL,
      startedAt INTEGER,
      finishedAt INTEGER,
      boardId TEXT,
      boardTitle TEXT,
      itemIds TEXT NOT NULL DEFAULT '[]',
      thenStatus TEXT,
      thenReason TEXT,
      mayHaveArrived INTEGER NOT NULL DEFAULT 0,
      thenRef TEXT,
      credits INTEGER NOT NULL DEFAULT 0,
      cause TEXT NOT NULL,
      made TEXT,
      picture BLOB,
      claim TEXT,
      lease INTEGER NOT NULL DEFAULT 0,
      tries INTEGER NOT NULL DEFAULT 0
    );
    CREATE INDEX runsOfAutomation ON automationRuns (automation);
    CREATE INDEX runsUnderWay ON automationRuns (status) WHERE status IN ('queued', 'running') OR thenStatus = 'sending';
    CREATE TABLE automationTemplates (
      id TEXT PRIMARY KEY,
      company TEXT NOT NULL REFERENCES companies (id) ON DELETE CASCADE,
      -- Also shown to everybody
      isPublic INTEGER NOT NULL,
      creator TEXT COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE SET NULL,
      createDate INTEGER NOT NULL,
      record TEXT NOT NULL
    );`,
  'apps that are signed in to': `
    CREATE TABLE appConnections (
      username ${userColumn},
      app TEXT NOT NULL,
      since INTEGER NOT NULL,
      isExpired INTEGER NOT NULL DEFAULT 0,
      PRIMARY KEY (username, app)
    );
    -- Up to where an automation knows what has happened in its app
    CREATE TABLE automationWatches (
      automation TEXT PRIMARY KEY REFERENCES automations (id) ON DELETE CASCADE,
      trigger TEXT NOT NULL,
      place TEXT NOT NULL
    );`,
};
