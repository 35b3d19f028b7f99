interface Work {
  run(): Promise<void>;
  asker: unknown;
  /** How many of the same asker come before it; one less for who is known. */
  place: number;
}

type InTurns = <Result>(work: () => Promise<Result>, asker?: unknown, isKnown?: boolean) => Promise<Result>;

/** What somebody asks for a hundred times at once takes the threads and the memory of one. */
export const oneAtATime = (): InTurns => inTurns(1);

/**
 * Runs so many works at once. Every third turn is for who came first, the others are for who came last and has asked for least:
 * whoever asks for much, be it under a new name each time, keeps nobody waiting who comes before or after.
 * Where strangers never stop asking, it is those who are known that do not wait.
 */
export function inTurns(mostAtOnce: number): InTurns {
  const waiting: Work[] = [];
  let [running, turn] = [0, 0];
  const takeNext = () => {
    let next = 0;
    if (turn++ % 3) for (const [index, { place }] of waiting.entries()) if (place <= (waiting[next]?.place ?? 0)) next = index;
    return waiting.splice(next, 1)[0];
  };
  const run = async () => {
    running++;
    while (waiting.length > 0) await takeNext()?.run();
    running--;
  };
  return (work, asker, isKnown = false) =>
    new Promise((resolve, reject) => {
      const place = (waiting.findLast((other) => other.asker === asker)?.place ?? (isKnown ? -2 : -1)) + 1;
      waiting.push({ run: () => Promise.resolve().then(work).then(resolve, reject), asker, place });
      if (running < mostAtOnce) void run();
    });
}

const reading = oneAtATime();

/** For all that reads a picture of somebody else: an interlaced one of a megabyte needs more than a thousand times as much. */
export const withPicture = <Result>(user: { readonly username: string }, work: () => Promise<Result>): Promise<Result> =>
  reading(work, user.username);
