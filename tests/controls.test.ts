/*
 * Edits one page in two editors and compares the page's XML, to check that what one user places,
 * changes and undoes arrives at the other. Both applications use the same service, and the second
 * opens the first one's project.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { expectSame } from './harness/expect-same.ts';
import { Hand } from './harness/Hand.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { shareApplication } from './harness/share-application.ts';

/**
 * Gives `undefined` until a page is loaded, so comparisons are polled.
 */
const xml = (editor: Page) => editor.evaluate(() => qz_main.editorController?.page?.formXML());

test('controls that one places and edits are the same at a co-editor, whose window has not loaded their kinds', async () => {
  const app = await shareApplication();
  const { editor: one, user, project } = await openProject(app);
  const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const two = await openEditor(second, user, project);
  const hand = new Hand(one);
  const panel = one.getByRole('complementary', { name: 'Properties' });
  const bothAlike = () => expectSame(one, two, xml);

  await one.getByLabel('Search elements').fill('button bar');
  await one.getByRole('button', { name: 'Button bar' }).click();
  await panel.getByLabel('Icon of Month').click();
  await one.getByLabel('Search icons').fill('cart');
  await hand.press('Enter');
  for (const name of ['X', 'Y']) {
    await panel.getByLabel(name, { exact: true }).fill('40');
    await hand.press('Enter');
  }
  await hand.draw('x', [40, 84], [200, 108]);
  await hand.draw('x', [40, 140], [200, 164]);
  await hand.draw('b', [200, 30], [290, 70]);

  // The items are written in front of the button that lies above the bar in the stack.
  await hand.doubleClick([60, 58]);
  await one.getByRole('textbox', { name: 'Text', exact: true }).click({ position: { x: 200, y: 15 } });
  await hand.press('Control+a');
  await one.keyboard.type('Home, Shop, Offers of the week, Cart');
  await hand.press('Enter');
  // Indexes start at 0. The icon given to the third item, "Month", has to be on the fourth,
  // "Cart", after the rewrite, and back at index 2 after the undo.
  await two.locator('[data-item="3"]', { hasText: 'Cart' }).locator('.kind-glyph').waitFor();
  await bothAlike();
  await hand.press('Control+z');
  await two.locator('[data-item="2"]', { hasText: 'Month' }).locator('.kind-glyph').waitFor();

  // The frame spans 20 to 220 across and 80 to 190 down. It holds both `x` controls but not the
  // `b`, which ends at 70, so one click unchecks two controls and one undo restores both.
  await hand.drag([20, 190], [220, 80]);
  await panel.getByLabel('Quick toolbar').click();
  const checked = await xml(one);
  await one.getByRole('toolbar', { name: 'Quick settings' }).getByLabel('Checked').click();
  await expect.poll(async () => (await xml(two))?.match(/name="selected"[^>]*>false/g)).toHaveLength(2);
  await hand.press('Control+z');
  await expect.poll(() => xml(one)).toBe(checked);
  await bothAlike();
});
