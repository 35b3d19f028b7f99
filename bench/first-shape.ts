import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import type { Benchmark } from './benchmark.ts';
import { firstPaint, startChromium, startQuazel } from './support/start-window.ts';

const profile = await mkdtemp(join(tmpdir(), 'quazel-bench-'));
await firstShape(join(profile, 'ours'), signUp);

/**
 * Measures from the command to the first shape on the board that was open last, with a password typed on the way, against the same Chromium
 * opening an all but empty page. Nobody waits for anything but the machine.
 */
export default {
  limit: 6,
  ours: () => firstShape(join(profile, 'ours'), signIn),
  bare: async () => firstPaint(await startChromium(join(profile, 'bare'))),
  tearDown: () => rm(profile, { recursive: true, maxRetries: 5 }),
} satisfies Benchmark;

async function firstShape(folder: string, enter: (page: Page) => Promise<void>): Promise<number> {
  const { page, began, end } = await startQuazel(folder);
  await enter(page);
  await appears(page, '.is-painted .editor-holder');
  const shape = '.qzWFCompCls';
  const before = await page.locator(shape).count();
  await page.keyboard.press('r');
  await appears(page, '.is-drawing');
  await page.mouse.move(700, 300);
  await page.mouse.down();
  await page.mouse.move(800, 400, { steps: 3 });
  await page.mouse.up();
  await appears(page, shape, before + 1);
  const time = Date.now() - began;
  await end();
  return time;
}

/** Looks with each frame. A locator looks less and less often, at last every half second, which would be all that is measured. */
async function appears(page: Page, selector: string, count = 1): Promise<void> {
  await page.waitForFunction(([selector, count]) => document.querySelectorAll(selector).length >= count, [selector, count] as const);
}

async function signUp(page: Page): Promise<void> {
  await page.getByLabel('First name').fill('Ada');
  await page.getByLabel('Email').fill('ada@example.com');
  await signIn(page);
  await page.getByRole('button', { name: 'Continue' }).click();
  await page.getByRole('button', { name: 'Blank board' }).click();
}

async function signIn(page: Page): Promise<void> {
  await appears(page, '[type=password]');
  await page.getByLabel('Password').fill('correct horse');
  await page.keyboard.press('Enter');
}
