import { keepTyped } from './kept/typing.ts';

/** Something that somebody is working on, and that does not lie yet where it is kept. */
export interface Unfinished {
  /** Hands over at once what it holds. Whoever leaves or saves waits for the promise that it may answer. */
  store?(): unknown;
  /** What would be lost if the window went now, as a sentence: "Your comment is not posted." Empty when nothing would. */
  loss?(): string;
}

const list = new Set<Unfinished>();
const listeners = new Set<() => void>();

const tell = () => {
  for (const listener of listeners) listener();
};

/** Nobody waits longer for one that hangs. */
const longestWait = 2000;

/** Puts it on the list of what this window must not lose, until `end`. */
export function joinUnfinished(work: Unfinished, end: AbortSignal): void {
  if (end.aborted) return;
  list.add(work);
  const leave = () => {
    list.delete(work);
    tell();
  };
  end.addEventListener('abort', leave, { once: true });
  tell();
}

/** Has everything on the list stored, and what is only typed put aside. It never rejects: `lossesNow` tells what is left. */
export async function storeUnfinished(): Promise<void> {
  const stored = [...list].map(async (work) => work.store?.());
  stored.push(keepTyped());
  const waiting = new Promise((resolve) => setTimeout(resolve, longestWait));
  for (const result of (await Promise.race([Promise.allSettled(stored), waiting as Promise<undefined>])) ?? [])
    if (result.status === 'rejected') reportError(result.reason);
}

/** A sentence for each thing that would be lost. */
export const lossesNow = (): string[] => [...new Set([...list].map((work) => work.loss?.() ?? ''))].filter(Boolean);

export const isAnythingUnfinished = (): boolean => list.size > 0;

/** Calls `listener` whenever something has joined or left the list. */
export function onUnfinished(listener: () => void, lifetime: AbortSignal): void {
  listeners.add(listener);
  lifetime.addEventListener('abort', () => listeners.delete(listener), { once: true });
}

/** For words that come and go: answers what to call after each change, which keeps them on the list while there is a `loss`. */
export function followLoss(loss: () => string, lifetime: AbortSignal): () => void {
  let end: AbortController | undefined;
  return () => {
    if (!loss()) {
      end?.abort();
      end = undefined;
    } else if (!end) {
      end = new AbortController();
      joinUnfinished({ loss }, AbortSignal.any([end.signal, lifetime]));
    }
  };
}
