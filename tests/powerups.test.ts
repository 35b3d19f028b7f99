/*
 * Drives Kanban boards through Playwright, first with two editors on one shared project, then on a
 * board stored as a file. In the first test the steps build on each other: the card order, the
 * list order and the uploaded cover left by one step are what the later exports and the public
 * view show. The second test makes its board through the interface, saves, closes the window and
 * opens the same file again to see what was kept. Both upload the same generated red picture as a
 * cover.
 */
import { execFileSync } from 'node:child_process';
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { KanbanBoard } from '#contract/powerups/kanban.ts';
import { boxOf } from './harness/box-of.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';
import { typeInField } from './harness/type-in-field.ts';

/**
 * Several values are read back later: priority `high` and the due date return in the CSV as `High`
 * and `05/Mar/27`, and `#fff3c4` is 255, 243, 196, the colour sought in the thumbnail.
 */
const plan: KanbanBoard = {
  columns: [
    {
      id: 'todo',
      title: 'To Do',
      color: '#607d8b',
      cards: [
        {
          id: 'a',
          title: 'Guest checkout',
          description: 'No account before paying, see example.com',
          priority: 'high',
          dueDate: '2027-03-05',
        },
        { id: 'b', title: 'Delivery dates', labels: [{ color: '#61bd4f', text: 'Research' }], assignees: [{ name: 'Grace Okafor' }] },
      ],
    },
    { id: 'done', title: 'Done', color: '#4caf50', cards: [{ id: 'c', title: 'Interviews' }] },
  ],
  settings: { boardTitle: 'Checkout', bgColor: '#fff3c4' },
};
const kanban = `<component type="QZ_Kanban_ID" eid="k" cid="k" x="20" y="60" w="632" h="360"><settings>
  <property name="kanbanData" type="String">${encodeDocument(plan)}</property></settings></component>`;

/**
 * Taking the first match keeps this to one element after the second test has duplicated its board,
 * as Playwright refuses to act on a locator that matches several.
 */
const inside = (window: Page) => window.locator('.kanban').first();
/**
 * Titles come in document order, so comparing them checks the order of the cards too. The read
 * does not wait, which is why callers poll it.
 */
const cardsOf = (board: Locator, list: string) => board.getByRole('region', { name: list }).locator('h3').allTextContents();
/**
 * Without `exact`, `Cover` would also match `View cover`.
 */
const button = (window: Page, name: string) => window.getByRole('button', { name, exact: true });
/**
 * `#d13e3e` is 209, 62, 62, the colour looked for in the exported picture.
 */
const red = await sharp({ create: { width: 400, height: 200, channels: 3, background: '#d13e3e' } })
  .png()
  .toBuffer();

test('two people work on one Kanban board, and it shows in pictures, exports and the public view', async () => {
  const app = await shareApplication();
  const { editor: one, user, project } = await openProject(app, [kanban]);
  // The second application uses the service of the first, so both windows hold the same project.
  const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const two = await openEditor(second, user, project);
  for (const window of [one, two]) {
    await window.locator('#k').dblclick({ position: { x: 80, y: 30 } });
  }
  await inside(two).getByRole('button', { name: 'Add card' }).last().click();
  // The title stays half typed while the other person moves a card into the same list. The rest
  // goes to whatever has the focus, so it arrives only if the field survives that change.
  await typeInField(two, 'Half a');
  await drag(one, inside(one).getByText('Delivery dates'), inside(one).getByText('Interviews'));
  await expect.poll(() => cardsOf(inside(two), 'Done')).toEqual(['Delivery dates', 'Interviews']);
  await two.keyboard.type(' thought\n');
  await expect.poll(() => cardsOf(inside(one), 'Done')).toEqual(['Delivery dates', 'Interviews', 'Half a thought']);
  // Undo takes back only this person's move: `Delivery dates` leaves Done, while the card the
  // other person added stays.
  await one.keyboard.press('Control+z');
  for (const window of [one, two]) await expect.poll(() => cardsOf(inside(window), 'Done')).toEqual(['Interviews', 'Half a thought']);

  await drag(one, inside(one).getByRole('region', { name: 'Done' }).locator('i'), inside(one).getByText('To Do'));
  await expect.poll(() => inside(two).locator('section h2').allTextContents()).toEqual(['Done', 'To Do']);
  await inside(one).getByText('Guest checkout').click();
  await chooseCover(one);
  await expect.poll(() => coverWidth(two)).toBeGreaterThan(0);
  await photograph(one, 'dialog');
  await one.keyboard.press('Escape');
  await photograph(one, 'wireframe');
  await button(one, 'Focus mode').click();
  // Playwright runs this function in the page, so it can use `qz_main` but nothing from the test's
  // own scope.
  const fills = (board: Element) => board.clientHeight === qz_main.editorController?.getFocusModeCompHeight();
  await expect.poll(() => one.locator('#k').evaluate(fills)).toBe(true);
  await photograph(one, 'wireframe-focus');
  await one.getByRole('button', { name: 'Exit focus' }).click();

  await one.keyboard.press('Control+s');
  const pictureOf = () => one.evaluate(() => qz_main.editorController?.page?.thumbnailURL ?? '');
  const showsBoard = async () => {
    // The address is read anew on each poll, so a thumbnail that appears only some time after the
    // save is still found.
    const response = await one.request.get(await pictureOf(), { headers: { referer: one.url() } });
    return response.ok() && hasPixel(await response.body(), [255, 243, 196]);
  };
  await expect.poll(showsBoard, { interval: 1000 }).toBe(true);

  // Two buttons are called Export. This one, in the side panel, exports the board's cards, and the
  // one in the banner further down exports pictures.
  await one.getByRole('complementary').getByRole('button', { name: 'Export', exact: true }).click();
  await one.getByRole('menuitem', { name: 'Jira (CSV)' }).click();
  // Reading fails until the download exists, and the poll simply tries again.
  const exported = () => readFile(join(app.profileFolder, 'downloads', 'kanban_export_jira.csv'), 'utf8');
  await expect.poll(exported).toContain('To Do,High,,,05/Mar/27');

  await one.getByRole('banner').getByRole('button', { name: 'Export', exact: true }).click();
  await one.getByRole('menuitem', { name: 'Images…' }).click();
  for (const name of ['Add all', 'Export', 'Download'])
    await one.getByRole('dialog').getByRole('button', { name, exact: true }).first().click();
  const downloads = join(app.profileFolder, 'downloads');
  // The CSV from before lies in the same folder, so the name must end in `.png` or `.zip`.
  const findPicture = async () => (await readdir(downloads)).find((name) => /\.(png|zip)$/.test(name));
  await expect.poll(findPicture).toBeDefined();
  const picture = join(downloads, (await findPicture()) ?? '');
  expect(await hasPixel(picture.endsWith('.zip') ? execFileSync('unzip', ['-p', picture]) : picture, [209, 62, 62])).toBe(true);

  await (await app.service())
    .manager<QZ_ProjectManager>('QZ_ProjectManager', user)
    .updateProjectPublic(user, { id: project.id, share: true }, null);
  const stranger = await openStranger();
  await stranger.goto(`${await app.serviceUrl()}view/${project.id}`);
  await expect.poll(() => coverWidth(stranger)).toBeGreaterThan(0);
  await inside(stranger).getByText('Interviews').click();
  // Card `c` was given no description in `plan`.
  await stranger.getByText('No description').waitFor();
});

test('a board in a file gets a Kanban board, shows it in focus mode and keeps it with its cover', async () => {
  const app = await shareApplication({ signedIn: true });
  const [first] = app.pages as [Page];
  const file = join(app.profileFolder, 'plan.board');
  // The answer has to be in place before the dialog is asked for.
  await app.answer('showSaveDialog', file);
  await app.ask(first, 'showSaveDialog', {});
  await app.ask(first, 'createProjectFile', file, 'local', {
    'project.xml': '<qzproject></qzproject>',
    'category.xml': '<category></category>',
  });
  const open = async () => {
    await app.ask(first, 'openWindow', `mindcove-editorview.html?${new URLSearchParams({ file })}`);
    const window = await app.page('mindcove-editorview');
    // Callers press keys or count boards at once, so the window is handed over only when its page
    // has loaded.
    await window.waitForFunction(() => qz_main.editorController?.pageloaded);
    return window;
  };
  const board = await open();
  await board.keyboard.press('Control+2');
  await board.getByRole('searchbox').fill('kanban');
  await board.keyboard.press('Enter');
  await inside(board).waitFor();
  await photograph(board, 'new');
  await button(board, 'Focus mode').click();
  await inside(board).getByRole('button', { name: 'Add card' }).first().click();
  await typeInField(board, 'Pack\n\n');
  await inside(board).getByText('Pack').click();
  await chooseCover(board);
  await board.getByRole('dialog').getByRole('button', { name: 'Close' }).click();
  await button(board, 'Dark theme').click();
  await photograph(board, 'focus');
  // Zooming out happens inside focus mode, and leaving it must bring the scale back to 1.
  await board.keyboard.press('Control+-');
  await board.keyboard.press('Escape');
  await expect.poll(() => board.evaluate(() => [qz_main.editorController?.focusComp, qz_main.editorController?.SCALE])).toEqual([null, 1]);
  await board.keyboard.press('Escape');
  // The key that duplicates the board is pressed only once the focus has left the board's own
  // controls.
  await expect.poll(() => board.evaluate(() => document.activeElement?.id)).toBe('qzclipboard');
  await board.keyboard.press('Control+d');
  await expect.poll(() => board.locator('.kanban').count()).toBe(2);
  await board.keyboard.press('Control+s');
  // Closing waits for the save to finish, since the file is opened again next.
  await board.waitForFunction(() => !qz_main.editorController?.isUnsaved);
  await board.close();

  const again = await open();
  await expect.poll(() => again.locator('.kanban').count()).toBe(2);
  await expect.poll(() => coverWidth(again)).toBeGreaterThan(0);
  await again.keyboard.press('Control+p');
  await again.locator('.kanban').last().getByRole('button', { name: 'Add card' }).first().click();
  await typeInField(again, 'While playing\n');
  // The text is percent-encoded in the XML, so its space is sought as `%20`.
  await again.waitForFunction(() => qz_main.editorController?.page?.formXML().includes('While%20playing'));
});

/** A thumbnail does not keep its colours exactly. */
async function hasPixel(picture: Buffer | string, color: number[]): Promise<boolean> {
  const bytes = await sharp(picture).removeAlpha().raw().toBuffer();
  // Without alpha a pixel is three bytes, so a pixel starts at each multiple of 3. One pixel is
  // enough, and each channel may be off by up to 3: for 209, anything from 206 to 212.
  return bytes.some((_, at) => at % 3 === 0 && color.every((value, channel) => Math.abs((bytes[at + channel] ?? 0) - value) < 4));
}

/**
 * The natural width is 0 until the picture has loaded, so a value above 0 proves more than the
 * presence of the element.
 */
const coverWidth = (window: Page) =>
  inside(window)
    .locator('.item-cover > img')
    .evaluate((picture: HTMLImageElement) => picture.naturalWidth);

/** Chooses a cover in the dialog of a card, which comes back with it. */
async function chooseCover(window: Page): Promise<void> {
  await button(window, 'Cover').click();
  await window.getByRole('menuitem', { name: 'Image' }).click();
  // Waiting for the chooser starts together with the click, as an event fired before anyone
  // listens would be missed.
  const [chooser] = await Promise.all([window.waitForEvent('filechooser'), button(window, 'Upload').click()]);
  await chooser.setFiles({ name: 'red.png', mimeType: 'image/png', buffer: red });
  await button(window, 'View cover').waitFor();
}

/**
 * Drops an item directly before `to`. The target is measured after the press, and the pointer
 * travels in ten steps so that the page sees a real movement.
 */
async function drag({ mouse }: Page, from: Locator, to: Locator): Promise<void> {
  await from.hover();
  await mouse.down();
  const { x, y } = await boxOf(to);
  await mouse.move(x + 20, y, { steps: 10 });
  // From the nearest ancestor with `data-id`, this looks for a held item among the siblings before
  // it. Releasing earlier could drop the item where it was.
  await to.locator('xpath=ancestor::*[@data-id][1]/preceding-sibling::*[@data-held]').waitFor();
  await mouse.up();
}
