/*
 * Packs a folder into one project file, opens it in an editor window, changes it, saves it under a
 * password and opens it again with a wrong and then the right one. ProjectFolder both makes the
 * file and later tries to read it, so its answer shows from outside whether a password is now
 * needed. The order matters: a file that a window has open is refused to others, so the first
 * editor is closed before the second opens.
 */
import { symlink } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { ProjectFolder } from '#app/files/ProjectFolder.ts';
import { pageXML, rectangles } from './harness/open-project.ts';
import { type Application, startApplication } from './harness/start-application.ts';

const onePixel = 'R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';
const texts = (editor: Page) => editor.locator('.qzWFCompCls').allTextContents();

async function openFile(app: Application, path: string): Promise<Page> {
  const [first] = app.pages as [Page];
  // URLSearchParams escapes the path, so blanks, slashes or an ampersand in it stay within the one
  // parameter.
  await app.ask(first, 'openWindow', `editor.html?${new URLSearchParams({ file: path })}`);
  return app.page('editor');
}

/** Runs in the editor: its pictures load, and a page among them runs no script. */
async function showFiles(): Promise<{ width: number; hasRun: boolean }> {
  const logo = Object.assign(new Image(), { src: `${qz_main.fileProjDir}/images/logo` });
  await logo.decode();
  const frame = Object.assign(document.createElement('iframe'), { src: `${qz_main.fileProjDir}/images/page.html` });
  // The listener is there before the frame is appended, as appending starts the load and the event
  // comes once.
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve));
  document.body.append(frame);
  await loaded;
  frame.remove();
  // The script in page.html would set hasRun on its parent, which is this window.
  return { width: logo.naturalWidth, hasRun: 'hasRun' in globalThis };
}

test('a local file opens, is saved under a password, and opens again only with it', async () => {
  const app = await startApplication({ signedIn: true });
  const [dashboard] = app.pages as [Page];
  const path = join(app.profileFolder, 'Plan.wire');
  const folder = await ProjectFolder.create(app.profileFolder);
  await folder.create('plan', '<qzproject><page eid="a" pageName="Start"></page></qzproject>');
  await folder.write('pages/a.xml', pageXML(rectangles(2)));
  // The name has no extension, so nothing in it tells that this is a picture.
  await folder.write('images/logo', Buffer.from(onePixel, 'base64'));
  await folder.write('images/page.html', '<script>parent.hasRun = true</script>');
  await folder.save(path);
  const link = join(app.profileFolder, 'Link.wire');
  // A second name for the same file: the refusal below must hold for the file, whichever path
  // leads to it.
  await symlink(path, link);
  await app.answer('showOpenDialog', [path, link]);
  await app.ask(dashboard, 'showOpenDialog');

  const editor = await openFile(app, path);
  await expect.poll(() => texts(editor)).toEqual(['0', '1']);
  for (const name of [path, link]) {
    await expect(app.ask(dashboard, 'openProjectFile', name)).rejects.toThrow('Another window has this project file open.');
  }
  expect(await editor.evaluate(showFiles)).toEqual({ width: 1, hasRun: false });
  await editor.evaluate(() => {
    // The password goes straight into the state of the editor, and the new text of r0 is the
    // change that there is to save.
    Object.assign(qz_main, { WIRE_ENCRYPTED: true, WIRE_ENCRYPT_KEY: 'open sesame' });
    qz_main.editorController?.getComponentById('r0')?.e2xml.addPropSingle('text', 'new');
  });
  const saveButton = editor.getByRole('button', { name: 'Save Changes' });
  await saveButton.click();
  // The button goes once the change is saved; closing the window earlier could cut the save short.
  await saveButton.waitFor({ state: 'detached' });
  await editor.close();
  expect(await folder.open(path)).toBe(false);

  const protectedEditor = await openFile(app, path);
  await protectedEditor.getByLabel('If file is encrypted').fill('wrong');
  await protectedEditor.getByRole('button', { name: 'Open file' }).click();
  // A wrong password is reported as a corrupted file, and this message is dismissed before the
  // field is filled again.
  await protectedEditor.getByText('the file is corrupted').waitFor();
  await protectedEditor.getByRole('button', { name: 'OK' }).click();
  await protectedEditor.getByLabel('If file is encrypted').fill('open sesame');
  await protectedEditor.keyboard.press('Enter');
  await expect.poll(() => texts(protectedEditor)).toEqual(['new', '1']);
});
