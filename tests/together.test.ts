/*
 * Lets two applications write into one project through the service of the first. It checks live
 * exchange, then writing while that service is dead, and last the text of a window that closes in
 * the middle of a word.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { expectSame } from './harness/expect-same.ts';
import { glimpse } from './harness/glimpse.ts';
import { killService } from './harness/kill-service.ts';
import { openEditor, openProject, rectangles } from './harness/open-project.ts';
import { startApplication } from './harness/start-application.ts';

const write = (editor: Page, text: string) =>
  editor.evaluate((text) => qz_main.editorController?.getComponentById('r0')?.e2xml.addPropSingle('text', text), text);

test('what one writes shows at the other, and what both write while the service is dead arrives when it is back', async () => {
  const app = await startApplication();
  const { editor: one, user, project } = await openProject(app, rectangles(2));
  // Given the address of the first service, so killing that one cuts off both windows.
  const second = await startApplication({ serviceUrl: await app.serviceUrl() });
  await second.page('signin');
  const two = await openEditor(second, user, project);
  await write(one, 'hello');
  await two.getByText('hello').waitFor();

  await glimpse(one, 'Connection lost', () => killService(app));
  await write(one, 'written in the dark');
  await two.getByText('written in the dark').waitFor();
  await one.getByText('Connection lost').waitFor({ state: 'detached' });
  const xml = (editor: Page) => editor.evaluate(() => qz_main.editorController?.page?.formXML());
  await expectSame(one, two, xml);

  // The service has all of it: nothing is lost, and nobody asked.
  await one.getByText('Saved', { exact: true }).waitFor();
  // Opened while the page still lives, because the page is closed through it below.
  const browser = await one.context().newCDPSession(one);
  await one.evaluate(() => {
    const editor = qz_main.editorController;
    const component = editor?.getComponentById('r1');
    if (component) editor?.selectItems([component]);
    editor?.editText();
  });
  // Neither Escape nor a click ends the writing, so the text must leave while its field is still
  // open.
  await one.keyboard.type('in the middle of a wo', { delay: 20 });
  // Not awaited, since the answer may not come from a page that is going; a failure is dropped for
  // the same reason.
  void browser.send('Page.close').catch(() => {});
  await expect.poll(() => one.isClosed()).toBe(true);
  await two.getByText('in the middle of a wo').waitFor();
});
