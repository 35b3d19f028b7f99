import { isAnythingTyped, keepTyped } from './kept/typing.ts';
import { isInApplication } from './shell.ts';

/** Something that somebody is working on, and that is more than the words of a field: those are kept by themselves. */
export interface Unfinished {
  /** Hands over at once what it holds. Whoever leaves or saves waits for the promise that it may answer. */
  store?(): unknown;
  /** What would be lost if the window went now, as a sentence: "Your recording is not posted." Empty when nothing would. */
  loss?(): string;
  /** Nobody can be asked about that: puts it into the drawer, by `leaveWords` or `leaveWork`. */
  aside?: (() => unknown) | undefined;
  /** Saves what otherwise waits for a button of its own, when the user wants everything saved. */
  save?: (() => unknown) | undefined;
}

const list = new Set<Unfinished>();
/** The answers to what this window has asked the service to change. */
const awaited = new Set<Promise<unknown>>();

/** Nobody waits longer for one that hangs. */
const longestWait = 2000;

/** Words are nowhere else, and the disk of a busy machine takes its time. */
const longestKeeping = 10_000;

/** Puts it on the list of what this window must not lose, until `end`. */
export function joinUnfinished(work: Unfinished, end: AbortSignal): void {
  if (end.aborted) return;
  list.add(work);
  end.addEventListener('abort', () => list.delete(work), { once: true });
}

/** Stores all unfinished work of the window, and keeps what is only typed. It never rejects: `lossesNow` tells what is left. */
export async function storeUnfinished(): Promise<void> {
  const stored = inTime([...list].map(async (work) => work.store?.()));
  await inTime([stored, keepTyped()], longestKeeping);
}

/** Whoever closes the window before this answer of the service waits for it: on a slow line the change would be lost. */
export function mustArrive<Answer>(answer: Promise<Answer>): Promise<Answer> {
  awaited.add(answer);
  return answer.finally(() => awaited.delete(answer));
}

/** Nobody holds the window of a browser: that would only ask its user whether to leave. */
export const isAnythingOnItsWay = (): boolean => isInApplication && awaited.size > 0;

/** Waits for what is on its way to the service, before the window goes. */
export const sendUnfinished = (): Promise<void> => inTime([allAnswers()]);

async function allAnswers(): Promise<void> {
  while (awaited.size > 0) {
    await Promise.allSettled(awaited);
    // Whoever has got an answer may ask for the next change.
    await new Promise((resolve) => setTimeout(resolve));
  }
}

/** Saves all unfinished work of the window, as its user has just asked for. */
export async function saveUnfinished(): Promise<void> {
  await inTime([...list].map(async (work) => work.save?.()));
  // The code that has opened a dialog goes on when that has its answer.
  await new Promise((resolve) => setTimeout(resolve));
}

/** Keeps unfinished work without asking, when nobody can be asked any more. It is offered when its user comes back. */
export async function putUnfinishedAside(): Promise<void> {
  await storeUnfinished();
  const lost = [...list].filter(({ loss }) => loss?.());
  await inTime(lost.map(async ({ aside }) => aside?.()));
}

/** A sentence for each thing that would be lost. */
export const lossesNow = (): string[] => [...new Set([...list].map((work) => work.loss?.() ?? ''))].filter(Boolean);

/** Typed words count as well: they are put aside before the window goes. */
export const isAnythingUnfinished = (): boolean => isAnythingTyped() || [...list].some(({ store, loss }) => store || loss?.());

async function inTime(works: Promise<unknown>[], longest = longestWait): Promise<void> {
  const waiting = new Promise<[]>((resolve) => setTimeout(() => resolve([]), longest));
  for (const result of await Promise.race([Promise.allSettled(works), waiting]))
    if (result.status === 'rejected') reportError(result.reason);
}
