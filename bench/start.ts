import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Benchmark } from './benchmark.ts';
import { firstPaint, startChromium, startQuazel } from './support/start-window.ts';

const profile = await mkdtemp(join(tmpdir(), 'quazel-bench-'));

/** Measures from the command to the first painted window, against the same Chromium opening an all but empty page. */
export default {
  limit: 1.5,
  ours: async () => firstPaint(await startQuazel(join(profile, 'ours'))),
  bare: async () => firstPaint(await startChromium(join(profile, 'bare'))),
  tearDown: () => rm(profile, { recursive: true, maxRetries: 5 }),
} satisfies Benchmark;
