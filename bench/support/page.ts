import type { Benchmark } from '../benchmark.ts';

const files = import.meta.glob<Benchmark>('../*.page.ts', { import: 'default' });

declare global {
  /** Opens a benchmark in the page in which benchmarks run. */
  var openBenchmark: (file: string) => Promise<Benchmark>;
}

globalThis.openBenchmark = async (file) => {
  const open = files[`../${file}`];
  if (!open) throw new Error(`There is no ${file}`);
  return open();
};
