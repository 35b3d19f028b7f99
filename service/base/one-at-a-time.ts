/** Runs one work after another: what somebody asks for a hundred times at once takes the threads and the memory of one. */
export function oneAtATime(): <Result>(work: () => Promise<Result>) => Promise<Result> {
  let last: Promise<unknown> = Promise.resolve();
  return (work) => {
    const result = last.then(work);
    last = result.catch(() => {});
    return result;
  };
}

/** For all that reads a picture of somebody else: an interlaced one of a megabyte needs more than a thousand times as much. */
export const withPicture = oneAtATime();
