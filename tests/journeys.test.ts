/*
 * Tries out the customer journey map in real windows: first with two of them changing one map
 * together, then with a map made from a template, whose texts are compared between the editor,
 * focus mode and the public view. Both tests open a project that holds a single component, and
 * find it by its id in whatever page shows it. What one window or visitor sees has travelled
 * through the service, so nearly every check waits or polls.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { photograph } from './harness/photograph.ts';
import { save } from './harness/save.ts';
import { shareApplication } from './harness/share-application.ts';

/**
 * The eid `k` becomes the id of the element in the page, on which `inside` relies. With empty
 * settings the map starts without a template, showing its hint to add stages and sections.
 */
const empty = '<component type="QZ_CustomerJourney_ID" eid="k" cid="k" x="20" y="60" w="800" h="450"><settings></settings></component>';

const inside = (window: Page) => window.locator('#k');

test('two people write in different cells at once', async () => {
  const app = await shareApplication({ settings: { QZ_AI: 'off' } });
  const { editor: one, user, project } = await openProject(app, [empty]);
  const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
  // Both windows belong to the same user; what separates them is that each runs in its own
  // application, joined by the service of the first.
  const two = await openEditor(second, user, project);
  for (let stage = 1; stage < 4; stage++) await inside(one).getByRole('button', { name: 'Add stage' }).click();
  await inside(one).getByRole('button', { name: 'Add section' }).click();
  // The name is typed without clicking a field, so the dialog has to be there first to receive the
  // keys.
  await one.getByRole('dialog', { name: 'New section' }).waitFor();
  await one.keyboard.type('Doing');
  await photograph(one, 'new-section');
  await one.keyboard.press('Enter');
  await inside(two).getByRole('rowheader', { name: 'Doing' }).waitFor();
  // Measured from the top left corner of the map, 500 to the right and 90 down. This has to hit
  // another cell than `Doing, Stage 1`, which the first window takes, or the two would write over
  // each other.
  await inside(two).dblclick({ position: { x: 500, y: 90 } });
  await two.getByRole('textbox', { name: 'Text', exact: true }).waitFor();
  await two.keyboard.type('Written by two');
  await inside(one).getByRole('cell', { name: 'Doing, Stage 1' }).dblclick();
  await one.getByRole('textbox', { name: 'Text', exact: true }).waitFor();
  await one.keyboard.type('Written by one');
  await photograph(one, 'text');
  // Both text boxes are open before either is saved. If the second save sent the whole map as its
  // window knew it, the text of the first would vanish, so both windows are searched for both
  // texts.
  await one.getByRole('button', { name: 'Save', exact: true }).click();
  await two.getByRole('button', { name: 'Save', exact: true }).click();
  for (const window of [one, two]) {
    await inside(window).getByText('Written by one').waitFor();
    await inside(window).getByText('Written by two').waitFor();
  }
  await inside(one).getByRole('button', { name: 'Add section' }).click();
  await one.getByRole('dialog', { name: 'New section' }).waitFor();
  await one.keyboard.type('Feeling');
  await one.getByLabel('Content').selectOption('graph');
  await photograph(one, 'new-graph');
  await one.getByRole('button', { name: 'Create section' }).click();
  // Counted from zero, so this is the second such button. Exactly one may then be pressed in the
  // other window, and no Save is clicked for it to get there.
  await inside(one).getByRole('button', { name: 'Frustrated' }).nth(1).click();
  await photograph(one, 'graph');
  await expect.poll(() => inside(two).getByRole('button', { name: 'Frustrated', pressed: true }).count()).toBe(1);
});

test('a map begins as a template and gets an icon of the library; focus mode and a visitor show the same', async () => {
  const app = await shareApplication({ settings: { QZ_AI: 'off' } });
  const { editor, user, project } = await openProject(app, [empty]);
  await editor.setViewportSize({ width: 1900, height: 1200 });
  await inside(editor).getByText('Add stages and sections').waitFor();
  await photograph(editor, 'start');
  await inside(editor).getByRole('button', { name: 'A call for support' }).click();
  await inside(editor).getByText('The help pages are online.').waitFor();
  // Cells are named by section and then stage, as in `Doing, Stage 1`.
  const cell = inside(editor).getByRole('cell', { name: 'What they meet, Call' });
  await cell.dblclick();
  await editor.getByRole('button', { name: 'Add icon' }).click();
  await photograph(editor, 'library');
  // The pattern takes only an icon whose whole name is home, in upper or lower case. A plain
  // string would also match longer names containing it, and Playwright refuses to click when
  // several elements match.
  await editor
    .getByRole('dialog', { name: 'Choose from the icons' })
    .getByRole('button', { name: /^home$/i })
    .click();
  await expect.poll(() => cell.locator('svg').count()).toBe(3);
  await editor.keyboard.press('Escape');
  await photograph(editor, 'template');
  const texts = (page: Page) => inside(page).locator('.journey-text, figcaption').allInnerTexts();
  const written = await texts(editor);
  // Guards the comparisons below: two empty lists would be equal as well and prove nothing.
  expect(written.length).toBeGreaterThan(20);
  await editor.getByRole('button', { name: 'Focus mode' }).click();
  await photograph(editor, 'focus');
  await expect.poll(() => texts(editor)).toEqual(written);
  // The visitor gets the map from the service, so it is saved before it is shared.
  await save(editor);
  await (await app.service())
    .manager<QZ_ProjectManager>('QZ_ProjectManager', user)
    .updateProjectPublic(user, { id: project.id, share: true }, null);
  const stranger = await openStranger();
  await stranger.goto(`${await app.serviceUrl()}view/${project.id}`);
  await expect.poll(() => texts(stranger)).toEqual(written);
  await expect.poll(() => inside(stranger).getByRole('cell', { name: 'What they meet, Call' }).locator('svg').count()).toBe(3);
  await photograph(stranger, 'visitor');
  // Asked last, when the map is known to be drawn; on a page still loading there would be no such
  // button either.
  await expect.poll(() => inside(stranger).getByRole('button', { name: 'Add stage' }).count()).toBe(0);
});
