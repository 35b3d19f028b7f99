import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { openProject } from './harness/open-project.ts';
import { startApplication } from './harness/start-application.ts';

const empty = '<component type="QZ_Design_ID" eid="d" cid="d" x="40" y="60" w="540" h="540"><settings></settings></component>';

const inside = (window: Page) => window.locator('#d');
const tools = (window: Page) => window.getByRole('toolbar', { name: 'Design tools' });

test('a post is made from nothing', { timeout: 240_000 }, async () => {
  const app = await startApplication({ settings: { QZ_AI: 'off' } });
  const { editor: one } = await openProject(app, [empty]);
  await show(one, 'picker');
  await inside(one).getByRole('button', { name: 'More' }).click();
  await one.getByRole('searchbox', { name: 'Search sizes' }).fill('a');
  await show(one, 'sizes');
  await one.keyboard.press('Escape');
  await one.keyboard.press('Escape');
  await inside(one)
    .getByRole('button', { name: /Square/ })
    .click();
  await tools(one).waitFor();
  await tools(one).getByRole('button', { name: 'Text' }).click();
  await one.getByRole('menuitem', { name: 'Heading', exact: true }).click();
  await one.keyboard.type('Summer fair');
  await show(one, 'typing');
  await one.keyboard.press('Escape');
  await tools(one).getByRole('button', { name: 'Add page' }).click();
  await show(one, 'second');
  await tools(one).getByRole('tab', { name: 'Page 1' }).click();
  await show(one, 'first');
  expect(await inside(one).textContent()).toContain('Summer fair');
});

/** For those who work on the look. */
async function show(page: Page, name: string): Promise<void> {
  for (const colorScheme of ['dark', 'light'] as const) {
    await page.emulateMedia({ colorScheme });
    await page.screenshot({ path: join(tmpdir(), 'quazel-posters', `${name}-${colorScheme}.png`), animations: 'disabled' });
  }
}
