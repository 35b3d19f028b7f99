/** One figure: our work against a bare counterpart that does the same. Each side answers the milliseconds of one run. */
export interface Benchmark {
  /** The highest good ratio of ours to bare. */
  limit: number;
  ours(): Promise<number>;
  bare(): Promise<number>;
  /** How many pairs of runs the median is taken of; 9 when left out. */
  pairs?: number;
  tearDown?(): Promise<void>;
}

/** The milliseconds that the work takes, done so many times in a row. */
export async function elapsed(work: () => unknown, times = 1): Promise<number> {
  const start = performance.now();
  for (let time = 0; time < times; time++) await work();
  return performance.now() - start;
}

/** How many things a figure takes: fewer where it is only seen to run. */
export const amount = (count: number, few: number): number => ('isTrial' in globalThis ? few : count);
