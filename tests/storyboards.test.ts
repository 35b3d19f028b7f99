/*
 * Has one user work on the same board in two windows, each of its own application on one service,
 * and then opens the project as a visitor. Changes made in one window are looked for in the other,
 * and the steps build on each other: three frames, a title, a comment, a move, its undo and the
 * numbering. The visitor comes last, after the save and the change to a public project.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { boxOf } from './harness/box-of.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { photograph } from './harness/photograph.ts';
import { save } from './harness/save.ts';
import { shareApplication } from './harness/share-application.ts';

const inside = (window: Page) => window.locator('.storyboard').first();
const framesOf = (window: Page) => inside(window).getByRole('article').locator('h3').allTextContents();

test('two people tell a story in frames: all of it stays, one undo takes back one thing, and a visitor reads it', async () => {
  const app = await shareApplication();
  const { editor: one, user, project } = await openProject(app, [], 'mindcove');
  await one.keyboard.press('Control+2');
  await one.getByRole('searchbox').fill('storyboard');
  await one.keyboard.press('Enter');
  const add = (window: Page) => inside(window).getByRole('button', { name: 'Add frame' });
  await add(one).click();
  await expect.poll(() => framesOf(one)).toEqual(['Frame 1']);
  await one.keyboard.press('Control+s');

  const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const two = await openEditor(second, user, project, 'mindcove-editorview');
  await inside(one).getByText('Frame 1').click();
  // The title stays half written while the other window adds two frames and a comment; the rest is
  // typed further down into the same field.
  await one.getByRole('textbox', { name: 'Title' }).fill('A lost');
  await add(two).click();
  await add(two).click();
  await expect.poll(() => framesOf(one)).toHaveLength(3);
  await inside(two).getByText('Frame 1').click();
  await two.getByRole('textbox', { name: /comment/i }).fill('Closer, please');
  await two.keyboard.press('Enter');
  await one.getByText('Closer, please').waitFor();
  await one.getByRole('textbox', { name: 'Title' }).pressSequentially(' key');
  await one.keyboard.press('Enter');
  await expect.poll(() => framesOf(two)).toEqual(['A lost key', 'Frame 2', 'Frame 3']);
  await photograph(one, 'dialog');
  for (const window of [one, two]) await window.keyboard.press('Escape');
  await photograph(two, 'frames');

  await inside(two).getByText('Frame 3').hover();
  await two.mouse.down();
  // The place is measured only once the frame is held, and the steps give the page moves in
  // between to follow.
  const { x, y } = await boxOf(inside(two).getByText('A lost key'));
  await two.mouse.move(x, y, { steps: 10 });
  // Frame 3 must already stand first while it is held, before the mouse lets go.
  await inside(two).locator('article[data-held]:first-child').waitFor();
  await two.mouse.up();
  for (const window of [one, two]) await expect.poll(() => framesOf(window)).toEqual(['Frame 3', 'A lost key', 'Frame 2']);
  // One undo takes back the move alone: the new title is still there.
  await two.keyboard.press('Control+z');
  await expect.poll(() => framesOf(one)).toEqual(['A lost key', 'Frame 2', 'Frame 3']);

  await inside(one).getByRole('button', { name: 'Storyboard settings' }).click();
  await inside(one).getByRole('button', { name: '001, 002, 003' }).click();
  await inside(one).getByRole('switch', { name: 'Characters' }).click();
  await photograph(one, 'settings');
  // The numbering chosen in one window must reach the other as well.
  await inside(two).getByText('002', { exact: true }).waitFor();

  await save(one);
  await (await app.service())
    .manager<QZ_ProjectManager>('QZ_ProjectManager', user)
    .updateProjectPublic(user, { id: project.id, share: true }, null);
  const stranger = await openStranger();
  await stranger.goto(`${await app.serviceUrl()}view/${project.id}`);
  await inside(stranger).getByText('A lost key').click();
  await stranger.getByRole('dialog').waitFor();
  // count() does not wait, so the frame's dialog has to be open first, or a missing comment would
  // prove nothing.
  expect(await stranger.getByText('Closer, please').count()).toBe(0);
  await expect.poll(() => add(stranger).count()).toBe(0);
  await photograph(stranger, 'visitor');
});
