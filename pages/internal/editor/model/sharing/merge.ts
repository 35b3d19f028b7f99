import { mergePlainWords, mergeWords } from '#common/utils/merge-words.ts';
import { mergeArtifacts } from '#contract/powerups/artifact/record.ts';
import type { Act } from '#contract/rooms/acts.ts';
import type { Change } from '#contract/rooms/changes.ts';
import { mergeRule } from '#contract/rooms/room.ts';
import type { Owner } from '../PropertyStore.ts';
import type { QZ_Component } from '../QZ_Component.ts';
import { isSame } from '../values.ts';
import { finish, finishInTurns, type InSteps, onceInSteps } from './in-steps.ts';
import { mergeDocuments } from './merge-documents.ts';
import { mergeTables } from './merge-tables.ts';
import { movableKey, putItemsBack, takeItemsOut } from './moving-items.ts';
import { applyPatch, type Difference, noteTold, type Patch, patchBetween, writePatch } from './patch.ts';
import { backBetween, goBack } from './way-back.ts';

type PropertyChange = Change<'propSingle' | 'propArray' | 'propObject'>;

/** Whether a property is a text that several people can change at once: one of words, or of JSON that the kind lists in `mergedTexts`. */
export const isMerged = (owner: Owner, name: string): boolean =>
  isWords(owner, name) || ('mergedTexts' in owner && owner.mergedTexts?.includes(name) === true);

/** A component with a property that holds a whole document, in which several people may write. It is named by what they write there. */
export interface WrittenTogether {
  /** The source of the document, such as markdown. */
  readonly writtenText?: string;
  /** Rich text, in the form of `contract/powerups/rich-text.ts`. */
  readonly richText?: string;
  /** The record of an application, whose state has a version for each key. */
  readonly versionedText?: string;
}

/** Whether a property holds words, which have a merger of their own: the text, the title or the name of a component. */
export const isWords = (owner: Owner & WrittenTogether, name: string): boolean =>
  'NAME' in owner &&
  (/^(?:text|title|compname)$/.test(name) || [owner.plainText, owner.writtenText, owner.richText, owner.versionedText].includes(name));

/**
 * The patch of a text that others may show otherwise. Windows that merge by this rule have come to it already, and it changes nothing there;
 * any other knows no merger of this name, and takes the whole text.
 */
export const settledPatch = JSON.stringify({ words: [0, 0, ''], merger: `settled by rule ${mergeRule}` });

/** How what several people write comes together. A patch names the way that its kind wants. */
const mergers = { markup: mergeWords, plain: mergePlainWords, table: mergeTables, document: mergeDocuments, versioned: mergeArtifacts };
type Merger = keyof typeof mergers;

function mergerOf(owner: Owner & WrittenTogether, name: string): Merger {
  if ('CHART' in owner && name === 'text') return 'table';
  if ('NAME' in owner && name === owner.richText) return 'document';
  if ('NAME' in owner && name === owner.versionedText) return 'versioned';
  return 'NAME' in owner && name === owner.writtenText ? 'plain' : 'markup';
}

/** `current` with what was changed from `base` to `changed`; on the same field `changed` wins. So it does where a text is no JSON. */
export function mergeTexts(
  base: string,
  changed: string,
  current: string,
  sets?: readonly string[],
  form: MergedForm = plainForm,
  isUndo = false,
): string {
  return current === base ? changed : patchedText(current, finish(patchingBetween(base, changed, sets, form, isUndo)), changed, form);
}

/** `mergeTexts` for a property of this component, in the way that its kind wants. Of words that were replaced since, an undo brings none back. */
export function mergeProperty(owner: Owner, name: string, base: string, changed: string, current: string, isUndo = false): string {
  return isWords(owner, name)
    ? mergers[mergerOf(owner, name)](base, changed, current, isUndo)
    : mergeTexts(base, changed, current, setsOf(owner), formOf(owner, name), isUndo);
}

/** What takes a small change out of a long text again; nothing where that takes the text before it. */
export function* wayBackIn(owner: Owner, name: string, before: string, after: string): InSteps<string | undefined> {
  const form = formOf(owner, name);
  if (!before || !form.part?.difference(after, before)) return undefined;
  yield;
  return yield* patchingBetween(after, before, setsOf(owner), form, true);
}

/** Whether a step has changed so much of a long text that the window had better answer before it is compared. */
export const isLongStep = (owner: Owner, name: string, before: string, after: string): boolean =>
  !isWords(owner, name) && 'partlyRead' in owner && owner.partlyRead?.isLongStep?.(before, after) === true;

export const goingBackIn = (owner: Owner, name: string, back: string, current: string): InSteps<string> =>
  patchingText(current, back, current, formOf(owner, name));

/** The keys under which the kind keeps lists of texts that are merged too. */
export const setsOf = (owner: Owner): readonly string[] | undefined => ('mergedSets' in owner ? owner.mergedSets : undefined);

/** How a merged text is compared with others. */
interface MergedForm {
  /** What it holds; nothing for what is no JSON. */
  readonly read: (text: unknown) => unknown;
  /** What is stored of that, where it was `before`. */
  readonly store: (value: unknown, before: unknown) => unknown;
  /** What an empty one was before it became this text. */
  readonly first?: (after: string) => string | undefined;
  readonly part?: PartlyRead | undefined;
  readonly seen?: SeenByWriters | undefined;
}

/** For a document whose parts others may give another form meanwhile, as fields of a table another type. */
export interface SeenByWriters {
  /** What goes along with a patch: how its writer saw these parts. */
  tell(before: unknown, after: unknown, patch: Patch, isUndo: boolean): InSteps<object | undefined>;
  apply(value: unknown, patch: Patch, told: object): unknown;
}

/** A text that is too long to be read for each small change. Where these answer nothing, it is. Patches come as they are sent. */
export interface PartlyRead {
  /** What two of them hold where they differ. */
  difference(before: string, after: string): Difference | undefined;
  patched(text: string, patch: string): InSteps<string | undefined>;
  /** What an undo of the same moment leads back to. Others may come to other letters, so it tells nothing of what suffices for them. */
  recalled(text: string, patch: string): string | undefined;
  /** Whether so much has changed between two of them that what follows from it is better found in a task of its own. */
  isLongStep?(before: string, after: string): boolean;
  /** Whether the text has to go along with its patch, as where the service looks into it, which knows no patches. */
  needsWhole?(text: string, patch: string): boolean;
}

const plainForm: MergedForm = { read: readMergedJSON, store: (value) => value };

/** How a property is read for merging: a kind whose items may lack ids gives them some. */
function formOf(owner: Owner, name: string): MergedForm {
  if (!('NAME' in owner)) return plainForm;
  const first = (after: string) => owner.firstText?.(name, after);
  if (!owner.withIds) return { ...plainForm, first };
  return {
    read: (text) => owner.withIds?.(readMergedJSON(text)),
    store: (value, before) => (owner.withoutIds ? owner.withoutIds(value, before) : value),
    first,
    part: owner.partlyRead,
    seen: owner.seenByWriters,
  };
}

/** The text that each change was made to, or last applied to. */
const bases = new WeakMap<PropertyChange, unknown>();

/** The text to which a change of this window was made; nothing for one of an earlier window. */
export const baseOf = (change: PropertyChange): unknown => bases.get(change);

/** The records of which something is still to be found, as a patch: that is done in later tasks. */
const unread = new WeakMap<Change, readonly (() => unknown)[]>();

/** Leaves these to be done before the record is sent. Whoever reads it sooner finds at once what it lacks. */
export function leaveSteps<Left extends Change>(change: Left, steps: readonly (() => unknown)[]): Left {
  unread.set(change, steps);
  return change;
}

/** What is left to find for a record before it is sent, each in a task of its own or in several; nothing for most. */
export const stepsLeft = (change: Change): readonly (() => unknown)[] => unread.get(change) ?? [];

/** The record of a new text. It holds the whole text, as other versions expect, and beside it what has changed, which may suffice. */
export function withPatch(change: PropertyChange, before: unknown, owner: Owner): PropertyChange {
  const patching = onceInSteps(() => patchOf(change, before, owner));
  const whether = onceInSteps(() => patchSuffices(change, before, owner, patching.find()));
  if (isLongStep(owner, change.propName, String(before), String(change.propValue))) {
    const record = Object.defineProperties(
      { ...change },
      { patch: { enumerable: true, get: patching.find }, patchSuffices: { enumerable: true, get: whether.find } },
    );
    const compare = () => 'partlyRead' in owner && owner.partlyRead?.difference(String(before), String(change.propValue));
    bases.set(record, before);
    return leaveSteps(record, [compare, patching.findInTurns, whether.findInTurns]);
  }
  const patch = patching.find();
  const record = patch === undefined ? change : { ...change, patch, ...(whether.find() && { patchSuffices: true }) };
  bases.set(record, before);
  return record;
}

function* patchOf(change: PropertyChange, before: unknown, owner: Owner): InSteps<string | undefined> {
  const { propName: name, propValue: after } = change;
  if (isWords(owner, name)) return wordsPatch(before, after, mergerOf(owner, name));
  return yield* patchingBetween(before, after, setsOf(owner), formOf(owner, name), 'action' in change && Boolean(change.action));
}

function* patchSuffices(change: PropertyChange, before: unknown, owner: Owner, patch: string | undefined): InSteps<true | undefined> {
  const part = 'partlyRead' in owner ? owner.partlyRead : undefined;
  // The first text of all takes the place of an empty one as a whole.
  if (!part || patch === undefined || before === '' || part.needsWhole?.(String(before), patch)) return undefined;
  try {
    return (yield* part.patched(String(before), patch)) === change.propValue || undefined;
  } catch {
    // So it takes the place of one that cannot be read.
    return undefined;
  }
}

/** The record of a text that an act has made of `before`. */
export function withAct(change: Change<'propSingle'>, before: string, act: Act): PropertyChange {
  const record = { ...change, act };
  bases.set(record, before);
  return record;
}

export const actOf = (change: Change): Act | undefined => (change.type === 'propSingle' ? change.act : undefined);

/** The value of a property after a change. Of an act the whole text is never believed: anybody may send one. */
export function valueAfter(component: QZ_Component, change: PropertyChange, value: unknown): unknown {
  bases.set(change, value);
  const act = actOf(change);
  if (act) return component.textAfter?.(change.propName, String(value), act) ?? value;
  const known = workedOut.get(change);
  if (known && known.before === value) return known.after;
  const steps = patchingBy(component, change, value);
  return steps ? finish(steps) : change.propValue;
}

/** Nothing for a change without a patch. */
function patchingBy(component: QZ_Component, change: PropertyChange, value: unknown): InSteps<string> | undefined {
  const patch = change.type === 'propSingle' ? change.patch : undefined;
  if (patch === undefined) return undefined;
  // Where a patch suffices, it comes without the whole text. If others have taken back the first edit meanwhile, it goes into an empty document.
  const isShort = change.type === 'propSingle' && change.patchSuffices;
  const current = (isShort && value === '' && component.firstText?.(change.propName, '')) || value;
  // The window that has written it has the whole text, too, and comes to the same letters as all others.
  const whole = isShort ? current : (change.propValue ?? current);
  return patchingText(current, patch, String(whole), formOf(component, change.propName));
}

/** What changes of others make of a long text, as far as it was worked out before they are shown. */
const workedOut = new WeakMap<PropertyChange, { readonly before: unknown; readonly after: string }>();

/**
 * Works out a co-editor's change to a long text while the window answers. `valueAfterCrossing` has it at hand then, also where the user has
 * written in that text meanwhile: that is done again after it.
 */
export async function workOut(
  component: QZ_Component,
  change: PropertyChange,
  own: readonly PropertyChange[],
  value: unknown,
): Promise<void> {
  if (!component.partlyRead || isWords(component, change.propName)) return;
  let before = agreedBefore(own, value);
  for (const each of [change, ...own]) {
    for (const find of stepsLeft(each)) await find();
    const steps = actOf(each) ? undefined : patchingBy(component, each, before);
    if (!steps) return;
    const after = await finishInTurns(steps);
    workedOut.set(each, { before, after });
    before = after;
  }
}

/** The value after a co-editor's change that comes before `own`, the changes of this window that `value` already shows. */
export function valueAfterCrossing(
  component: QZ_Component,
  change: PropertyChange,
  own: readonly PropertyChange[],
  value: unknown,
): unknown {
  return [change, ...own].reduce((value, each) => valueAfter(component, each, value), agreedBefore(own, value));
}

/** The text before `own`, the changes that others do not have yet. */
function agreedBefore([first]: readonly PropertyChange[], value: unknown): unknown {
  return first && bases.has(first) ? bases.get(first) : value;
}

/** The value without a change of this window that was refused; `later` are those that it has made since. */
export function valueWithout(component: QZ_Component, refused: PropertyChange, later: readonly PropertyChange[]): unknown {
  return later.reduce((value, each) => valueAfter(component, each, value), bases.get(refused));
}

/** The last texts with their values, which nobody may change: a large document is not parsed again for each small edit. */
const recent: { readonly text: string; readonly value: unknown }[] = [];

/** Power-ups keep their documents URI-encoded. */
const isEncoded = (text: string) => text.startsWith('%');

/** Parses JSON and remembers it for the next time; undefined for what is no JSON. */
export function readMergedJSON(text: unknown): unknown {
  if (typeof text !== 'string') return undefined;
  const known = recent.find((each) => each.text === text);
  if (known) return known.value;
  try {
    const value: unknown = JSON.parse(isEncoded(text) ? decodeURIComponent(text) : text);
    writeMergedJSON(value, text);
    return value;
  } catch {
    return undefined;
  }
}

/** Writes a value as JSON, or takes the text that the caller has already, and remembers it for the next reading. */
export function writeMergedJSON(value: unknown, text = JSON.stringify(value)): string {
  recent.unshift({ text, value });
  recent.splice(4);
  return text;
}

/** The patch of a text of words: what they were before is enough. */
function wordsPatch(before: unknown, after: unknown, merger: Merger): string | undefined {
  if (typeof before !== 'string' || typeof after !== 'string') return undefined;
  return JSON.stringify({ words: backBetween(before, after), merger });
}

function* patchingBetween(
  before: unknown,
  after: unknown,
  sets: readonly string[] | undefined,
  { read, first, part, seen }: MergedForm,
  isUndo = false,
): InSteps<string | undefined> {
  const difference = before && after ? part?.difference(String(before), String(after)) : undefined;
  if (difference && !seen) return writePatch(difference, sets, isUndo) ?? '{"keys":[]}';
  if (difference) {
    const patch = patchBetween(...difference, sets, '', isUndo) ?? { keys: [] };
    yield;
    const told = seen && (yield* seen.tell(...difference, patch, isUndo));
    yield;
    return noteTold(difference, JSON.stringify({ ...patch, seen: told }));
  }
  // A first edit is one of the empty document, so that others can begin at the same time.
  const [old, now] = [read((before === '' && first?.(String(after))) || before), read(after)];
  const moving = movableKey(sets);
  // The first edit of all has made the document, and its undo takes that away.
  if (isUndo && after === '' && old !== undefined && now === undefined)
    return JSON.stringify({ gone: old, key: '', sets: sets ?? [], moving });
  if (old === undefined || now === undefined) return undefined;
  const [from, to] = moving ? [takeItemsOut(old, moving), takeItemsOut(now, moving)] : [old, now];
  const patch = patchBetween(from, to, sets, '', isUndo) ?? { keys: [] };
  const told = seen && (yield* seen.tell(old, now, patch, isUndo));
  return JSON.stringify({ ...patch, seen: told, moving, ...(before === '' && { isFirst: true }) });
}

const patchedText = (text: unknown, patch: string | undefined, whole: string, form: MergedForm): string =>
  finish(patchingText(text, patch, whole, form));

function* patchingText(
  text: unknown,
  patch: string | undefined,
  whole: string,
  { read, store, first, part, seen }: MergedForm,
): InSteps<string> {
  if (patch === undefined) return whole;
  if (patch === settledPatch) return String(text);
  const settled = (partly: string | undefined): string | undefined => {
    // Of what differs by its letters alone, all windows keep the whole text.
    const difference = partly === undefined || partly === whole ? undefined : part?.difference(partly, whole);
    return difference ? (isSame(...difference) ? whole : partly) : partly === whole ? partly : undefined;
  };
  try {
    const recalled = text === '' ? undefined : settled(part?.recalled(String(text), patch));
    if (recalled !== undefined) return recalled;
    yield;
    const { words, merger, moving, isFirst, seen: told, ...change } = JSON.parse(patch);
    if (words) return mergers[merger as Merger](goBack(whole, words), whole, String(text));
    // If others have only begun, and written nothing yet, this beginning takes the place of theirs.
    if (text === '' || (isFirst && first?.(String(text)) === text)) return whole;
    yield;
    const found = part && (yield* part.patched(String(text), patch));
    if (found !== undefined) yield;
    const partly = settled(found);
    if (partly !== undefined) return partly;
    const value = read(text);
    if (value === undefined) return whole;
    yield;
    if ('gone' in change) {
      if (JSON.stringify(value) === JSON.stringify(change.gone)) return whole;
      // If it cannot be told what others have made of the document, all of it stays.
      if (moving || applyPatch(value, change) === undefined) return String(text);
    }
    const next = moving
      ? putItemsBack(applyPatch(takeItemsOut(value, moving), change), moving, value, read(whole))
      : told && seen
        ? seen.apply(value, change, told)
        : applyPatch(value, change);
    yield;
    const stored = store(next, value);
    const written = isEncoded(whole || String(text))
      ? writeMergedJSON(stored, encodeURIComponent(JSON.stringify(stored)))
      : writeMergedJSON(stored);
    // A merge that changes nothing keeps the text to the letter, so that all windows store the same.
    return written === whole || isSame(next, read(whole)) ? whole : written;
  } catch {
    return whole;
  }
}
