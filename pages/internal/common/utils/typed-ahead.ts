import { focusedElement, isTextField } from './focus.ts';
import { isWithinWords } from './in-words.ts';
import { isForInputMethod } from './input-method.ts';
import { canPressAgain, keyAgain, keyOf } from './press-key.ts';
import { readStored, writeStored } from './storage.ts';

const key = 'qzTypedAhead';

/** In milliseconds. While the next page begins, nobody hears a key: whoever is typing is let finish first. */
const pause = 400;

const isPlain = (event: KeyboardEvent) =>
  !(event.ctrlKey || event.metaKey || event.altKey || event.repeat || isForInputMethod(event)) && /^(.|Enter|Backspace)$/u.test(event.key);

/** What a command or a letter is on the next page. Escape is for this one: it turns back. */
const isForNext = (event: KeyboardEvent) => canPressAgain(event) && event.key !== 'Escape' && !event.repeat && !isForInputMethod(event);

/**
 * Passes what is typed while this page closes on to the next one of the window. Its answer resolves when the user pauses, at once if they
 * type nothing.
 */
export function typeAhead(lifetime: AbortSignal): () => Promise<void> {
  const typed: KeyboardEventInit[] = [];
  let last = Number.NEGATIVE_INFINITY;
  const keep = (event: KeyboardEvent) => {
    // The page may still ask something before it goes. A letter is no answer, unless there is a field for it.
    const focused = focusedElement();
    const isAnswer = focused?.parentElement?.closest('dialog') && !(/^\S$/u.test(event.key) || isWithinWords());
    if (!isForNext(event) || isAnswer || isTextField(focused)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    typed.push(keyOf(event));
    last = performance.now();
  };
  addEventListener('keydown', keep, { capture: true, signal: lifetime });
  addEventListener('pagehide', () => writeStored(key, typed, 'sessionStorage'), { signal: lifetime });
  return async () => {
    for (let rest = 0; rest >= 0; rest = last + pause - performance.now()) await new Promise((resolve) => setTimeout(resolve, rest));
  };
}

/** Takes the keys that were typed for this page: on the one before, as new presses, and then here until now, with those that `isToo`. */
export function takeTyped(isToo: (event: KeyboardEvent) => boolean = () => false): KeyboardEvent[] {
  const keys = readStored<KeyboardEventInit[]>(key, 'sessionStorage') ?? [];
  if (keys.length > 0) writeStored(key, null, 'sessionStorage');
  const before = keys.map((each) => keyAgain(each));
  return [...before, ...(globalThis.shellEarlyKeys ?? []).filter((event) => isPlain(event) || isToo(event))];
}
