import { keyName } from '../utils/key-name.ts';
import { afterPaint } from '../utils/next-frame.ts';
import { isHomelessNow, isRemnant, type KeptWork, keep, keepWhileOpen, keptHere, letGo, takeFromProject } from './drawer.ts';
import { fieldWords, fillField, isWritten, mayKeep, placeOf, show, writtenFieldOf } from './fields.ts';
import { hasGained, holdsWords } from './holds-words.ts';

/** What somebody has typed in one field, as long as nothing else has all of it. */
interface Typed {
  readonly id: string;
  readonly place: string;
  readonly name: string;
  /** What the field held before, or what has been stored of it since. */
  first: string;
  /** The text as it was seen last. */
  words: string;
  /** Letters have come since then. */
  isGoingOn: boolean;
  /** What came last was an undo: what is left of stored words is no work. */
  isUndone: boolean;
  /** The text as it is stored in the drawer, and whether its project was closed to the user by then. */
  kept?: string | undefined;
  isHomeless?: boolean;
  /** The user has done something else since the last letter. */
  isLeft: boolean;
  /** What they did, such as a press on a button, says what becomes of the words. */
  isDecided: boolean;
  /** Something has said so since the last letter. Its owner may take a while over it. */
  wasDecided: boolean;
}

/** The time after which typed words are written to the disk, in milliseconds. */
const keepTime = 1000;

/** What a click shows comes with the next frame after that, in milliseconds. */
const drawTime = 100;

const longText = 100_000;

/** No service takes longer to refuse a change, in milliseconds. */
const answerTime = 20_000;

const typed = new Map<HTMLElement, Typed>();
/** What lies in the drawer for this place, and that nobody works on now. */
const left = new Map<string, KeptWork>();
let timer = 0;
let opened: Promise<KeptWork[]> | undefined;
/** All that is on its way to the disk. */
let writing: Promise<unknown> = Promise.resolve();

/** Keeps everything that is typed in this window, in whatever field, until it is stored or given up. */
export function followTyping(lifetime: AbortSignal): void {
  const options = { capture: true, passive: true, signal: lifetime };
  const begin = (event: Event) => {
    const field = writtenFieldOf(event);
    if (field && !typed.has(field) && mayKeep(field)) join(field, fieldWords(field));
  };
  const type = (event: Event) => {
    const field = writtenFieldOf(event);
    const each = field && typed.get(field);
    if (!each) return;
    Object.assign(each, { ...newTyped, isGoingOn: true, isUndone: isUndo(event) });
    timer ||= window.setTimeout(() => void keepTyped(), keepTime);
  };
  const decide = (event: Event) => {
    // An editor that takes back words by itself tells nobody: they are gone as if its user had deleted them.
    if (isUndo(event)) type(event);
    if (typed.size === 0 || (event instanceof KeyboardEvent && event.key !== 'Enter' && event.key !== 'Escape')) return;
    look();
    for (const [field, each] of typed) {
      const isDecided = decides(event, field);
      Object.assign(each, { isLeft: true, isDecided, wasDecided: isDecided || each.wasDecided });
    }
  };
  addEventListener('beforeinput', begin, options);
  addEventListener('input', type, options);
  for (const name of ['keydown', 'pointerdown', 'click']) addEventListener(name, decide, options);
  addEventListener('focusin', giveBack, { signal: lifetime });
  addEventListener('click', () => setTimeout(() => void afterPaint().then(giveBackShown), drawTime), { signal: lifetime });
}

/** Loads what earlier windows or interruptions have left on this machine. Fields get their words back once they show. */
export function openDrawer(): Promise<KeptWork[]> {
  opened = readDrawer();
  return opened;
}

async function readDrawer(): Promise<KeptWork[]> {
  for (const kept of await keptHere()) {
    // No field waits for what the service has, too.
    if (kept.storedIn !== undefined) continue;
    // Its user may have written on while it was read.
    const isOld = [...typed.values()].some(({ id }) => id === kept.id) || Number(left.get(kept.id)?.date) > kept.date;
    if (!isOld) left.set(kept.id, kept);
  }
  const offered = [...left.values()];
  // What stood open on the page does so again, without a press.
  giveBackIn('textarea, dialog input');
  return offered.filter(({ id }) => left.has(id));
}

/** Whether something was typed in this window that may be stored nowhere else. */
export const isAnythingTyped = (): boolean => typed.size > 0;

/** Stores everything that is typed on this machine, before it resolves. It never rejects. */
export async function keepTyped(): Promise<void> {
  clearTimeout(timer);
  timer = 0;
  look();
  const kept = [...typed.values()].map((each) => {
    const { id, place, name, first, words } = each;
    if (isNoWork(each)) return forget(each);
    const isHomeless = isHomelessNow();
    if (words === each.kept && isHomeless === Boolean(each.isHomeless)) return undefined;
    Object.assign(each, { kept: words, isHomeless });
    return keepWhileOpen({ id, place, name, first, words });
  });
  await written(Promise.all(kept));
}

/** The project has closed itself to its user: what waits there, also for a field, is offered wherever they are. */
export const leaveProject = (): Promise<void> => written(takeFromProject());

/**
 * Keeps words that have lost their place: they are offered to the user until they have them elsewhere, or throw them away. Under the same
 * `id` they take the place of those before.
 */
export async function leaveWords(
  name: string,
  words: string,
  more: Partial<Pick<KeptWork, 'id' | 'copied' | 'file' | 'isOfOthers'>> = {},
): Promise<void> {
  // A field tells what was written in it, and the page all that has gone with the field: that is one thing.
  const alike = [...left.values()].filter((kept) => kept.name === name && kept.id !== more.id && !kept.file);
  const isBare = !more.copied && !more.file;
  if (isBare && alike.some((kept) => kept.copied && holdsWords(kept.words, words))) return;
  if (more.copied) for (const kept of alike) if (!kept.copied && holdsWords(words, kept.words)) void throwAway(kept.id);
  for (const kept of left.values()) if (kept.place && isTwin(kept, words)) void throwAway(kept.id);
  await leave({ id: crypto.randomUUID(), name, words, ...more });
}

/** Whether this was left a moment ago with the same words. */
const isTwin = (kept: KeptWork, words: string) => !kept.file && kept.date > Date.now() - answerTime && kept.words.trim() === words.trim();

/** Keeps the work of a place that continues with it by itself later. It is offered to nobody else. */
export function leaveWork(place: string, work: unknown): Promise<void> {
  dropWork(place);
  return leave({ id: crypto.randomUUID(), place, name: '', words: '', copied: JSON.stringify(work), isLeft: true });
}

/** What lies here under this name, once. A new window looks for it first. */
export async function takeWork<Work>(place: string): Promise<Work | undefined> {
  await (opened ?? openDrawer()).catch(tellConsole);
  const { copied } = workAt(place) ?? {};
  dropWork(place);
  return copied ? JSON.parse(copied) : undefined;
}

/** Throws away work that was stored, or that its user has given up. */
export function dropWork(place: string): void {
  const work = workAt(place);
  if (work) void throwAway(work.id);
}

const workAt = (place: string) => [...left.values()].find((kept) => kept.place === place && kept.copied !== undefined);

async function leave(thing: Parameters<typeof keep>[0] & Pick<KeptWork, 'id'>): Promise<void> {
  left.set(thing.id, { user: '', project: '', date: Date.now(), ...thing });
  await written(keep(thing));
}

export async function throwAway(id: string): Promise<void> {
  left.delete(id);
  await written(letGo(id));
}

/** The project or the service has these texts now, and more in them than before: whoever has typed that needs no other copy. */
export function wasStored(texts: readonly { readonly now: string; readonly before?: string }[]): void {
  const isIn = (words: string) => words.trim() !== '' && texts.some(({ now, before = '' }) => hasGained(now, before, words));
  for (const [field, each] of typed) {
    // An owner that stores the last letters may have closed the field already.
    const now = field.isConnected || each.isGoingOn ? fieldWords(field) : '';
    // The owner of the field has taken the words out of it.
    const words = isNothing(now, each.first) ? each.words : now;
    if (words !== each.first && isIn(words)) settle(each, words);
  }
  // A long text would take a while to look through for all of them.
  const isLong = texts.some(({ now }) => now.length > longText);
  // A copy has more than its words, and a few letters stand in many.
  const isPassed = (kept: KeptWork) =>
    !kept.copied && !isRemnant(kept) && (!isLong || kept.date > Date.now() - answerTime) && isIn(kept.words);
  for (const kept of left.values()) if (isPassed(kept)) void throwAway(kept.id);
}

/**
 * The owner of what is written in an element has stored all of it. In rich text no search would find it: half a word may be bold, and the names
 * of others stand at their carets.
 */
export function wasStoredIn(element: Element): void {
  for (const [field, each] of typed) if (element.contains(field)) settle(each, fieldWords(field));
}

function settle(each: Typed, words: string): void {
  Object.assign(each, { first: words, words, isGoingOn: false });
  forget(each);
}

/** The whole text of the field in which somebody writes now, if that is within this element. */
export function writtenIn(element: Element): string | undefined {
  const field = element.contains(document.activeElement) && [...typed.keys()].find((each) => each.matches(':focus'));
  return field ? fieldWords(field) : undefined;
}

/** The owner takes back what was typed in an element, as its user has asked. */
export function giveUpIn(element: Element): void {
  for (const [field, each] of typed) {
    if (!element.contains(field)) continue;
    forget(each);
    typed.delete(field);
  }
}

/** Fields have gone from the page: one that shows in their place before its user does anything has their words. */
export const noteGone = (): void => look();

/** Whether anything is kept for which `wasStored` would have to look. */
export const isAnythingKept = (): boolean => typed.size > 0 || left.size > 0;

const newTyped = { isGoingOn: false, isUndone: false, isLeft: false, isDecided: false, wasDecided: false };

function join(field: HTMLElement, now: string): void {
  const where = placeOf(field);
  // The owner of the field may have kept the words that were left there, too: they go on.
  const before = [...left.values()].find(({ place, words }) => place === where.place && words === now);
  if (before) left.delete(before.id);
  const { id = crypto.randomUUID(), first = now, words: kept } = before ?? {};
  typed.set(field, { ...newTyped, ...where, id, first, words: now, kept });
}

/** Sees what has become of each field since the last time: before its user does the next thing, and after. */
function look(): void {
  for (const [field, each] of typed) {
    const now = fieldWords(field);
    // What its user takes out again is gone. What goes otherwise is their word only if they have just given it.
    const isTaken = !field.isConnected || !(each.isGoingOn || holdsWords(now, each.words));
    if (each.isGoingOn || !isTaken) each.words = now;
    each.isGoingOn = false;
    if (isTaken || (isNothing(now, each.first) && !field.matches(':focus'))) end(field, each);
  }
}

const isNothing = (words: string, first: string) => !words.trim() || words === first;

const isNoWork = ({ words, first, isUndone }: Typed) => isNothing(words, first) || (isUndone && holdsWords(first, words));

/** The keys that take words back or bring them again, and what a plain field says of them. */
const isUndo = (event: Event) =>
  event instanceof KeyboardEvent
    ? /^Ctrl\+(?:Shift\+)?[zy]$/.test(keyName(event))
    : event instanceof InputEvent && event.inputType.startsWith('history');

function end(field: HTMLElement, each: Typed): void {
  typed.delete(field);
  const { id, place, name, first, words, isLeft } = each;
  const isDecided = each.isDecided || (each.wasDecided && field.isConnected);
  // Its owner may have told why they have lost their place.
  const isTold = [...left.values()].some((kept) => kept.place === undefined && isTwin(kept, words));
  if (isDecided || isTold || isNoWork(each)) {
    forget(each);
    return;
  }
  void leave({ id, place, name, first, words, isLeft });
}

function forget(each: Typed): void {
  if (each.kept !== undefined) void written(letGo(each.id));
  each.kept = undefined;
}

/**
 * Enter, and a button of its form, store what is written or give it up; so does the answer to a question. Escape gives up only a line that
 * is written where it stands.
 */
function decides(event: Event, field: HTMLElement): boolean {
  const [target] = event.composedPath();
  if (!(target instanceof Element)) return false;
  if (event instanceof KeyboardEvent && event.key === 'Escape')
    return target === field && field instanceof HTMLInputElement && !field.closest('dialog, [popover]');
  const pressed = event instanceof KeyboardEvent ? target : target.closest('.qz-btn, [type=submit]');
  if (!pressed || pressed.matches('[aria-haspopup], [aria-pressed], [role=tab], .qz-tool')) return false;
  const form = field.closest('form, dialog, [popover], [role=dialog], aside, section') ?? field;
  return form.contains(pressed) || pressed.closest('[role=alertdialog]') !== null;
}

let isGivingBack = false;

/** A field that shows again, as it was, has the words that were left in it; so have those beside it. */
function giveBack(event: Event): void {
  const [target] = event.composedPath();
  if (isGivingBack || left.size === 0 || !(target instanceof HTMLElement)) return;
  const beside = target.closest('form, dialog, [popover]')?.querySelectorAll<HTMLElement>('input, textarea, [contenteditable]') ?? [];
  const fields = new Set([writtenFieldOf(event) ?? [], ...beside].flat());
  isGivingBack = true;
  for (const field of fields) {
    // A field follows what is typed in it only from when it has the focus.
    giveBackTo(field, (words) => {
      field.focus({ preventScroll: true });
      fillField(field, words);
    });
  }
  if (!target.matches(':focus')) target.focus({ preventScroll: true });
  isGivingBack = false;
}

/** An open dialog may go on to another thing, as the next card, while the focus stays on its button. */
function giveBackShown(): void {
  if (!document.querySelector('dialog:modal')) return;
  look();
  giveBackIn('dialog:modal :is(textarea, input)');
}

function giveBackIn(fields: string): void {
  for (const field of left.size > 0 ? document.querySelectorAll<HTMLElement>(fields) : []) giveBackTo(field, show);
}

function giveBackTo(field: HTMLElement, put: (words: string, field: HTMLElement) => void): void {
  const kept = !typed.has(field) && isWritten(field) && mayKeep(field) && keptFor(field);
  if (!kept) return;
  const { id, place = '', name, first = '', words } = kept;
  left.delete(id);
  typed.set(field, { ...newTyped, id, place, name, first, words: first, kept: words });
  put(words, field);
  if (fieldWords(field) !== first) return;
  // The field has taken none of the words: they wait for the next time.
  typed.delete(field);
  left.set(id, kept);
}

/** The last words of several: another window may have left some there, too. */
function keptFor(field: HTMLElement): KeptWork | undefined {
  const [{ place }, now] = [placeOf(field), fieldWords(field)];
  const fitting = [...left.values()].filter((kept) => kept.place === place && kept.first === now);
  return fitting.toSorted((one, other) => other.date - one.date)[0];
}

/** The next page would miss what is still on its way there, and offer what was to go: whoever leaves waits for what has begun before, too. */
async function written(change: Promise<unknown>): Promise<void> {
  const before = writing;
  writing = change.catch(tellConsole).then(() => before);
  await writing;
}

const tellConsole = (error: unknown): void => console.error('What was typed could not be put aside', error);
