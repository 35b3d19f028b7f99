import type { BrowserContext } from 'playwright';
import { expect, onTestFinished, TestRunner } from 'vitest';

/** The errors that the running test provokes on purpose. */
let provoked: RegExp | undefined;

/** Without words: all of them. */
export function provokeErrors(words = /^/): void {
  provoked = words;
  onTestFinished(() => {
    provoked = undefined;
  });
}

/**
 * The browser's own, which go by how busy the machine is: it shows no picture between two pages, sizes change while they are told, and what a
 * page keeps goes with the sign-in.
 */
const ofBrowser = /\btransition\b|^ResizeObserver loop|Force close delete origin/i;

/** A test that fails names what its pages have thrown and nobody caught, also hidden ones. With `QZ_ERRORS=1` it fails for that alone. */
export function tellErrors(contexts: readonly BrowserContext[]): void {
  const thrown: string[] = [];
  for (const context of contexts)
    context.on('weberror', (event) => {
      const error = event.error();
      const [page] = event.page()?.url().split(/[?#]/) ?? [];
      const text = `${page}: ${error.stack || `${error.name}: ${error.message}`}`;
      if (!ofBrowser.test(error.message) && !provoked?.test(text)) thrown.push(text);
    });
  // What several tests share was started before them.
  TestRunner.getCurrentTest()?.context.onTestFinished(({ task }) => {
    if (task.result?.state === 'fail' || process.env.QZ_ERRORS) expect([...thrown], 'errors of pages').toEqual([]);
  });
}
