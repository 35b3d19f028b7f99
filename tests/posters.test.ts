import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { Hand } from './harness/Hand.ts';
import { openTogether } from './harness/open-together.ts';

const empty = '<component type="QZ_Design_ID" eid="d" cid="d" x="40" y="60" w="540" h="568"><settings></settings></component>';

const inside = (window: Page) => window.locator('#d');
const tools = (window: Page) => window.getByRole('toolbar', { name: 'Design tools' });
const bar = (window: Page) => window.getByRole('toolbar', { name: 'Selection' });
const at = (x: number, y: number) => [40 + x / 2, 88 + y / 2] as const;

test('a post is made from nothing', { timeout: 240_000 }, async () => {
  const { ada: one, grace: two } = await openTogether('Editor', [empty]);
  const hand = new Hand(one);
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
  for (const x of [200, 700]) {
    await tools(one).getByRole('button', { name: 'Shape' }).click();
    await one.getByRole('menuitem', { name: 'Rectangle' }).click();
    await hand.drag(at(540, 540), at(x, 850), 'Alt');
  }
  await one.keyboard.down('Shift');
  await hand.click(at(200, 850));
  await one.keyboard.up('Shift');
  await show(one, 'two-boxes');
  await bar(one).getByRole('button', { name: 'Connect' }).click();
  await show(one, 'connected');
  await tools(one).getByRole('button', { name: 'Background' }).click();
  await show(one, 'background');
  await tools(one).getByRole('button', { name: 'Page', exact: true }).click();
  await one.getByRole('menuitem', { name: 'Duplicate page' }).click();
  await tools(one).getByRole('button', { name: 'Page size' }).click();
  await one.getByRole('button', { name: 'Story' }).click();
  await show(one, 'story');
  await show(two, 'story-two');
  await tools(one).getByRole('tab', { name: 'Page 1' }).click();
  await show(one, 'back');
  await show(two, 'back-two');
  expect(await inside(one).textContent()).toContain('Summer fair');
});

/** For those who work on the look. */
async function show(page: Page, name: string): Promise<void> {
  for (const colorScheme of ['dark', 'light'] as const) {
    await page.emulateMedia({ colorScheme });
    await page.screenshot({ path: join(tmpdir(), 'quazel-posters', `${name}-${colorScheme}.png`), animations: 'disabled' });
  }
}
