import type { TestProject } from 'vitest/node';
import { setUp } from '../../scripts/setup.mjs';

/** Builds the application once, before the first test that starts it. */
export async function setup(project: TestProject): Promise<void> {
  project.provide('build', await setUp());
}

declare module 'vitest' {
  interface ProvidedContext {
    /** The folder of the built pages and programs. */
    build: string;
  }
}
