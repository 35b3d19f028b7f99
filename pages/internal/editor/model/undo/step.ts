import type { Owner, PropertyStore } from '../PropertyStore.ts';
import { writeBrought } from '../sharing/bringing.ts';
import { isMerged } from '../sharing/merge.ts';
import { isSame } from '../values.ts';
import { followEdit } from './follow-edit.ts';
import { QZ_PropUndo } from './QZ_PropUndo.ts';
import type { QZ_UndoDAO } from './QZ_UndoDAO.ts';

/** The edit or replay under way. All that is recorded meanwhile will be undone together. */
class Step {
  readonly entries: QZ_UndoDAO[] = [];
  /** The stores whose first value of a property is remembered, by its name. */
  readonly noted = new Map<string, Set<PropertyStore>>();
}

/** Adds to a step what follows from its entries so far. */
type Follow = (entries: readonly QZ_UndoDAO[]) => void;

let step: Step | null = null;

/** Properties with the values they had before a preview. */
let previewed: QZ_PropUndo[] = [];

/** Runs `work` and hands the entries that undo it to `finish`, also when it fails half-way. Work inside other work joins it. */
export function gather(work: () => void, finish: (entries: QZ_UndoDAO[]) => void, followers: readonly Follow[] = []): void {
  if (step) {
    work();
    return;
  }
  writeBrought();
  endPreview();
  const own = new Step();
  step = own;
  try {
    work();
    for (const follow of followers) follow(own.entries);
  } finally {
    step = null;
    finish(own.entries.filter(hasChanged).map(withWritten));
  }
}

/** Shows what `work` assigns until the next step or preview begins; only then do the components have their own values again. */
export function previewStep(work: () => void): void {
  const keep = (entries: QZ_UndoDAO[]) => {
    previewed = entries.filter((entry) => entry instanceof QZ_PropUndo);
  };
  gather(work, keep, [followEdit]);
}

/** A value that some work gives to a property, and the one that it has. */
export interface Found {
  readonly obj: Owner;
  readonly name: string;
  readonly before: unknown;
  readonly after: unknown;
}

/** Finds out what `work` would change: all is as before again. */
export function tryOut(work: () => void): Found[] {
  let found: Found[] = [];
  gather(work, (entries) => {
    const written = entries.filter((entry) => entry instanceof QZ_PropUndo);
    found = written.map(({ obj, name, val }) => ({ obj, name, before: val, after: obj.e2xml.settings.properties[name] }));
    for (const { obj, name, before } of found) obj.e2xml.setProperty(name, before);
  });
  return found;
}

export function endPreview(): void {
  for (const { obj, name, val } of previewed) obj.e2xml.setProperty(name, val);
  previewed = [];
}

export const isPreviewing = (): boolean => previewed.length > 0;

/** Runs `work` with the values that are recorded; what a preview shows is there again afterwards. */
export function withoutPreview<Result>(work: () => Result): Result {
  const shown = previewed.map(({ obj, name }) => obj.e2xml.settings.properties[name]);
  for (const { obj, name, val } of previewed) obj.e2xml.setProperty(name, val);
  try {
    return work();
  } finally {
    for (const [index, { obj, name }] of previewed.entries()) obj.e2xml.setProperty(name, shown[index]);
  }
}

/** A co-editor's value for a property whose preview shows: it is there when the preview ends. False when the property has no preview. */
export function changeBelowPreview(obj: Owner | null, name: string, value: unknown): boolean {
  const index = previewed.findIndex((entry) => entry.obj === obj && entry.name === name);
  if (!obj || index === -1) return false;
  previewed[index] = new QZ_PropUndo(obj, name, value);
  return true;
}

/** The value that a property has apart from a preview. */
export function valueBelowPreview(obj: Owner, name: string): unknown {
  return previewed.find((entry) => entry.obj === obj && entry.name === name)?.val ?? obj.e2xml.settings.properties[name];
}

/** Whether an edit of this window, or a replay, is under way. Edits by others do not count. */
export const isStepUnderWay = (): boolean => step !== null;

/** Adds an entry to the step under way, if there is one. */
export function joinStep(entry: QZ_UndoDAO): boolean {
  step?.entries.push(entry);
  return step !== null;
}

/** Remembers the first value that a property had in the step under way. A component that is still being made has none to go back to. */
export function noteProperty(store: PropertyStore, name: string, value: unknown): void {
  if (!step || store.current !== store) return;
  const stores = step.noted.get(name) ?? new Set();
  if (stores.has(store)) return;
  step.noted.set(name, stores.add(store));
  step.entries.push(new QZ_PropUndo(store.owner, name, value));
}

function hasChanged(entry: QZ_UndoDAO): boolean {
  return !(entry instanceof QZ_PropUndo) || !isSame(entry.obj.e2xml.settings.properties[entry.name], entry.val);
}

function withWritten(entry: QZ_UndoDAO): QZ_UndoDAO {
  if (!(entry instanceof QZ_PropUndo) || !isMerged(entry.obj, entry.name)) return entry;
  const { obj, name, val } = entry;
  return new QZ_PropUndo(obj, name, val, String(obj.e2xml.settings.properties[name]));
}
