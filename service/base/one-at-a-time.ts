/**
 * Runs one work after another: what somebody asks for a hundred times at once takes the threads and the memory of one.
 * Where askers are named they take turns, so nobody waits for all that somebody else has asked for.
 */
export function oneAtATime(): <Result>(work: () => Promise<Result>, asker?: string) => Promise<Result> {
  const waiting = new Map<string, (() => Promise<unknown>)[]>();
  let isRunning = false;
  const run = async () => {
    isRunning = true;
    for (const [asker, [next, ...later]] of waiting) {
      // Who has more to ask for comes again after the others.
      waiting.delete(asker);
      if (later.length > 0) waiting.set(asker, later);
      await next?.();
    }
    isRunning = false;
  };
  return (work, asker = '') =>
    new Promise((resolve, reject) => {
      const next = () => Promise.resolve().then(work).then(resolve, reject);
      const own = waiting.get(asker);
      if (own) own.push(next);
      else waiting.set(asker, [next]);
      if (!isRunning) void run();
    });
}

const reading = oneAtATime();

/** For all that reads a picture of somebody else: an interlaced one of a megabyte needs more than a thousand times as much. */
export const withPicture = <Result>(user: { readonly username: string }, work: () => Promise<Result>): Promise<Result> =>
  reading(work, user.username);
