import { AsyncResource } from 'node:async_hooks';
import { Refusal } from '../Refusal.ts';
import { asker as sender } from './asker.ts';

interface Work {
  run(): Promise<void>;
  refuse(): void;
  asker: unknown;
  /** How many of the same asker come before it; one less for a known one. */
  place: number;
}

type InTurns = <Result>(work: () => Promise<Result>, asker?: unknown, isKnown?: boolean) => Promise<Result>;

/** What somebody asks for a hundred times at once takes the threads and the memory of one. */
export const oneAtATime = (): InTurns => inTurns(1);

/**
 * Runs a limited number of tasks at once. Every third turn goes to the task that came first, the others to the one that came last and whose
 * asker has the fewest waiting: somebody who asks for much, be it under a new name each time, holds up nobody else. If strangers never
 * stop asking, those who are known still do not wait. If more than `mostWaiting` have gathered, one is refused; there whoever goes away gives
 * up their place, too, as what they have sent takes memory while it waits.
 */
export function inTurns(mostAtOnce: number, mostWaiting = Number.POSITIVE_INFINITY): InTurns {
  const waiting: Work[] = [];
  let [running, turn] = [0, 0];
  const takeNext = () => {
    let next = 0;
    if (turn++ % 3) for (const [index, { place }] of waiting.entries()) if (place <= (waiting[next]?.place ?? 0)) next = index;
    return waiting.splice(next, 1)[0];
  };
  /** Refuses a work of the asker who has most waiting; one from the middle, as the first and the last have their turn soon. */
  const refuseOne = () => {
    const last = Math.max(...waiting.map(({ place }) => place));
    const refused = waiting.filter(({ place }) => place === last);
    const [work] = waiting.splice(waiting.indexOf(refused[refused.length >> 1] as Work), 1);
    work?.refuse();
  };
  const run = async () => {
    running++;
    while (waiting.length > 0) await takeNext()?.run();
    running--;
  };
  return (work, asker, isKnown = false) =>
    new Promise((resolve, reject) => {
      const place = (waiting.findLast((other) => other.asker === asker)?.place ?? (isKnown ? -2 : -1)) + 1;
      // Another asker's turn may run the work, so it keeps the context of its own.
      const own = AsyncResource.bind(work);
      const left = Number.isFinite(mostWaiting) ? sender().left : undefined;
      const leave = () => {
        waiting.splice(waiting.indexOf(one), 1);
        one.refuse();
      };
      const stay = () => left?.removeEventListener('abort', leave);
      const one: Work = {
        run() {
          stay();
          return Promise.resolve().then(own).then(resolve, reject);
        },
        refuse() {
          stay();
          reject(new Refusal('The service has too much to do. Please try again in a minute.', 503));
        },
        asker,
        place,
      };
      left?.addEventListener('abort', leave);
      waiting.push(one);
      if (running < mostAtOnce) void run();
      else if (left?.aborted) leave();
      else if (waiting.length > mostWaiting) refuseOne();
    });
}

const reading = oneAtATime();

/** Reads pictures of other people one at a time: an interlaced one of a megabyte needs more than a thousand times as much memory. */
export const withPicture = <Result>(user: { readonly username: string }, work: () => Promise<Result>): Promise<Result> =>
  reading(work, user.username);
