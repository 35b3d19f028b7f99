import { isPlainData, isRecord } from '../../plain-data.ts';
import { isAlike, mergeSnapshots, type SharedState, type StateSnapshot, type StateVersions, takeBack } from './state.ts';

/** The place where the page and the data of an application are stored. */
export interface ArtifactPointer {
  /** "library" for one that was installed from the library. */
  readonly source?: string;
  readonly libId?: string;
  /** The published version; without a `source`, the folder of one that older versions stored, which only a change makes anew. */
  readonly version?: string;
  /** Empty while there is no application. */
  readonly entry: string;
  readonly token: string;
  readonly path: string;
  readonly cid: string;
  readonly artifactCid?: string;
  readonly rev: number;
  /** 0 without data. */
  readonly dataRev: number;
  /** The token of the project's own data, where it has changed those of an installed application. */
  readonly dataToken?: string;
  readonly hasData?: boolean;
  readonly forkedFrom?: string;
}

export interface ArtifactSettings {
  readonly theme: string;
  readonly uses3d?: boolean;
}

/** What the tile of an application stores. */
export interface ArtifactRecord extends StateSnapshot {
  readonly pointer: ArtifactPointer;
  readonly settings: ArtifactSettings;
}

export const emptyArtifact: ArtifactRecord = {
  pointer: { path: '', entry: '', token: '', cid: '', rev: 0, dataRev: 0 },
  state: {},
  settings: { theme: 'light' },
};

/** What is no record reads as an empty one. */
export const readArtifact = (text: string): ArtifactRecord => parseArtifact(text) ?? emptyArtifact;

/** Older versions have stored the same text URI-encoded. Nothing for what is neither. */
export function parseArtifact(text: string): ArtifactRecord | undefined {
  for (const decode of [String, decodeURIComponent]) {
    try {
      const value: unknown = JSON.parse(decode(text));
      if (isRecord(value) && isPlainData(value)) return artifactOf(value);
    } catch {
      // The other form is tried, too.
    }
  }
  return undefined;
}

function artifactOf(value: Readonly<Record<string, unknown>>): ArtifactRecord {
  const { pointer, state, stateVers, settings } = value;
  return {
    ...value,
    pointer: { ...emptyArtifact.pointer, ...(isRecord(pointer) && (pointer as Partial<ArtifactPointer>)) },
    state: isRecord(state) ? state : {},
    ...(isRecord(stateVers) && { stateVers: stateVers as StateVersions }),
    settings: { ...emptyArtifact.settings, ...(isRecord(settings) && settings) },
  };
}

/** Alike records have the same text in all windows. */
export function writeArtifactRecord({ pointer, state, stateVers, settings, ...rest }: ArtifactRecord): string {
  const versions = stateVers && { stateVers: sorted(stateVers) };
  return JSON.stringify({
    ...sorted(rest),
    pointer: sorted({ ...pointer }),
    state: sorted(state),
    ...versions,
    settings: sorted({ ...settings }),
  });
}

const sorted = <Value>(fields: Readonly<Record<string, Value>>): Record<string, Value> =>
  Object.fromEntries(Object.entries(fields).sort(([one], [other]) => (one < other ? -1 : 1)));

/** Names this window in the versions that an undo writes. */
const undoer = crypto.randomUUID().slice(0, 8);

/**
 * Applies to `present` what was changed from `before` to `after`. Of the state each key has its newest write, so that a save which crosses
 * another one, or an answer of the AI, brings nothing old back. An undo counts as new writes.
 */
export function mergeArtifacts(before: string, after: string, present: string, isUndo = false): string {
  const [old, changed, current] = [before, after, present].map(readArtifact) as [ArtifactRecord, ArtifactRecord, ArtifactRecord];
  const part = <Name extends 'pointer' | 'settings'>(name: Name) =>
    isAlike(old[name], changed[name]) || (isUndo && !isAlike(old[name], current[name])) ? current[name] : changed[name];
  const merged = { ...current, pointer: part('pointer'), settings: part('settings') };
  return writeArtifactRecord({ ...merged, ...mergeStates(old, changed, current, isUndo) });
}

function mergeStates(old: StateSnapshot, changed: StateSnapshot, current: StateSnapshot, isUndo: boolean): StateSnapshot {
  if (isUndo) return takeBack(current, changed.state, old.state, undoer);
  if (changed.stateVers) return mergeSnapshots(current, changed);
  // A window that keeps no versions replaces all of the state.
  return isAlike(old.state, changed.state) ? current : { state: changed.state, stateVers: {} };
}

/** The path of an application's page, below the address of the service; empty when there is none. */
export function codePath({ source, libId = '', version, entry, token, path, cid, rev }: ArtifactPointer): string {
  if (source === 'library')
    return libId && version && entry && token ? `artifact-lib/${joined(libId, version, entry)}?t=${encodeURIComponent(token)}` : '';
  if (!path || !entry || !token) return '';
  const at = version ? joined(cid, version, entry) : joined(cid, entry);
  return `artifact/${at}?t=${encodeURIComponent(token)}${version ? '' : `&r=${encodeURIComponent(rev || 0)}`}`;
}

/** The path of an application's data, below the address of the service; empty when there are none. */
export function dataPath({ source, libId = '', version, token, path, cid, dataRev, dataToken, hasData }: ArtifactPointer): string {
  const own = (token: string) => `artifact/${joined(cid, 'data.json')}?t=${encodeURIComponent(token)}&r=${encodeURIComponent(dataRev)}`;
  if (source !== 'library') return path && token && !version && dataRev ? own(token) : '';
  if (dataRev && dataToken && cid) return own(dataToken);
  if (hasData === false || !libId || !version || !token) return '';
  return `artifact-lib/${joined(libId, version, 'data.json')}?t=${encodeURIComponent(token)}`;
}

const joined = (...parts: readonly string[]) => parts.map(encodeURIComponent).join('/');

export const hasApplication = ({ pointer }: ArtifactRecord): boolean => pointer.entry !== '';

/** The state with these keys taken out, as new writes. */
export function withoutKeys({ state, stateVers }: StateSnapshot, keys: readonly string[]): StateSnapshot {
  const after: SharedState = Object.fromEntries(keys.flatMap((key) => (Object.hasOwn(state, key) ? [[key, state[key]]] : [])));
  return takeBack({ state, ...(stateVers && { stateVers }) }, {}, after, undoer);
}
