import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, inject, test, vi } from 'vitest';
import type { Benchmark } from '../bench/benchmark.ts';
import { findBrowser } from '../scripts/browser.mjs';
import { openStage } from '../scripts/measure.mjs';

const folder = join(import.meta.dirname, '../bench');
const files = readdirSync(folder).filter((file) => file.endsWith('.ts') && file !== 'benchmark.ts');
let stage: Awaited<ReturnType<typeof openStage>>;

beforeAll(async () => {
  // The programs of a figure that hangs end when this one exits, which a signal alone does not make it do.
  process.once('SIGTERM', () => process.exit(1));
  Object.assign(process.env, { QZ_BUILD: inject('build'), QZ_BROWSER: findBrowser() });
  vi.stubGlobal('isTrial', true);
  stage = await openStage(files.map((file) => join(folder, file)));
});
afterAll(() => stage?.close());

// Those of pages share one, and the others a running application: all take turns.
test.for(files)('%s runs', async (file) => {
  const times = await (file.endsWith('.page.ts') ? stage.run(join(folder, file), runOnce) : runHere(file));
  expect(times.every(Number.isFinite), `Its sides answer ${times.join(' and ')}`).toBe(true);
});

async function runHere(file: string): Promise<number[]> {
  const { default: benchmark }: { default: Benchmark } = await import(join(folder, file));
  try {
    return await runOnce(benchmark);
  } finally {
    await benchmark.tearDown?.();
  }
}

/** Pages are given this function as it stands. */
async function runOnce(benchmark: Benchmark): Promise<number[]> {
  return [await benchmark.ours(), await benchmark.bare()];
}
