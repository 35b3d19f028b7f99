import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestProject } from 'vitest/node';
import { setUp } from '../../scripts/setup.mjs';

/** Builds the application once, before the first test that starts it. */
export async function setup(project: TestProject): Promise<() => Promise<void>> {
  project.provide('build', await setUp());
  const shared = await mkdtemp(join(tmpdir(), 'quazel-tests-'));
  project.provide('shared', shared);
  return () => rm(shared, { recursive: true });
}

declare module 'vitest' {
  interface ProvidedContext {
    /** The folder of the built pages and programs. */
    build: string;
    /** A folder for what `madeOnce()` makes, which goes with the run. */
    shared: string;
  }
}
