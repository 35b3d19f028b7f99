/*
 * Puts an automation together in the builder, runs it, then renames and changes it and checks that
 * this was kept. The steps build on one another in a single window: each menu has to be open and
 * drawn before the next key is pressed. Attempts to leave come while the work is unsaved, and all
 * of them have to end with the builder still open.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { closeWindow } from './harness/close-window.ts';
import { openWorkspace, row } from './harness/open-workspace.ts';
import { shareApplication } from './harness/share-application.ts';
import { shareModel } from './harness/share-model.ts';
import { typeInField } from './harness/type-in-field.ts';

/**
 * The model gives this same answer to every request, so a run has a list to put on the board.
 */
const list = JSON.stringify({ title: 'Week', items: ['Ship it', 'Rest'] });

test('an automation is built part by part with the keys alone, runs, and is changed', async () => {
  const model = await shareModel(() => list);
  const app = await shareApplication({ signedIn: true, settings: { QZ_AI: model.url } });
  const { page } = await openWorkspace(app, ['Plan', 'Other']);
  await page.evaluate(() => {
    location.hash = '#/automations/new';
  });
  await page.getByRole('button', { name: 'Build', exact: true }).click();
  const menu = page.locator('.builder-menu');
  await menu.waitFor();
  await typeInField(page, 'No app');
  await page.keyboard.press('Enter');
  await menu.getByText('At a set time').waitFor();
  // Waits for two animation frames, the second requested within the first, so that a paint lies
  // between them and the menu is ready for Enter.
  await nextFrames(page);
  await page.keyboard.press('Enter');
  await menu.getByLabel('How often').selectOption('month');
  await menu.getByLabel('Day of the month').selectOption('last');
  // Escape leads back to the choice of the trigger without taking the time over. The time is
  // therefore chosen again below and this time confirmed.
  await page.keyboard.press('Escape');
  await menu.getByText('At a set time').waitFor();
  await nextFrames(page);
  await page.keyboard.press('Enter');
  await menu.getByLabel('How often').selectOption('month');
  await menu.getByLabel('Day of the month').selectOption('last');
  await menu.getByRole('button', { name: 'Use this time' }).click();
  await typeInField(page, 'check');
  await page.keyboard.press('Enter');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  // The button that turns it on names what is missing, and leads there.
  await page.getByRole('button', { name: 'Tell Quazel AI what to put on the board' }).click();
  // The text that follows goes to whatever has the focus, so the prompt field must have it first.
  await page.waitForFunction(() => document.activeElement?.id === 'builderPrompt');
  await page.keyboard.type('My week');
  // Leaving would lose it all.
  await page.locator('[data-slot="make"]').focus();
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'Stay' }).click();
  await page.locator('#qzWSSidebar').getByRole('button', { name: 'Plan', exact: true }).first().click();
  await page.getByRole('button', { name: 'Stay' }).click();
  const question = page.getByRole('alertdialog', { name: 'Your automation is not saved.' });
  // Two further ways to leave, another board and closing the window, ask in a dialog. It has to be
  // gone before the next turn, or that turn could find the old one.
  for (const leave of [() => row(page, 'space:Research', 'Other').click(), () => closeWindow(page)]) {
    await leave();
    await question.getByRole('button', { name: 'Cancel' }).click();
    await question.waitFor({ state: 'detached' });
  }
  await page.getByRole('button', { name: 'Turn it on' }).click();
  await page.locator('.automations-row.is-fresh .automations-name').click();
  await page.getByRole('button', { name: 'Run now' }).click();
  await page.getByText('Made it').first().waitFor();
  // The sentence is put together from the choices made above: month and last read as the last day
  // of every month.
  await expect.poll(() => page.locator('.builder-sentence').innerText()).toContain('last day of every month');

  const name = page.getByLabel('Automation name');
  await name.fill('Months');
  await name.press('Enter');
  await page.getByText('All changes saved').waitFor();
  await page.locator('[data-slot="make"]').click();
  await typeInField(page, 'poll');
  await page.keyboard.press('Enter');
  // The new name was saved by itself, whereas a changed part waits for this button.
  await page.getByRole('button', { name: 'Save changes' }).click();
  await page.getByRole('button', { name: 'Turn off' }).click();
  await page.getByRole('button', { name: 'Turn on' }).waitFor();
  await page.getByRole('button', { name: 'Automations' }).last().click();
  // Opening the automation again from the list shows that the name, the changed part and the off
  // state were stored.
  await page.getByRole('button', { name: 'Months', exact: true }).click();
  await expect.poll(() => name.inputValue()).toBe('Months');
  await expect.poll(() => page.locator('[data-slot="make"]').innerText()).toContain('poll');
  await page.getByText('Off', { exact: true }).waitFor();
});

/** A menu takes keys once it has drawn itself. */
const nextFrames = (page: Page) =>
  page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve))));
