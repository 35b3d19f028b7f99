/*
 * Goes through the import of scripts in a real browser, from the dialog to the frames on the
 * board. Each test opens a fresh storyboard with one frame named First, then works the dialog by
 * its roles and labels as a user would. The steps within a test build on one another, since the
 * dialog keeps its state between them. Results are read from the document of the storyboard, not
 * from what is drawn.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { encodeDocument } from '#contract/powerups/document.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import type { QZ_StoryBoard_ID } from './QZ_StoryBoard_ID.ts';

async function open(role: 'Owner' | 'Reviewer' = 'Owner') {
  await page.viewport(1300, 900);
  const document = { scenes: [{ id: 's', frames: [{ id: 'a', title: 'First' }] }], settings: { boardTitle: 'Mine' } };
  const stored = storedPowerUp('QZ_StoryBoard_ID', 'storyboardData', encodeDocument(document), { w: 1040 });
  const { editor, powerUp: storyboard } = await openPowerUp<QZ_StoryBoard_ID>(stored, role);
  editor.showBox({ x: 0, y: 0, width: 1100, height: 700 });
  // A function and not a list, so that polling reads the document anew each time.
  const titles = () => storyboard.document?.scenes[0].frames.map(({ title }) => title);
  return { editor, storyboard, titles };
}

/**
 * A locator looks for its element only when it is used, so these can be made before any dialog is
 * open.
 */
const dialog = page.getByRole('dialog', { name: 'Import script' });
const importButton = dialog.getByRole('button', { name: 'Import', exact: true });

test('the preview follows what was given last, and an import is one step', async () => {
  const { editor, storyboard, titles } = await open();
  // Not awaited, so that the test can go on to work in the dialog whether or not the promise waits
  // for it to close.
  void storyboard.openImport();
  await dialog.getByRole('tab', { name: 'Samples' }).click();
  await dialog.getByRole('button', { name: 'Screenplay' }).click();
  const preview = dialog.getByRole('list', { name: 'Frames' });
  await expect.element(preview.getByText('+1 more')).toBeVisible();
  await dialog.getByLabelText('One frame for').selectOptions('Each speech');
  // The same script now gives more frames, which shows that the preview was reckoned again after
  // the choice.
  await expect.element(preview.getByText('+3 more')).toBeVisible();
  const script = dialog.getByRole('textbox', { name: 'Script' });
  // A script of nothing but blanks counts as none: the preview goes and the button is off.
  await script.fill(' ');
  await expect.element(preview).not.toBeInTheDocument();
  await expect.element(importButton).toBeDisabled();
  // A user who is quick gets what they have typed, not what showed before.
  await script.fill('1. A key\n2. A door');
  await importButton.click();
  await expect.poll(titles).toEqual(['First', 'A key', 'A door']);
  // Three frames need three ids; the set would be smaller if an imported one repeated another.
  expect(new Set(storyboard.document?.scenes[0].frames.map(({ id }) => id)).size).toBe(3);
  // Both frames together make one entry to undo, and adding to a board leaves its title alone.
  expect([editor.page?.undo.length, storyboard.settings?.boardTitle]).toEqual([1, 'Mine']);
  QZ_ChangeManager.execUndo();
  await expect.poll(titles).toEqual(['First']);
});

test('a file says by its name what it is, a broken one says why, and it can take the place of all', async () => {
  const { storyboard, titles } = await open();
  void storyboard.openImport();
  await dialog.getByRole('tab', { name: 'Upload' }).click();
  // Drops a file without the system's file dialog. The event bubbles, so it also reaches a
  // listener on an element around the zone.
  const drop = async (name: string, text: string) => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File([text], name));
    const zone = dialog.getByRole('button', { name: /Choose a file/ });
    await expect.element(zone).toBeVisible();
    zone.element().dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
  };
  await drop('notes.md', 'INT. BAR');
  await expect.element(dialog.getByText('Invalid file format. Supported formats: .txt, .fountain, .fdx, .spmd')).toBeVisible();
  // One byte more than 10 MB, the smallest size that must be refused.
  await drop('large.txt', ' '.repeat(10 * 1024 * 1024 + 1));
  await expect.element(dialog.getByText('File too large. Maximum size is 10MB.')).toBeVisible();
  // The ending counts in capitals too: the message comes from the XML parser, so the file was
  // taken as FDX and not turned away by its name.
  await drop('Pilot.FDX', '<FinalDraft>');
  await expect.element(dialog.getByText(/^Found 0 frames. XML parsing error: error on line 1/)).toBeVisible();
  await expect.element(importButton).toBeDisabled();
  // What is pasted now is recognized by itself again.
  await dialog.getByRole('tab', { name: 'Paste' }).click();
  // The same tab order matters here: a format still held from the FDX file would make nothing of
  // this numbered list.
  await dialog.getByRole('textbox', { name: 'Script' }).fill('1. A key\n2. A door');
  await expect.element(dialog.getByText('Found 2 frames')).toBeVisible();
  await dialog.getByRole('tab', { name: 'Upload' }).click();
  // The file has to be removed first, as the drop zone is needed again for the next one.
  await dialog.getByRole('button', { name: 'Remove file' }).click();
  // An .spmd file is read as Fountain. The title page is not a frame, and the forced heading with
  // its action makes one.
  await drop('Pilot.spmd', 'Title: Pilot\n\n.A BAR\n\nRain.');
  await expect.element(dialog.getByText('Found 1 frames')).toBeVisible();
  await expect.element(dialog.getByLabelText('Format')).toHaveValue('fountain');
  await dialog.getByRole('checkbox', { name: 'Replace the present storyboard' }).click();
  await importButton.click();
  await expect.poll(titles).toEqual(['A BAR']);
  // Replacing takes the title from the script as well, unlike the import in the first test, which
  // kept "Mine".
  expect(storyboard.settings?.boardTitle).toBe('Pilot');
});

test('a script that would slow down the board is taken only after a question', async () => {
  const { storyboard, titles } = await open();
  void storyboard.openImport();
  const script = dialog.getByRole('textbox', { name: 'Script' });
  await script.click();
  // As a paste does. Filled in, each of the lines would be typed by itself, which takes the browser seconds.
  Object.assign(script.element(), { value: 'and then it rained\n'.repeat(1001) }).dispatchEvent(new Event('input'));
  await importButton.click();
  // Cancelling the question leaves both the board and the dialog as they were, so the next click
  // imports the same text without filling it in again.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click();
  await expect.element(dialog).toBeVisible();
  expect(titles()).toEqual(['First']);
  await importButton.click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Import' }).click();
  // The 1001 lines become a frame each and join the one that was there.
  await expect.poll(titles).toHaveLength(1002);
});

test('who may only look imports nothing', async () => {
  const { storyboard } = await open('Reviewer');
  // Awaited here, unlike above, so that the look for a missing dialog comes after the call is done
  // and not before it could have opened one.
  await storyboard.openImport();
  await expect.element(dialog).not.toBeInTheDocument();
});
