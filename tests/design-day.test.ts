/*
 * Drives a signed-in application through the design editor, the video maker and a screen project,
 * checking where things lie on the page and which files and scenes result. The first two tests
 * enter through `openNew`, which finds a tool by search and hands back the application, the page
 * and two shortcuts; the third opens the workspace itself. Positions are measured once at rest and
 * compared again after panels have opened and closed, so each measurement has to come before the
 * action it judges. Results that arrive late are polled rather than read once.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { boxOf } from './harness/box-of.ts';
import { openWorkspace } from './harness/open-workspace.ts';
import { shareApplication } from './harness/share-application.ts';
import { typeInField } from './harness/type-in-field.ts';

/**
 * The newline after `kind` ends the search. The locators handed back are looked up only when used,
 * so `library` may be made before that panel is on the page, and `press` takes the first of
 * several buttons with the same name.
 */
async function openNew(kind: string) {
  const app = await shareApplication({ signedIn: true });
  const { page } = await openWorkspace(app, ['Campaign']);
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.keyboard.press('Control+2');
  await page.getByRole('searchbox', { name: 'Search components' }).waitFor();
  await typeInField(page, `${kind}\n`);
  const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).first().click();
  return { app, page, press, library: page.getByRole('complementary', { name: 'Library' }) };
}

test('the tools of a design stay where they are beside its library, which has the logo of a kit that begins with a colour', async () => {
  const { app, page, press, library } = await openNew('design');
  await page
    .locator('.powerup')
    .getByRole('button', { name: /^Square/ })
    .click();
  await page.keyboard.press('Enter');
  const button = page.locator('.stage-toolbar').getByRole('button', { name: 'Library', exact: true });
  const before = await boxOf(button);
  await button.click();
  await library.getByRole('button', { name: 'Rectangle', exact: true }).click();
  await expect.poll(() => page.locator('#qzWSSidebar').isVisible()).toBe(false);
  await expect.poll(() => boxOf(button)).toEqual(before);

  await press('Properties');
  await page.locator('.stage-panel').getByRole('button', { name: 'Fill' }).first().click();
  await press('New brand kit');
  await page.locator('#qzBrandKitName').fill('Acme');
  // The promise is made before the click and awaited after it, because a chooser that opened
  // before anyone listened would be missed.
  const chooser = page.waitForEvent('filechooser');
  await press('Choose: Main logo');
  const buffer = Buffer.from(
    '<svg xmlns="http://www.w3.org/2000/svg" width="160" height="60"><rect width="160" height="60" fill="teal"/></svg>',
  );
  await (await chooser).setFiles({ name: 'acme.svg', mimeType: 'image/svg+xml', buffer });
  await press('Create kit');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await library.getByRole('searchbox').fill('acme');
  await library.getByRole('button', { name: 'acme.svg' }).waitFor();

  await press('Add page');
  await page.locator('.stage-toolbar').getByRole('button', { name: 'Export' }).click();
  await page.getByRole('menuitem', { name: 'Download…' }).click();
  await page.getByRole('switch', { name: 'All pages' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Download' }).click();
  // The design has two pages once "Add page" is pressed, and each becomes its own picture: "Square
  // post 1.png" and "Square post 2.png".
  const files = [1, 2].map((number) => join(app.profileFolder, 'downloads', `Square post ${number}.png`));
  await expect.poll(() => files.map((file) => existsSync(file))).toEqual([true, true]);
});

test('a new video starts from a template of several scenes', async () => {
  const { page, press, library } = await openNew('video maker');
  await press('Templates');
  await library.getByRole('button', { name: 'Month in numbers' }).click();
  await expect
    .poll(() =>
      page
        .getByRole('region', { name: 'Timeline' })
        .getByRole('button', { name: /^Scene \d/ })
        .count(),
    )
    .toBe(4);
});

test('a screen lies where it was after it has been played, and the sidebar that had stepped aside for it stays away', async () => {
  const { page } = await openWorkspace(await shareApplication({ signedIn: true }), ['Campaign']);
  await page.setViewportSize({ width: 1440, height: 900 });
  await page.getByRole('button', { name: 'New project…' }).click();
  await page.getByText('390 × 844').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Create' }).click();
  // True only at rest: while `qzWSAnim` is set the sidebar is still moving and this stays false.
  // It runs inside the page, so it can use nothing from the test around it.
  const isAside = () => document.body.matches('.qzWSAside:not(.qzWSOpen, .qzWSAnim)');
  await page.waitForFunction(isAside);
  const screen = page.locator('#qzPageArea');
  const before = await boxOf(screen);
  const elements = page.getByRole('searchbox', { name: 'Search elements' });
  await page.getByRole('button', { name: 'Play', exact: true }).click();
  await elements.waitFor({ state: 'hidden' });
  await page.evaluate(() => qz_main.editorController?.whenSidesRest());
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  await elements.waitFor();
  await page.evaluate(() => qz_main.editorController?.whenSidesRest());
  // Read once, without polling, since a sidebar that had come back must fail here and not be
  // waited out.
  expect(await page.evaluate(isAside)).toBe(true);
  await expect.poll(() => boxOf(screen)).toEqual(before);

  // The sidebar takes the room that the elements leave, once the hand has left the icons.
  await page.getByRole('button', { name: 'Elements', exact: true }).click();
  await page.mouse.move(900, 500);
  await page.waitForFunction(() => document.body.matches('.qzWSOpen:not(.qzWSAnim)'));
  const room = page.locator('.editor-holder');
  // Distance between the middle of the screen and that of its holder. A screen at x 500 and 390
  // wide has its middle at 695; a holder at 300 and 800 wide has 700, which gives 5 and passes.
  const besideMiddle = async () => {
    const [{ x, width }, around] = await Promise.all([boxOf(screen), boxOf(room)]);
    return Math.abs(x + width / 2 - around.x - around.width / 2);
  };
  await expect.poll(besideMiddle).toBeLessThan(20);
});
