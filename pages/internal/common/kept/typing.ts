import { type Kept, keep, keepWhileOpen, keptHere, letGo } from './drawer.ts';
import { fieldOf, fill, mayKeep, placeOf, wordsIn } from './fields.ts';
import { holdsWords } from './holds-words.ts';

/** What somebody has typed in one field, as long as nothing else has all of it. */
interface Typed {
  readonly id: string;
  readonly place: string;
  readonly name: string;
  /** What the field held before, or what has been stored of it since. */
  first: string;
  /** As it was seen last. */
  words: string;
  /** Letters have come since then. */
  isGoingOn: boolean;
  /** As it lies in the drawer. */
  kept?: string | undefined;
  /** Its user has done something else since the last letter. */
  isLeft: boolean;
  /** That says what becomes of it. */
  isDecided: boolean;
}

/** So long it takes until what is typed lies on this machine, in milliseconds. */
const keepTime = 1000;

const typed = new Map<HTMLElement, Typed>();
/** What lies in the drawer for this place, and that nobody works on now. */
const left = new Map<string, Kept>();
let timer = 0;

/** From now on nothing that is typed in this window is lost, in whatever field, until it is stored or given up. */
export function followTyping(lifetime: AbortSignal): void {
  const options = { capture: true, passive: true, signal: lifetime };
  const begin = (event: Event) => {
    const field = fieldOf(event);
    if (field && !typed.has(field) && mayKeep(field)) join(field, wordsIn(field));
  };
  const type = (event: Event) => {
    const field = fieldOf(event);
    const each = field && typed.get(field);
    if (!each) return;
    Object.assign(each, { isGoingOn: true, isLeft: false, isDecided: false });
    timer ||= window.setTimeout(() => void keepTyped(), keepTime);
  };
  const decide = (event: Event) => {
    if (typed.size === 0 || (event instanceof KeyboardEvent && event.key !== 'Enter' && event.key !== 'Escape')) return;
    look();
    for (const [field, each] of typed) Object.assign(each, { isLeft: true, isDecided: decides(event, field) });
  };
  addEventListener('beforeinput', begin, options);
  addEventListener('input', type, options);
  for (const name of ['keydown', 'pointerdown', 'click']) addEventListener(name, decide, options);
  addEventListener('focusin', giveBack, { signal: lifetime });
}

/** What lies here since an earlier window, or another way in which words were cut off. Fields have theirs again once they show. */
export async function openDrawer(): Promise<Kept[]> {
  for (const kept of await keptHere()) if (![...typed.values()].some(({ id }) => id === kept.id)) left.set(kept.id, kept);
  return [...left.values()];
}

/** Whether something typed here may be nowhere else. */
export const isAnythingTyped = (): boolean => typed.size > 0;

/** All that is typed lies on this machine once this resolves. It never rejects. */
export async function keepTyped(): Promise<void> {
  clearTimeout(timer);
  timer = 0;
  look();
  const kept = [...typed.values()].map((each) => {
    const { id, place, name, first, words } = each;
    if (isNothing(words, first)) return forget(each);
    if (words === each.kept) return undefined;
    each.kept = words;
    return keepWhileOpen({ id, place, name, first, words });
  });
  await Promise.all(kept).catch(tellConsole);
}

/** For words that have lost their place: they are offered until their user has them elsewhere, or throws them away. */
export async function leaveWords(name: string, words: string, file?: Blob): Promise<void> {
  const id = crypto.randomUUID();
  left.set(id, { id, user: '', project: '', date: Date.now(), name, words, file });
  await keep({ id, name, words, file }).catch(tellConsole);
}

export async function throwAway(id: string): Promise<void> {
  left.delete(id);
  await letGo(id).catch(tellConsole);
}

/** The project or the service has this text now, and did not have it `before`: whoever has typed it needs no other copy. */
export function wasStored(text: string, before = ''): void {
  const isIn = (words: string) => words.trim() !== '' && holdsWords(text, words) && !(before && holdsWords(before, words));
  for (const [field, each] of typed) {
    const words = field.isConnected ? wordsIn(field) : each.words;
    if (!isIn(words)) continue;
    Object.assign(each, { first: words, words, isGoingOn: false });
    forget(each);
  }
  for (const { id, words } of left.values()) if (isIn(words)) void throwAway(id);
}

/** The owner of a field takes back what was typed in it, as its user has asked. */
export function giveUp(field: HTMLElement): void {
  const each = typed.get(field);
  if (each) forget(each);
  typed.delete(field);
}

/** Whether `wasStored` has anything to look for. */
export const isAnythingKept = (): boolean => typed.size > 0 || left.size > 0;

function join(field: HTMLElement, first: string): void {
  typed.set(field, { id: crypto.randomUUID(), ...placeOf(field), first, words: first, isGoingOn: false, isLeft: false, isDecided: false });
}

/** Sees what has become of each field since the last time: before its user does the next thing, and after. */
function look(): void {
  for (const [field, each] of typed) {
    const now = wordsIn(field);
    // What its user takes out again is gone. What goes otherwise is their word only if they have just given it.
    const isTaken = !field.isConnected || !(each.isGoingOn || holdsWords(now, each.words));
    if (each.isGoingOn || !isTaken) each.words = now;
    each.isGoingOn = false;
    if (isTaken || (isNothing(now, each.first) && !field.matches(':focus'))) end(field, each);
  }
}

const isNothing = (words: string, first: string) => !words.trim() || words === first;

function end(field: HTMLElement, each: Typed): void {
  typed.delete(field);
  const { id, place, name, first, words, isDecided, isLeft } = each;
  if (isDecided || isNothing(words, first)) {
    forget(each);
    return;
  }
  const thing = { id, place, name, first, words, isLeft };
  left.set(id, { user: '', project: '', date: Date.now(), ...thing });
  void keep(thing).catch(tellConsole);
}

function forget(each: Typed): void {
  if (each.kept !== undefined) void letGo(each.id).catch(tellConsole);
  each.kept = undefined;
}

/** Enter, and a button of its form, store what is written or give it up. Escape gives up only a line that is written where it stands. */
function decides(event: Event, field: HTMLElement): boolean {
  const [target] = event.composedPath();
  if (!(target instanceof Element)) return false;
  if (event instanceof KeyboardEvent && event.key === 'Escape')
    return target === field && field instanceof HTMLInputElement && !field.closest('dialog, [popover]');
  const form = field.closest('form, dialog, [popover], [role=dialog], aside, section');
  const button = event instanceof KeyboardEvent ? target : target.closest('.qz-btn, [type=submit]');
  const isIn = target === field || (button !== null && form?.contains(button) === true);
  return isIn && button?.matches('[aria-haspopup], [aria-pressed], [role=tab], .qz-tool') === false;
}

/** A field that shows again, as it was, has the words that were left in it; so have those beside it. */
function giveBack(event: Event): void {
  const field = left.size > 0 && fieldOf(event);
  if (!field) return;
  const fields = field.closest('form, dialog, [popover]')?.querySelectorAll<HTMLElement>('input, textarea') ?? [];
  for (const each of new Set([field, ...fields])) {
    if (typed.has(each) || !mayKeep(each)) continue;
    const { place } = placeOf(each);
    const kept = [...left.values()].find((kept) => kept.place === place && kept.first === wordsIn(each));
    if (!kept) continue;
    const { id, name, first = '', words } = kept;
    left.delete(id);
    typed.set(each, { id, place, name, first, words: first, isGoingOn: false, kept: words, isLeft: false, isDecided: false });
    fill(each, words);
  }
}

const tellConsole = (error: unknown): void => console.error('What was typed could not be put aside', error);
