/*
 * Starts the application and checks that its launch page carries the title Quazel.
 */
import { expect, test } from 'vitest';
import { startApplication } from './bench/start-application.ts';

test('the application opens its launch page', async () => {
  const app = await startApplication();
  const page = await app.page('launch');
  expect(await page.title()).toBe('Quazel');
});
