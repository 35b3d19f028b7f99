import { joinUnfinished } from '#common/unfinished.ts';
import { isRecord } from '#contract/plain-data.ts';
import { parseArtifact } from '#contract/powerups/artifact/record.ts';
import {
  compareStateVersions,
  type Delta,
  isAlike,
  lastCount,
  mergeSnapshots,
  type SharedState,
  type StateSnapshot,
  type StateVersions,
  type Version,
} from '#contract/powerups/artifact/state.ts';

/** The longest state that the people who use an application may share, in letters of its JSON. */
export const MAX_STATE_BYTES = 400_000;
/** The least time between two messages to the others, in milliseconds. */
export const LIVE_GAP_MS = 60;
/** How long after a live write by hand the state is stored, in milliseconds. */
export const LIVE_SAVE_MS = 3000;
/** A burst of writes is one undo step. */
const burst = 300;

/** The component that stores the state of an application, and passes it on. */
export interface StateOwner {
  readonly isReadonly: boolean;
  /** Stores what is new. `undoable` names the keys that are one undo step of the user's; nothing else can be undone here. */
  storeState(state: StateSnapshot, undoable: ReadonlySet<string>): void;
  /** Tells the same application in the windows of others. */
  sendLive(delta: Delta): void;
  /** The application has to draw another state. */
  showState(state: SharedState): void;
  refuse(sentence: string): void;
}

/**
 * What the people who use an application share, as this window knows it. Writes go to the others at once and are stored in bursts; what
 * comes from others, from an undo or from the AI is merged key by key, so that the newest write of each stands in all windows.
 */
export class LiveState {
  private held: StateSnapshot | undefined;
  private readonly writer = crypto.randomUUID().slice(0, 8);
  private count = 0;
  /** Keys that this window has written since it last stored them, and whether they are part of an undo step. */
  private readonly unsaved = new Map<string, boolean>();
  private saving: { readonly timer: number; readonly due: number } | undefined;
  /** Ends when nothing waits to be stored. */
  private waiting: AbortController | undefined;
  /** Keys that the others have not heard of yet. */
  private readonly unsent = new Set<string>();
  private sending = 0;
  private lastSent = Number.NEGATIVE_INFINITY;

  constructor(private readonly owner: StateOwner) {}

  get state(): SharedState {
    return this.held?.state ?? {};
  }

  get hasUnsaved(): boolean {
    return this.unsaved.size > 0;
  }

  /** Takes over a stored record: the first as it is, and of later ones what is newer. */
  applyData(text: string): void {
    const record = text ? parseArtifact(text) : undefined;
    if (text && !record) console.error('Error parsing artifact data:', text.slice(0, 200));
    if (!record) return;
    const { state, stateVers } = record;
    this.applySnapshot({ state, ...(stateVers && { stateVers }) });
  }

  private applySnapshot(stored: StateSnapshot): void {
    const { held } = this;
    this.seeClock(stored.stateVers);
    if (!held) this.held = stored;
    else if (stored.stateVers) this.take(mergeSnapshots(held, stored));
    else {
      // A window that keeps no versions has replaced all of the state; what was written here since is laid over that.
      const own = Object.fromEntries([...this.unsent].map((key) => [key, held.state[key]]));
      this.take({ state: { ...stored.state, ...own }, stateVers: {} });
    }
  }

  /** Writes some keys for the application. `isByHand` says that a person is at work in it. */
  write(patch: unknown, { undoable = true, isByHand = false } = {}): void {
    if (this.owner.isReadonly || !isRecord(patch)) return;
    const state = { ...this.state, ...patch };
    const size = sizeOf(state);
    if (size === undefined) return;
    if (size > MAX_STATE_BYTES) {
      this.owner.refuse('This artifact tried to store too much data; the change was rejected.');
      this.owner.showState(this.state);
      return;
    }
    const keys = Object.keys(patch);
    const versions = keys.map((key) => [key, this.stamp(!undoable)] as const);
    this.held = { state, stateVers: { ...this.held?.stateVers, ...Object.fromEntries(versions) } };
    for (const key of keys) {
      this.unsaved.set(key, undoable || this.unsaved.get(key) === true);
      this.unsent.add(key);
    }
    this.sendSoon();
    if (undoable) this.saveIn(burst);
    else if (isByHand) this.saveIn(LIVE_SAVE_MS);
  }

  /** What a co-editor has just written. */
  applyLiveDelta(delta: unknown): void {
    const { p, v, d } = Object(delta) as { readonly [Part in keyof Delta]?: unknown };
    const values = Object(p) as SharedState;
    const versions = Object.fromEntries(Object.entries(Object(v)).filter(([, version]) => isVersion(version))) as StateVersions;
    this.seeClock(versions);
    const { state, stateVers = {} } = this.held ?? { state: {} };
    const isNewer = (key: string) => compareStateVersions(versions[key], stateVers[key]) > 0;
    const written = Object.keys(values).filter(isNewer);
    const deleted = (Array.isArray(d) ? d.map(String) : []).filter(isNewer);
    if (!this.held || written.length + deleted.length === 0) return;
    const next = { ...state, ...Object.fromEntries(written.map((key) => [key, values[key]])) };
    for (const key of deleted) delete next[key];
    const news = [...written, ...deleted].map((key) => [key, versions[key]]);
    this.take({ state: next, stateVers: { ...stateVers, ...Object.fromEntries(news) } });
  }

  /** Stores at once what still waits, as before an undo and when the application closes. */
  store(): void {
    clearTimeout(this.saving?.timer);
    this.saving = undefined;
    this.waiting?.abort();
    this.waiting = undefined;
    if (!this.held || !this.hasUnsaved) return;
    const undoable = new Set([...this.unsaved].flatMap(([key, isStep]) => (isStep ? [key] : [])));
    this.unsaved.clear();
    this.owner.storeState(this.held, undoable);
  }

  /** Stores what still waits, and leaves nothing to do. */
  close(): void {
    this.send();
    this.store();
  }

  private take(next: StateSnapshot): void {
    const hasChanged = !isAlike(next.state, this.state);
    this.held = next;
    if (hasChanged) this.owner.showState(next.state);
  }

  private stamp(isLive: boolean): Version {
    return [++this.count, this.writer, isLive ? 1 : 0];
  }

  /** What is written from now on comes after all that was seen. */
  private seeClock(versions: StateVersions | undefined): void {
    this.count = Math.max(this.count, lastCount(versions));
  }

  private saveIn(time: number): void {
    const due = performance.now() + time;
    if (this.saving && this.saving.due <= due) return;
    if (!this.waiting) {
      this.waiting = new AbortController();
      joinUnfinished({ store: () => this.store() }, this.waiting.signal);
    }
    clearTimeout(this.saving?.timer);
    this.saving = { due, timer: window.setTimeout(() => this.store(), time) };
  }

  private sendSoon(): void {
    if (this.sending) return;
    const left = this.lastSent + LIVE_GAP_MS - performance.now();
    if (left <= 0) this.send();
    else this.sending = window.setTimeout(() => this.send(), left);
  }

  private send(): void {
    clearTimeout(this.sending);
    this.sending = 0;
    const keys = [...this.unsent];
    this.unsent.clear();
    if (keys.length === 0) return;
    this.lastSent = performance.now();
    const { state, stateVers = {} } = this.held ?? { state: {} };
    const [written, deleted] = [keys.filter((key) => Object.hasOwn(state, key)), keys.filter((key) => !Object.hasOwn(state, key))];
    const versions = keys.flatMap((key) => (stateVers[key] ? [[key, stateVers[key]] as const] : []));
    this.owner.sendLive({ p: Object.fromEntries(written.map((key) => [key, state[key]])), v: Object.fromEntries(versions), d: deleted });
  }
}

/** Nothing for what cannot be written as JSON. */
function sizeOf(state: SharedState): number | undefined {
  try {
    return JSON.stringify(state).length;
  } catch {
    return undefined;
  }
}

const isVersion = (version: unknown): version is Version =>
  Array.isArray(version) && Number.isFinite(version[0]) && typeof version[1] === 'string';
