/** How long a screen may take before the next ones go on without it, in milliseconds. */
const longest = 60_000;

let last: Promise<unknown> = Promise.resolve();

/** Does one piece of work after the other, in the order of the calls. One that fails or never ends holds up no other. */
export function inTurn<Result>(work: () => Promise<Result>, patience = longest): Promise<Result> {
  const result = last.then(work);
  const isOver = new Promise((resolve) => {
    const begin = () => setTimeout(resolve, patience);
    void last.then(begin);
    result.then(resolve, resolve);
  });
  last = isOver;
  return result;
}
