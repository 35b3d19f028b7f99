import { mkdirSync, readdirSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { isRecord } from '#contract/plain-data.ts';
import { isVersionString } from '#contract/versions.ts';
import { isDir, isFile, readJSON, rmrf, writeJSON } from './disk.ts';
import { isDigest, KINDS, type PackKind } from './ota-core.ts';

/** Lies in the application folder of a released shell, and at the top of every code pack. */
export const PACK_META_FILE = 'ota.json';
export const COMPLETE_MARKER = '.complete';
/** An installed code pack keeps the manifest that it came with. */
export const MANIFEST_FILE = '.manifest.json';

/** Null stands for the shell's own. */
export type PackVersions = Record<PackKind, string | null>;

export interface StoreState {
  active: PackVersions;
  /** Installed, and waiting for the next start. */
  pending: PackVersions;
  previous: PackVersions;
  /** Never used again. */
  bad: Record<PackKind, string[]>;
  /** How often the active code was started without ever showing a page; null once it has. */
  boot: { starts: number } | null;
  shellVersion: string;
  lastCheck: number;
}

/** What the shell itself carries. */
export type Builtin = { minShell: string } & Record<PackKind, { version: string; hash: string | null }>;

export const installedPackFolder = (dataDir: string, kind: PackKind, name: string): string => join(dataDir, 'packs', kind, name);

export const downloadsFolder = (dataDir: string): string => join(dataDir, 'downloads');

export const shellImagesDirName = (shellVersion: string): string => `shell-${shellVersion}`;

export const packIsComplete = (folder: string): boolean => isFile(join(folder, COMPLETE_MARKER));

/** The folder appears whole or not at all. */
export async function fillFolder<Result>(folder: string, fill: (temporary: string) => Promise<Result>): Promise<Result> {
  const temporary = `${folder}.tmp`;
  try {
    rmrf(temporary);
    mkdirSync(temporary, { recursive: true });
    const result = await fill(temporary);
    writeFileSync(join(temporary, COMPLETE_MARKER), new Date().toISOString());
    removePack(folder);
    renameSync(temporary, folder);
    return result;
  } finally {
    rmrf(temporary);
  }
}

/** Reads which versions the application was built with. Without a description, as in a checkout, everything has the shell's version. */
export function readBuiltin(appDir: string, shellVersion: string): Builtin {
  const description = recordOf(readJSON(join(appDir, PACK_META_FILE)));
  const read = (member: unknown) => {
    const { version, hash } = typeof member === 'string' ? { version: member, hash: null } : recordOf(member);
    return { version: isVersionString(version) ? version : shellVersion, hash: isDigest(hash) ? hash : null };
  };
  const { minShell, code, images } = description;
  return { minShell: isVersionString(minShell) ? minShell : '', code: read(code), images: read(images) };
}

export function defaultState(shellVersion: string): StoreState {
  return normalizeState({ shellVersion }, shellVersion);
}

export function normalizeState(state: unknown, shellVersion: string): StoreState {
  if (!isRecord(state)) return defaultState(shellVersion);
  const perKind = <Value>(member: unknown, read: (value: unknown) => Value) => {
    const { code, images } = recordOf(member);
    return { code: read(code), images: read(images) };
  };
  const version = (value: unknown) => (isVersionString(value) ? value : null);
  return {
    ...state,
    active: perKind(state.active, version),
    pending: perKind(state.pending, version),
    previous: perKind(state.previous, version),
    bad: perKind(state.bad, (value) => (Array.isArray(value) ? value : [])),
    boot: isRecord(state.boot) ? { starts: Number(state.boot.starts) || 0 } : null,
    shellVersion: typeof state.shellVersion === 'string' ? state.shellVersion : '',
    lastCheck: typeof state.lastCheck === 'number' ? state.lastCheck : 0,
  };
}

export const readState = (dataDir: string, shellVersion: string): StoreState => normalizeState(readJSON(stateFile(dataDir)), shellVersion);

export const writeState = (dataDir: string, state: StoreState): void => writeJSON(stateFile(dataDir), state);

/** Reads, changes and writes in one go, so that no other change is lost in between. */
export function changeState<Result>(dataDir: string, shellVersion: string, change: (state: StoreState) => Result): Result {
  const state = readState(dataDir, shellVersion);
  const before = JSON.stringify(state);
  const result = change(state);
  if (JSON.stringify(state) !== before) writeState(dataDir, state);
  return result;
}

/** Gives up the active packs for good, and answers them as "code 1.2". What fails to load is never the images' fault. */
export function revertActive(dataDir: string, shellVersion: string, kinds: PackKind[] = ['code']): string[] {
  return changeState(dataDir, shellVersion, (state) => {
    state.boot = null;
    return kinds.flatMap((kind) => {
      const [failed, previous] = [state.active[kind], state.previous[kind]];
      if (!failed) return [];
      state.bad[kind].push(failed);
      state.active[kind] = previous && !state.bad[kind].includes(previous) ? previous : null;
      state.previous[kind] = null;
      return [`${kind} ${failed}`];
    });
  });
}

/** Answers what it removed, as "code/1.2". Half-filled folders go too: it must not run beside `fillFolder`. */
export function garbageCollect(
  dataDir: string,
  shellVersion: string,
  log?: (...words: string[]) => void,
  running?: Partial<PackVersions>,
): string[] {
  const { active, pending, previous } = readState(dataDir, shellVersion);
  const removed = KINDS.flatMap((kind) => {
    const kept = [active[kind], pending[kind], previous[kind], running?.[kind], kind === 'images' && shellImagesDirName(shellVersion)];
    const stale = namesIn(installedPackFolder(dataDir, kind, '')).filter((name) => !kept.includes(name));
    for (const name of stale) removePack(installedPackFolder(dataDir, kind, name));
    return stale.map((name) => `${kind}/${name}`);
  });
  for (const name of namesIn(downloadsFolder(dataDir))) rmrf(join(downloadsFolder(dataDir), name));
  if (removed.length) log?.('removed', removed.join(', '));
  return removed;
}

/** The marker goes first: what a kill leaves of the folder must not count as complete. */
function removePack(folder: string): void {
  if (packIsComplete(folder)) rmrf(join(folder, COMPLETE_MARKER));
  rmrf(folder);
}

const stateFile = (dataDir: string) => join(dataDir, 'state.json');

const namesIn = (folder: string) => (isDir(folder) ? readdirSync(folder) : []);

const recordOf = (value: unknown) => (isRecord(value) ? value : {});
