/*
 * Checks a board table as several people use it at once: an owner, a Reviewer in a second
 * application and a visitor who is not signed in. The table is built with the contract's own
 * change functions and stored as project XML before the windows open. Votes and permissions set on
 * one side are then awaited on the other, and downloads are read from the profile of whoever asked
 * for them.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { boardTableChanges, tableFromGrid } from '#contract/powerups/boardtable.ts';
import { glimpse } from './harness/glimpse.ts';
import { openStranger } from './harness/open-stranger.ts';
import { openTogether } from './harness/open-together.ts';
import { photograph } from './harness/photograph.ts';
import { save } from './harness/save.ts';

/**
 * The id is the one that stored gives to its component.
 */
const inside = (window: Page) => window.locator('#k');
const texts = (window: Page) => inside(window).locator('tbody tr').allInnerTexts();

/**
 * Builds the project XML of one table. The JSON is put in as it is, so the texts in the grid must
 * contain neither "&" nor "<".
 */
function stored(): string {
  const table = tableFromGrid([
    ['Name', 'Link'],
    ['Alder', 'https://example.org/alder'],
    ['Birch', ''],
    ['Cedar', ''],
  ]);
  // Adding a field changes the table in place and returns the new field's id, which the next
  // change needs to set the limit of two votes.
  const votes = boardTableChanges.addfield(table, { type: 'votes' });
  boardTableChanges.updatefield(table, { fieldId: votes, field: { limit: 2 } });
  return `<component type="QZ_BoardTable_ID" eid="k" cid="k" x="20" y="60" w="480" h="180"><settings><property name="tableData" type="String">${JSON.stringify(table)}</property></settings></component>`;
}

test('a Reviewer votes as often as the field allows, in their own name, follows a link and downloads the table; a visitor reads it', async () => {
  const { app, ada, grace, user, project, projects, second, member } = await openTogether('Reviewer', [stored()], { QZ_AI: 'off' });
  // Counts only the vote buttons, so row 0 is Alder, 1 is Birch and 2 is Cedar.
  const vote = (window: Page, row: number) => inside(window).getByRole('button', { name: /^Vote/ }).nth(row);
  // Grace spends both her votes, on Alder and Birch, so her third on Cedar is refused. Ada has
  // votes of her own, which brings Alder to 2.
  for (const row of [0, 1]) await vote(grace, row).click();
  await glimpse(grace, 'You have used all 2 of your votes in this column', () => vote(grace, 2).click());
  await vote(ada, 0).click();
  for (const window of [ada, grace]) await expect.poll(() => vote(window, 0).innerText()).toBe('2');
  // A second press takes the vote on Birch back and frees it for Cedar. The columns then read 2,
  // nothing and 1, because a count of zero is shown as empty.
  await vote(grace, 1).click();
  await vote(grace, 2).click();
  for (const window of [ada, grace])
    await expect.poll(async () => Promise.all([0, 1, 2].map((row) => vote(window, row).innerText()))).toEqual(['2', '', '1']);
  await photograph(grace, 'reviewer');

  await inside(grace).getByText('example.org/alder').click();
  await grace.getByText('This link leads outside Quazel.').waitFor();
  await grace.keyboard.press('Escape');
  await inside(grace).getByText('Birch').dblclick({ force: true });
  await grace.keyboard.type('x');
  await expect.poll(async () => (await texts(grace))[1]).toContain('Birch');
  await inside(grace).hover();
  const download = inside(grace).getByRole('button', { name: 'Download as CSV' });
  await glimpse(grace, 'Permission denied by project owner: To export', () => download.click());
  await projects.updateCollaborator(user, project.id, member.username, 'Reviewer', { canExportData: true });
  // Grace's window learns of the new permission without a reload. Pressing before it arrives would
  // be refused again.
  await grace.waitForFunction(() => qz_main.editorController?.projectObj?.sharePerm?.canExportData);
  await download.click();
  // A file that is not there yet reads as empty text, so the poll can go on.
  const downloaded = () => readFile(join(second.profileFolder, 'downloads', 'Table.csv'), 'utf8').catch(() => '');
  // The file starts with a byte order mark, quotes nothing here, leaves Birch's zero votes empty
  // and has no line break at the end.
  await expect.poll(downloaded).toBe('\uFEFFName,Link,Votes\nAlder,https://example.org/alder,2\nBirch,,\nCedar,,1');

  // The visitor opens the project from the service, so Ada's state is saved before it is shared.
  await save(ada);
  await projects.updateProjectPublic(user, { id: project.id, share: true }, null);
  const stranger = await openStranger();
  await stranger.goto(`${await app.serviceUrl()}view/${project.id}`);
  await expect.poll(() => vote(stranger, 0).innerText()).toBe('2');
  await glimpse(stranger, 'Please login to vote', () => vote(stranger, 0).click());
  await photograph(stranger, 'visitor');
});

test('a file in a cell goes to the downloads of whoever presses it', async () => {
  const { app, ada, grace, second } = await openTogether('Reviewer', [stored()], { QZ_AI: 'off' });
  // Adds the media field through the component itself and hands its id back to the test, which
  // finds the column's cells by it.
  const fieldId = await ada.evaluate(async () => {
    const table = qz_main.editorController?.page?.getComponentByCID('k') as unknown as {
      change(name: string, values?: object): string;
      openEditor(): void;
      document: { rows: { id: string }[] };
    };
    const fieldId = table.change('addfield', { type: 'media', name: 'Plan' });
    table.openEditor();
    return fieldId;
  });
  const cell = inside(ada).locator(`td[data-field="${fieldId}"]`).first();
  await cell.click();
  await ada.getByRole('button', { name: 'Choose from library' }).click();
  // Left without await until after the click, because awaiting it here would block the click that
  // opens the chooser.
  const chooser = ada.waitForEvent('filechooser');
  await ada
    .getByRole('button', { name: /Upload/ })
    .last()
    .click();
  await (await chooser).setFiles({ name: 'Plan.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4 plan') });
  await cell.locator('.boardtable-item').waitFor();
  // For Grace one press on the file is enough. Ada, who can edit, first opens the cell's choice
  // and presses the file there.
  await inside(grace).locator('.boardtable-item').click();
  await cell.click();
  await ada.locator('.boardtable-choice .qz-row').click();
  // Each person's own downloads folder must hold the file with its content unchanged.
  for (const { profileFolder } of [app, second])
    await expect.poll(() => readFile(join(profileFolder, 'downloads', 'Plan.pdf'), 'utf8').catch(() => '')).toBe('%PDF-1.4 plan');
});
