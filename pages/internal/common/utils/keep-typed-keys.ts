import { pressAnew } from './keys.ts';

/** Whether the user is still where they typed for, one for each field that is awaited. */
const keepers = new Set<() => boolean>();

export const areKeysKept = (): boolean => [...keepers].some((isAwaited) => isAwaited());

/**
 * Keeps typed keys in `typed` while there is no field for them yet. With `isWriting` there is one, which gets what was typed until then. Once
 * `isAwaited` is false, the user has gone elsewhere, and keys are for what is there.
 */
export function keepTypedKeys(typed: KeyboardEvent[], isAwaited = () => true): (isWriting: boolean) => Promise<void> {
  const end = new AbortController();
  const isKept = () => isAwaited();
  keepers.add(isKept);
  const keep = (event: KeyboardEvent) => {
    if (!isKept()) return;
    if (/^(.|Enter|Backspace|Tab)$/u.test(event.key) && !event.ctrlKey && !event.metaKey) typed.push(event);
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener('keydown', keep, { capture: true, signal: end.signal });
  return async (isWriting) => {
    end.abort();
    keepers.delete(isKept);
    // If no field has opened, the keys would be taken for commands.
    if (isWriting) await pressAnew(typed);
  };
}
