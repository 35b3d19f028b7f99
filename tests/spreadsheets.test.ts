/*
 * Has two people edit one spreadsheet at the same moment, then opens it as a visitor. Ada fills
 * the empty sheet by pasting; Grace is still typing in a cell when Ada inserts a row above it, and
 * both windows must end with equal data. Saving and sharing come before the visit, in which typing
 * must change nothing while copying works.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { QZ_Spreadsheet_ID } from '#editor/powerups/spreadsheet/QZ_Spreadsheet_ID.ts';
import { openStranger } from './harness/open-stranger.ts';
import { openTogether } from './harness/open-together.ts';

/**
 * Rows and columns count from 0 here, while the data uses addresses from A1: row 2, column 0 is
 * A3.
 */
const cell = (page: Page, row: number, col: number) => page.locator(`.sheet-table td[data-row="${row}"][data-col="${col}"]`);

/**
 * The event is built by hand and sent to the body, so no system clipboard is involved and two
 * windows cannot disturb each other.
 */
const pasteText = (page: Page, text: string) =>
  page.evaluate((text) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', text);
    document.body.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  }, text);

const dataIn = (page: Page) =>
  page.evaluate(() => {
    const [spreadsheet] = qz_main.editorController?.page?.childComponents.data ?? [];
    return (spreadsheet as unknown as QZ_Spreadsheet_ID | undefined)?.document?.data;
  });

const emptySheet = '<component type="QZ_Spreadsheet_ID" eid="sheet" cid="sheet" x="40" y="40" w="400" h="300"></component>';

test('a table is pasted into an empty spreadsheet, in which two write while one inserts a row, and a visitor only copies', async () => {
  const { app, ada, grace, user, project } = await openTogether('Editor', [emptySheet]);
  await cell(ada, 1, 1).click({ force: true });
  await pasteText(ada, 'Item,Cost\nRent,1200\nFood,300');
  // The click was on row 1, column 1, yet the table starts in the corner: its third line stands in
  // row 2, column 0.
  await cell(ada, 2, 0).getByText('Food').waitFor();
  // At rest the whole component takes the pointer.
  await cell(grace, 2, 0).dblclick({ force: true });
  await cell(ada, 1, 0).dblclick({ force: true });
  await grace.keyboard.type('Bread', { delay: 60 });
  await cell(ada, 1, 0).click({ button: 'right' });
  await ada.getByRole('menuitem', { name: 'Insert row above' }).click();
  // Grace's cell has moved from A3 to A4 by now, and the rest of her words must follow it there.
  await grace.keyboard.type(' and milk', { delay: 60 });
  await grace.keyboard.press('Enter');
  // Row 2 is the inserted one. It is empty and has no entries at all, and 300 has moved along with
  // its row.
  const written = { A1: 'Item', B1: 'Cost', A3: 'Rent', B3: '1200', A4: 'Bread and milk', B4: '300' };
  for (const page of [ada, grace]) await expect.poll(() => dataIn(page)).toEqual(written);
  await ada.evaluate(() => qz_main.editorController?.saveProject());

  await (await app.service())
    .manager<QZ_ProjectManager>('QZ_ProjectManager', user)
    .updateProjectPublic(user, { id: project.id, share: true }, null);
  const stranger = await openStranger();
  await stranger.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await stranger.goto(`${await app.serviceUrl()}view/${project.id}`);
  await cell(stranger, 3, 0).click();
  // The first click goes to the component as a whole, the second reaches the cell.
  await cell(stranger, 3, 0).click();
  await stranger.keyboard.type('Mine');
  await stranger.keyboard.press('Control+c');
  await expect.poll(() => stranger.evaluate(() => navigator.clipboard.readText())).toBe('Bread and milk');
  await expect.poll(() => stranger.locator('.sheet-field').count()).toBe(0);
});
