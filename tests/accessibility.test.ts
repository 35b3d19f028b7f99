/*
 * Walks through the application's windows and has axe-core judge what each view shows, then
 * measures pixels and outlines under forced colours. `check` does the judging and leaves the page
 * where it was, so one long test can call it between steps. Those steps build on each other: the
 * editor, its comment and the dashboard come from windows opened earlier, so their order matters.
 */
import axe from 'axe-core';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { openProject, rectangles } from './harness/open-project.ts';
import { shareApplication } from './harness/share-application.ts';

/** Holds what the window shows to all rules of axe-core, in both themes. */
async function check(name: string, page: Page): Promise<void> {
  // This makes `axe` a global of the page. A page that has loaded anew has lost it, so it is added
  // at every check.
  await page.evaluate(axe.source);
  for (const colorScheme of ['light', 'dark'] as const) {
    await page.emulateMedia({ colorScheme, reducedMotion: 'reduce' });
    const findings = await page.evaluate(async () => {
      // Only animations that run exactly once are awaited, as an endless one never finishes.
      // Contrast measured halfway through a fade would be that of a passing colour.
      const ending = document.getAnimations().filter(({ effect }) => effect?.getTiming().iterations === 1);
      await Promise.allSettled(ending.map(({ finished }) => finished));
      // axe-core leaves this rule off unless it is asked for; naming it here does not turn off the
      // others.
      const rules = { 'label-content-name-mismatch': { enabled: true } };
      const { violations } = await (Reflect.get(globalThis, 'axe') as typeof axe).run({ rules });
      return violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html.replace(/<!--.*?-->|\s+/g, ' ').slice(0, 200)}`));
    });
    // A soft failure lets the dark theme and the later views be judged too.
    expect.soft(findings, `${name}, ${colorScheme}`).toEqual([]);
  }
}

test('in a high contrast theme notes, colours and menus keep their edges, and switches say what they are', async () => {
  const note = '<component type="QZ_Note2" eid="n" cid="n" x="0" y="0" w="160" h="160"><settings></settings></component>';
  const { editor: board } = await openProject(await shareApplication(), [note], 'mindcove');
  await board.emulateMedia({ forcedColors: 'active' });
  await board.evaluate(() => qz_main.editorController?.selectAll());
  const swatch = board.getByRole('toolbar').locator('button.qz-swatch').first();
  const seen = async () => (await sharp(await swatch.screenshot()).stats()).dominant;
  // sharp counts colours in steps of 16 and answers with the middle of a step: 248 stands for 240
  // to 255, 200 for 192 to 207. Forced colours would otherwise replace the swatch's background.
  await expect.poll(seen).toEqual({ r: 248, g: 248, b: 200 });
  await board.getByRole('button', { name: 'Checkout redesign' }).click();
  for (const edged of [board.locator('#n .note-paper'), board.getByRole('menu')])
    await expect.poll(() => edged.evaluate((element) => getComputedStyle(element).outline)).toMatch(/solid 1px/);
  await board.keyboard.press('Escape');
  await board.getByRole('button', { name: 'Share', exact: true }).click();
  const offered = board.getByRole('switch', { name: 'Public link' });
  // Cuts a patch of 4 by 4 pixels out of the switch; a dominant red below 100 counts as dark.
  const isFilled = async (left: number) => {
    const shown = await sharp(await offered.screenshot())
      .extract({ left, top: 6, width: 4, height: 4 })
      .toBuffer();
    return (await sharp(shown).stats()).dominant.r < 100;
  };
  await expect.poll(async () => [await isFilled(6), await isFilled(18)]).toEqual([true, false]);
});

test('axe-core finds nothing on the way from signing in to a drawing', async () => {
  const app = await shareApplication();
  const first = await app.page('signin');
  await check('signing in', first);

  // Kept and awaited only after the dialog is destroyed, because the dialog has to be judged while
  // the question is still open.
  const saved = app.ask(first, 'showSaveDialog', { defaultPath: `${app.profileFolder}/plan.wire` });
  const dialog = await app.page('save-dialog');
  await dialog.getByRole('button', { name: 'service' }).waitFor();
  await check('save dialog', dialog);
  await app.ask(first, 'destroyWindow', await dialog.evaluate(() => shellWindowId));
  await saved;

  const { editor, user } = await openProject(app, rectangles(1));
  await editor.evaluate(() => qz_main.editorController?.selectAll());
  await editor.getByRole('button', { name: 'Font family' }).waitFor();
  await check('editor', editor);
  await editor.getByRole('button', { name: 'Docs', exact: true }).click();
  await editor.getByText('Start writing').waitFor();
  await check('document', editor);
  await editor.getByRole('button', { name: 'Comment', exact: true }).click();
  // The click on the page is meant to place a comment, so the mode has to be on first.
  await editor.getByRole('button', { name: 'Comment', exact: true, pressed: true }).waitFor();
  await editor.locator('#qzPageArea').click({ position: { x: 200, y: 200 } });
  await editor.getByRole('textbox', { name: 'Add a comment' }).fill('Is this the right word?');
  await editor.keyboard.press('Enter');
  await editor.getByRole('article').waitFor();
  await check('comments', editor);

  const dashboard = await app.signIn(user);
  await dashboard.getByText('Checkout redesign').waitFor();
  await check('dashboard', dashboard);
  await dashboard.getByRole('button', { name: 'New board' }).click();
  const board = await app.page('mindcove-editorview');
  await board.waitForFunction(() => qz_main.editorController?.pageloaded);
  await check('board', board);

  // The new account has no projects, and `dashboard` is still the window of the first sign-in.
  await app.signIn(await (await app.service()).signUp('grace@example.com'));
  await dashboard.getByText('Start your first project').waitFor();
  await check('empty dashboard', dashboard);
});
