import { cdp } from 'vitest/browser';

/** How long the processor works for this page meanwhile, in seconds. A busy machine stretches only the time of the clock. */
export async function timeWorked(work: () => void): Promise<number> {
  await cdp().send('Performance.enable');
  const begin = await threadTime();
  work();
  return (await threadTime()) - begin;
}

async function threadTime(): Promise<number> {
  const { metrics } = await cdp().send('Performance.getMetrics');
  return metrics.find(({ name }) => name === 'ThreadTime')?.value ?? Number.NaN;
}
