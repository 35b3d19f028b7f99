import { pressAnew } from './keys.ts';

let keepers = 0;

export const areKeysKept = (): boolean => keepers > 0;

/** Keeps typed keys while there is no field for them yet. With `isWriting` there is one, which gets what was typed until then. */
export function keepTypedKeys(...typed: KeyboardEvent[]): (isWriting: boolean) => Promise<void> {
  const end = new AbortController();
  keepers++;
  const keep = (event: KeyboardEvent) => {
    if (/^(.|Enter|Backspace|Tab)$/u.test(event.key) && !event.ctrlKey && !event.metaKey) typed.push(event);
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener('keydown', keep, { capture: true, signal: end.signal });
  return async (isWriting) => {
    end.abort();
    keepers--;
    // If no field has opened, the keys would be taken for commands.
    if (isWriting) await pressAnew(typed);
  };
}
