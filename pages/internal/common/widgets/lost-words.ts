import { isCutOff } from '../kept/drawer.ts';
import { giveUpIn, leaveWords, writtenIn } from '../kept/typing.ts';
import { joinUnfinished } from '../unfinished.ts';
import { copyToClipBoard4 } from '../utils/clipboard.ts';
import { focusedElement, isTextField } from '../utils/focus.ts';
import { notice } from './notice.ts';

/** A user who types nothing for that long, in milliseconds, has seen that their text is gone. */
const pause = 2000;

/** The reason where a co-editor has deleted what somebody writes in. */
export const deletedByOthers = 'Somebody else has deleted what you were writing in.';

/** Tells the user why they cannot go on writing. What they have typed can be pasted, and is kept with their next letters, which are no commands. */
export function keepLostWords(reason: string, typed: string): void {
  if (!typed.trim()) {
    restUntilPause(rest);
    notice(reason, { time: 6000 });
    return;
  }
  const id = crypto.randomUUID();
  restUntilPause(rest, (more) => {
    // By now the clipboard may hold something else.
    offerToCopy(reason, typed + more);
    return leaveAndOffer(reason, typed + more, id);
  });
  void leaveWords(reason, typed, { id });
  // The system refuses while another window has the focus.
  copy(reason, typed).catch(() => offerToCopy(reason, typed));
}

/** Offers words that their field could not take. Its user has left it, and goes on with the keys elsewhere. */
export function offerLostWords(reason: string, typed: string): void {
  void leaveWords(reason, typed);
  offerToCopy(reason, typed);
}

const offerToCopy = (reason: string, words: string): void =>
  notice(reason, { action: 'Copy what you wrote', run: () => void copy(reason, words).catch(() => {}), time: 60_000 });

const copy = (reason: string, words: string): Promise<void> =>
  copyToClipBoard4(words).then(() => notice(`${reason} What you wrote is in the clipboard.`, { time: 8000 }));

/** Somebody else has deleted what a dialog or a panel is about, and it goes with that. What the user was writing there is offered. */
export function closeWithThing(close: () => void): void {
  const field = focusedElement();
  const words = isTextField(field) && field.closest('dialog, [popover]') ? writtenIn(field) : undefined;
  // The drawer offers no few words.
  if (field && words && !isCutOff({ words })) {
    keepLostWords(deletedByOthers, words);
    giveUpIn(field);
    close();
    return;
  }
  if (isTextField(field)) restUntilPause(rest);
  close();
  void import('../kept/offer.ts').then(({ offerKept }) => offerKept());
}

/** Keeps words that have come to no place, and offers them at once. Under the same `id` they take the place of those before. */
export const leaveAndOffer = (name: string, words: string, id?: string): Promise<void> =>
  leaveWords(name, words, id ? { id } : {}).then(async () => (await import('../kept/offer.ts')).offerKept());

/** The name under which letters are kept that were typed after their field had gone. */
export const rest = 'The end of what you wrote';

/**
 * The rest of what somebody is typing is no command, until they pause, press something or use a key with Ctrl. Under a name it lies in the
 * drawer then: a user who looks at the keys types on for a while. An owner who knows where it belongs takes it with `take`.
 */
export function restUntilPause(name = '', take = restKeeper(name)): void {
  const over = new AbortController();
  const options = { signal: over.signal, capture: true };
  const lost = focusedElement();
  let typed = '';
  const store = () => (name && typed.trim() ? take(typed) : undefined);
  const end = () => {
    over.abort();
    clearTimeout(timer);
    void store();
  };
  let timer = setTimeout(end, pause);
  const keep = (event: KeyboardEvent) => {
    // Ctrl alone says nothing yet, and with an arrow it leads to another word. Some keyboards have signs that count as typed with it.
    if (/^(?:Control|Meta|Shift|Alt|AltGraph|CapsLock)$/.test(event.key)) return;
    const isInText = /^(?:Arrow|Home|End)/.test(event.key) || event.getModifierState('AltGraph');
    const isCommand = ((event.ctrlKey || event.metaKey) && !isInText) || event.key === 'Escape' || event.key === 'Tab';
    const field = focusedElement();
    const isElsewhere = isTextField(field) && field !== lost;
    if (isCommand || isElsewhere) {
      end();
      return;
    }
    clearTimeout(timer);
    timer = setTimeout(end, pause);
    // As long as the old field is still there, it takes the letters.
    if (isTextField(field)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (event.key === 'Backspace') typed = typed.slice(0, -1);
    else typed += event.key === 'Enter' ? '\n' : event.key.length === 1 ? event.key : '';
  };
  addEventListener('keydown', keep, options);
  addEventListener('pointerdown', end, options);
  // The window may close before the pause.
  if (name) joinUnfinished({ store }, over.signal);
}

/** What is kept before the end gives way to the whole of it. */
function restKeeper(name: string): (typed: string) => unknown {
  const id = crypto.randomUUID();
  return (typed) => leaveAndOffer(name, typed, id);
}
