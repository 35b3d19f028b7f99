import { comingCopy, forgetComingCopy, pasteInto } from './clipboard.ts';
import { focusedElement, isTextField, targetOf } from './focus.ts';
import { keepKeysOfInputMethods } from './input-method.ts';
import { isLetter } from './key-name.ts';
import { doAllThatIsDue } from './next-frame.ts';
import { canPressAgain, holdBack, isPaste, keepPaste, keyAgain, keyOf, pressKey } from './press-key.ts';

/**
 * A key belongs to what the click or the key before it has opened, also when no frame has shown that yet, or its code is still loading.
 * On a busy machine both arrive before it, and the first letter would go to the page behind a new field.
 */
export function startKeys(lifetime: AbortSignal): void {
  keepKeysOfInputMethods(lifetime);
  const options = { capture: true, signal: lifetime };
  const follow = ({ type, isTrusted, target }: Event) => {
    if (isTrusted && (type !== 'blur' || target === window)) isDown = type === 'keydown';
  };
  for (const type of ['keydown', 'keyup', 'blur']) window.addEventListener(type, follow, options);
  let before: Element | null = null;
  const catchUp = (event: KeyboardEvent) => {
    if (!event.isTrusted || keep(event)) return;
    before = focusedElement();
    doAllThatIsDue();
  };
  const handOver = (event: KeyboardEvent) => {
    const focused = focusedElement();
    if (!event.isTrusted || focused === before || !focused) return;
    // The letter itself goes to what has the focus now; listeners hear of the key there.
    event.stopImmediatePropagation();
    if (!focused.dispatchEvent(keyAgain(keyOf(event)))) event.preventDefault();
  };
  // Two listeners: between them, new fields take the focus that they ask for in a microtask.
  window.addEventListener('keydown', catchUp, options);
  window.addEventListener('keydown', handOver, options);
  window.addEventListener('paste', keepPaste, options);
  window.addEventListener('paste', pasteComing, options);
  for (const type of ['copy', 'cut']) window.addEventListener(type, forgetComingCopy, options);
  // The field that they wait for may come long before all that has opened it is done.
  const giveToField = () => kept.length > 0 && isTextField(focusedElement()) && void giveKeys();
  window.addEventListener('focusin', () => setTimeout(giveToField), options);
  // Who goes on in another field meanwhile has not typed them for that.
  const leaveBehind = (event: Event) => event.isTrusted && isTextField(targetOf(event)) && void leaveKeys(kept.splice(0));
  window.addEventListener('pointerdown', leaveBehind, options);
  const count = (event: Event) => {
    if (isByUser(event) && !(event instanceof KeyboardEvent && modifiers.test(event.key))) presses++;
  };
  for (const type of ['keydown', 'pointerdown']) window.addEventListener(type, count, options);
  freeKeysOfRemoved(options);
}

/** Whoever pastes right after a copy means that, also when the system does not have it yet. */
function pasteComing(event: ClipboardEvent): void {
  const copy = event.isTrusted && comingCopy();
  if (!copy) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  pressAsUser(() => pasteInto(focusedElement() ?? document.body, copy));
}

/**
 * What takes the focus while it is being removed, as when a field that goes with it gives the focus back, keeps it for the browser: the page
 * would hear no key until something else is pressed.
 */
function freeKeysOfRemoved(options: AddEventListenerOptions): void {
  let holder: EventTarget | undefined;
  const free = () => {
    if (!(holder instanceof Element) || holder.isConnected || document.activeElement !== document.body) return;
    const place = Object.assign(document.createElement('span'), { tabIndex: -1 });
    ([...document.querySelectorAll('dialog:modal')].at(-1) ?? document.body).append(place);
    place.focus({ preventScroll: true });
    place.remove();
  };
  const take = (event: Event) => {
    holder = event.composedPath()[0];
    // Once the script that removes it has ended.
    queueMicrotask(free);
  };
  window.addEventListener('focusin', take, options);
  const leave = (event: Event) => {
    if (event.composedPath()[0] === holder) holder = undefined;
  };
  window.addEventListener('focusout', leave, options);
}

const modifiers = /^(Shift|CapsLock|AltGraph|Control|Alt|Meta)$/;

let presses = 0;

/** How often the user has pressed a key or the pointer. What waits does not count yet. */
export const pressesSoFar = (): number => presses;

let isDown = false;

/** Whether the user holds a key which no input method takes, wherever the focus has gone since. */
export const isKeyDown = (): boolean => isDown;

const kept: KeyboardEvent[] = [];
let openings = 0;
let [isUsers, isGiving] = [false, false];
/** Go on once nothing is being opened. */
const waiting: (() => void)[] = [];

/** In milliseconds. Whoever waits longer for code sees that nothing comes. */
const longestWait = 3000;

/** Holds back what the user types while code loads that a click or a key has asked for, and gives it to what that opens. */
export function keysWaitFor<Code>(loading: Promise<Code>): Promise<Code> {
  const { type = '', isTrusted } = window.event ?? {};
  const isAsked = (isTrusted || isUsers) && /^(pointerdown|pointerup|click|dblclick|keydown)$/.test(type);
  return isAsked ? holdKeysFor(loading) : loading;
}

/** Holds back what the user types for something that opens only some time after the press that caused it, with `always` however late that is. */
export function holdKeysFor<Code>(loading: Promise<Code>, always = false): Promise<Code> {
  openings++;
  let isOver = false;
  const end = () => {
    if (isOver) return;
    isOver = true;
    openings--;
    if (openings > 0) return;
    void giveKeys();
    for (const goOn of waiting.splice(0)) goOn();
  };
  // What waits for the code goes on first, and opens the field that takes the keys.
  const endSoon = () => setTimeout(end);
  const fail = () => {
    if (!isOver && openings === 1) void leaveKeys(kept.splice(0));
    end();
  };
  loading.then(endSoon, () => setTimeout(fail));
  if (!always) setTimeout(end, longestWait);
  return loading;
}

/** What was typed for something that has not opened or come is no command, and neither is the rest of it. */
export async function leaveKeys(keys: readonly KeyboardEvent[]): Promise<void> {
  const words = wordsOfKeys(keys);
  if (!words.trim()) return;
  // An editor has it loaded.
  const { leaveAndOffer, rest, restUntilPause } = await import('../widgets/lost-words.ts');
  restUntilPause(rest);
  await leaveAndOffer('What you typed', words);
}

/** What these keys would have written. */
export function wordsOfKeys(keys: readonly KeyboardEvent[]): string {
  let words = '';
  for (const { key } of keys.filter((each) => isLetter(each) || !(each.ctrlKey || each.metaKey || each.altKey)))
    words = key === 'Backspace' ? words.slice(0, -1) : words + (key === 'Enter' ? '\n' : /^.$/u.test(key) ? key : '');
  return words;
}

/** Whether typed keys are held back for something that is being opened. */
export const areKeysAwaited = (): boolean => openings > 0;

/** Whether keys wait that were pressed already. */
export const areKeysHeld = (): boolean => kept.length > 0;

/** Resolves when everything that presses have opened is there. */
export const allOpened = (): Promise<void> => (openings > 0 ? new Promise((resolve) => waiting.push(resolve)) : Promise.resolve());

/** Whether the user does this, be it that it has waited. */
export const isByUser = ({ isTrusted }: Event): boolean => isTrusted || isUsers;

/** Passes on a press of the user: what opens by it counts as opened by them. */
export function pressAsUser(press: () => void): void {
  isUsers = true;
  try {
    press();
  } finally {
    isUsers = false;
  }
}

/** Whether a key waits. One that a field takes does not, nor what only the browser can do, nor what came before that. */
function keep(event: KeyboardEvent): boolean {
  const { key } = event;
  const isInField = isTextField(focusedElement());
  // Shift alone is part of the next letter, and so are its like.
  if (openings === 0 || modifiers.test(key) || (isInField && kept.length === 0)) return false;
  // A field takes what is pasted by itself.
  if (!canPressAgain(event) || (isInField && isPaste(event))) {
    void giveKeys();
    return false;
  }
  holdBack(event, kept);
  kept.push(event);
  // The field has just opened: what was typed before comes first.
  if (isInField) void giveKeys();
  return true;
}

/** Presses keys again, before those that wait already: they were typed first. */
export function pressAnew(keys: readonly KeyboardEvent[]): Promise<void> {
  kept.unshift(...keys);
  return giveKeys();
}

/**
 * Presses the keys that wait, one after the other, as each may open what the next is for. Where code has to load for that, the rest waits
 * on. No other key comes between, as nothing here waits for long.
 */
async function giveKeys(): Promise<void> {
  if (isGiving) return;
  isGiving = true;
  const before = openings;
  try {
    while (kept.length > 0 && (openings <= before || isTextField(focusedElement()))) {
      doAllThatIsDue();
      await Promise.resolve();
      const next = kept.shift();
      if (next) pressAsUser(() => pressKey(next));
    }
  } finally {
    // One key that fails holds up none of those to come.
    isGiving = false;
  }
}
