import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { openProject, rectangles } from './harness/open-project.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';

/** A small window at 200 %, at which all must still be of use, and larger ones. */
const widths = [525, 640, 720];

/** The buttons of the top bar of which another one, or the edge of the window, covers a part. */
const coveredButtons = (page: Page) =>
  page.evaluate(() => {
    const buttons = [...document.querySelectorAll<HTMLElement>('.qz-window > .qz-bar button')].filter((each) => each.offsetWidth > 0);
    const isWhole = (button: Element) => {
      const { left, right, top, bottom } = button.getBoundingClientRect();
      const isFree = (x: number) => button.contains(document.elementFromPoint(x, (top + bottom) / 2));
      return right - left >= 16 && isFree(left + 2) && isFree(right - 2);
    };
    return buttons.filter((button) => !isWhole(button)).map((button) => button.ariaLabel ?? button.textContent?.trim());
  });

test('in an enlarged window no button of a top bar lies over another, beside a long title', async () => {
  const app = await shareApplication({ signedIn: true });
  const dashboard = await app.page('dashboard');
  const { editor: board } = await openProject(app, rectangles(1), 'mindcove');
  const { editor } = await openProject(app, rectangles(1));
  for (const page of [board, editor]) {
    await page.evaluate(() => {
      Object.assign(qz_main.editorController?.projectObj ?? {}, { title: 'Geschäftsprozessoptimierung der Rechtsschutzversicherungen' });
      qz_main.editorController?.redraw();
    });
  }
  for (const [name, page] of Object.entries({ dashboard, board, editor })) {
    for (const width of widths) {
      await page.setViewportSize({ width, height: 490 });
      await photograph(page, `${name}-${width}`);
      await expect.poll(() => coveredButtons(page), { message: `${name} at ${width}` }).toEqual([]);
    }
  }
  await dashboard.setViewportSize({ width: 525, height: 490 });
  await dashboard.getByRole('button', { name: 'Account', exact: true }).click();
  await dashboard.getByRole('menuitem', { name: 'Account settings' }).click();
  await dashboard.locator('.qz-bar').getByText('Account settings').waitFor();
  await photograph(dashboard, 'account-525');
  // The panels of the editor have more buttons than such a window is high.
  await editor.getByRole('button', { name: 'Mini mode' }).click();
  await editor.getByRole('button', { name: 'Mini mode', pressed: true }).waitFor();
  // Veka's panel keeps its width, so that one can leave it.
  await board.setViewportSize({ width: 525, height: 490 });
  await board.getByRole('toolbar').getByRole('button', { name: 'AI', exact: true }).click();
  await photograph(board, 'veka-525');
  await board.getByRole('button', { name: 'Close Chat' }).click();
  await board.getByRole('button', { name: 'Close Chat' }).waitFor({ state: 'detached' });
});
