import { existsSync, renameSync, rmSync, statSync } from 'node:fs';
import type { Copies } from './Copies.ts';
import { mendDatabase } from './mend-database.ts';

/** What users call the contents of tables; the others hold nothing that they have written. */
const subjects: Record<string, string> = {
  pages: 'pages',
  projectXML: 'pages',
  roomEdits: 'pages',
  projects: 'projects',
  projectMembers: 'members',
  spaceMembers: 'members',
  spaces: 'workspaces',
  users: 'accounts',
  files: 'pictures',
  images: 'pictures',
  comments: 'comments',
  chatMessages: 'chats',
  artifactVersions: 'applications and prototypes',
  libraryArtifacts: 'artifact library',
  libraryVersions: 'artifact library',
  automations: 'automations',
  automationRuns: 'automations',
  personas: 'personas',
  skills: 'skills',
  brandKits: 'brand kits',
  recordings: 'recordings',
  clips: 'clips',
  codeFiles: 'code',
  codeOrders: 'code',
  teamTemplates: 'templates',
  ballots: 'votes',
  workflowBoards: 'workflow boards',
  workflowItems: 'workflow boards',
  powerupValues: 'power-ups',
  documents: 'documents',
  revisions: 'revisions',
  designVersions: 'design files',
  savedComponents: 'components',
  labels: 'labels',
};

/** Puts all that can be read, and the newest sound copy where nothing can, in the place of a damaged database. Answers what to tell the user. */
export function replaceDamaged(path: string, copies: Copies): string {
  const copy = copies.newestSound();
  const unfinished = `${path}.unfinished`;
  const losses = mendDatabase(path, copy, unfinished);
  if (losses) renameSync(unfinished, finished(path));
  else rmSync(unfinished, { force: true });
  const kept = moveAside(path);
  finishReplacing(path);
  const file = `The damaged file is kept as ${kept}.`;
  if (!losses) return `Your data was damaged, nothing of it could be read, and there is no copy. ${file}`;
  const missing = [...new Set(losses.map((table) => subjects[table] ?? 'settings'))].join(', ');
  if (!missing) return `Your data was damaged and is whole again; nothing is missing. ${file}`;
  const since = copy ? `changes since ${statSync(copy).mtime.toLocaleString('en', { dateStyle: 'long', timeStyle: 'short' })}` : 'some';
  return `Your data was damaged. All that could be read is back, but ${since} may be missing in: ${missing}. ${file}`;
}

/** Ends what a replacing that was interrupted has left to do. */
export function finishReplacing(path: string): void {
  if (!existsSync(finished(path))) return;
  moveAside(path);
  renameSync(finished(path), path);
}

const finished = (path: string) => `${path}.mended`;

/** Renames a damaged database and its log, which must never meet another one. */
function moveAside(path: string): string {
  const kept = `${path}.damaged-${new Date().toISOString().replaceAll(':', '-')}`;
  for (const ending of ['', '-wal', '-shm']) if (existsSync(path + ending)) renameSync(path + ending, kept + ending);
  return kept;
}
