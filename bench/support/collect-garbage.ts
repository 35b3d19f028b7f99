import type { CDPSession } from 'playwright';

export async function collectGarbage(tools: CDPSession): Promise<void> {
  // What is held weakly goes with the second.
  for (let time = 0; time < 2; time++) await tools.send('HeapProfiler.collectGarbage');
}
