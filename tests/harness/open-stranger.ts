import type { BrowserContextOptions, Page } from 'playwright';
import { expect, onTestFinished } from 'vitest';
import { launchBrowser } from '../../scripts/launch-browser.mjs';
import { patience } from './patience.ts';

/** A browser that knows nothing of the application; what fails in its pages fails the test. */
export async function openStranger(device: BrowserContextOptions = {}): Promise<Page> {
  const browser = await launchBrowser();
  const page = await browser.newPage(device);
  page.context().setDefaultTimeout(patience);
  const errors: string[] = [];
  page.on('pageerror', ({ stack }) => errors.push(String(stack)));
  onTestFinished(async () => {
    await browser.close();
    expect(errors).toEqual([]);
  });
  return page;
}
