/*
 * Checks that work in an editor survives reloads, crashes, outages and a full disk, and that the
 * pictures of pages keep up with them. Most tests open a project with numbered rectangles, change
 * the first through `write`, disturb the window or its calls to the service, and then read `texts`
 * in a reloaded or second window. Where the window itself could mislead, a manager obtained from
 * `app.service()` reads or writes the stored project directly.
 */
import type { Page, Route } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { closeWindow } from './harness/close-window.ts';
import { cutOff } from './harness/cut-off.ts';
import { makeProject, openEditor, openProject, pageXML, rectangles } from './harness/open-project.ts';
import { save } from './harness/save.ts';
import { shareApplication } from './harness/share-application.ts';

const texts = (editor: Page) => editor.locator('.qzWFCompCls').allTextContents();
/**
 * The text is passed as an argument because the inner function runs in the browser and cannot see
 * variables of the test. `r0` is the first rectangle, which shows "0" until then.
 */
const write = (editor: Page, text: string) =>
  editor.evaluate((text) => qz_main.editorController?.getComponentById('r0')?.e2xml.addPropSingle('text', text), text);
const saveButton = (editor: Page) => editor.getByRole('button', { name: 'Save Changes' });

test('what somebody does alone is with the service at once, also when the window ends the next moment', async () => {
  const app = await shareApplication();
  const { editor, user, project } = await openProject(app, rectangles(1));
  await editor.getByText('Saved', { exact: true }).waitFor();
  await write(editor, 'just now');
  // Nobody presses the save button here; the test waits until the editor counts the edit as saved
  // by itself, and only then lets the window crash.
  await editor.waitForFunction(() => !qz_main.editorController?.isUnsaved);
  // The listener has to exist before the crash. The navigation cannot succeed, so its rejection is
  // swallowed and it is not awaited.
  const crashed = editor.waitForEvent('crash');
  void editor.goto('chrome://crash').catch(() => {});
  await crashed;
  await editor.close();
  // On another machine, which has no draft of it.
  const other = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const reopened = await openEditor(other, user, project);
  await expect.poll(() => texts(reopened)).toEqual(['just now']);
});

test('a window that loads anew right after an edit stays, with the edit', async () => {
  const app = await shareApplication();
  const { editor } = await openProject(app, rectangles(1));
  await write(editor, 'just now');
  await editor.reload();
  await expect.poll(() => texts(editor)).toEqual(['just now']);
});

test('a window that is loaded again before the service has answered opens its project, at whichever moment', async () => {
  const app = await shareApplication();
  const { editor } = await openProject(app, rectangles(1));
  // Three calls with two variants each make six interrupted starts: the service either never
  // receives the call, or has already acted on it while the window gets no answer.
  for (const call of [/addSecureKeyHash/, /checkSecureKeyHash/, /getProjectInfoData/]) {
    for (const isHeard of [false, true]) {
      let isAsked = false;
      // The route is neither continued nor fulfilled, so the call stays open in the window. With
      // `isHeard` the flag is set after the service has answered, so that the next reload cannot
      // come too early.
      const hold = async (route: Route) => {
        if (isHeard) await route.fetch();
        isAsked = true;
      };
      await editor.route(call, hold, { times: 1 });
      // `commit` returns as soon as the new document begins; the test goes on while the held call
      // is still pending.
      await editor.reload({ waitUntil: 'commit' });
      await expect.poll(() => isAsked).toBe(true);
    }
  }
  await editor.reload();
  await expect.poll(() => texts(editor)).toEqual(['0']);
});

test('a copy has what is only being typed, and a lock cuts nothing off', async () => {
  const app = await shareApplication();
  const { editor, user, project } = await openProject(app, rectangles(1));
  const { id, company } = project;
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  // Reads the stored page from the service, past the window, so that text which exists in the
  // editor alone would not be found.
  const textIn = async (id: string) => (await projects.getPageData(user, id, company, 'first', false, null))?.data;
  await editor.evaluate(() => {
    const component = qz_main.editorController?.getComponentById('r0');
    if (component) qz_main.editorController?.selectItems([component]);
    qz_main.editorController?.editText();
  });
  await editor.keyboard.type('until the copy');
  // The text field is still open and nothing was saved by hand. The copy is read once and without
  // polling, so the typed words have to be there when `duplicate` resolves.
  await projects.duplicate(user, company, { id }, 'copy');
  expect(await textIn('copy')).toContain('until the copy');
  await editor.keyboard.type(' and until the lock');
  // The same holds for the lock: what was typed since the copy must be stored in the original by
  // the time this call resolves.
  await projects.updateReadonlyProject(user, { id });
  expect(await textIn(id)).toContain('until the copy and until the lock');
});

test('a project opens with its components; what is saved is there when it opens again', async () => {
  const app = await shareApplication();
  const { editor, user, project } = await openProject(app, rectangles(3));
  await expect.poll(() => texts(editor)).toEqual(['0', '1', '2']);
  await write(editor, 'new');
  await save(editor);
  // The wait for the event starts before the window is asked to close, or a quick close could be
  // missed.
  const closed = editor.waitForEvent('close');
  await closeWindow(editor);
  await closed;
  const reopened = await openEditor(app, user, project);
  await expect.poll(() => texts(reopened)).toEqual(['new', '1', '2']);

  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  const picture = async () => (await projects.getProjectInfoData(project.company, project.id)).thumbnailURL;
  // The picture is made after the save, so the address stays empty for a while.
  await expect.poll(picture).not.toBe('');
  // The user's windows show it; its address alone opens nothing.
  await reopened.evaluate((src) => Object.assign(new Image(), { src }).decode(), await picture());
  expect((await fetch(await picture())).ok).toBe(false);
});

test('a page whose last picture was never taken, as its user signed out at once, gets one when the project opens next', async () => {
  const app = await shareApplication();
  const { editor, user, project } = await openProject(app, rectangles(1));
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  // Returns just the two values that are compared, as the project's record has more fields and
  // `toEqual` would want them all.
  const state = async () => {
    const { thumbnailURL, outdatedPictures } = await projects.getProjectInfoData(project.company, project.id);
    return { thumbnailURL, outdatedPictures };
  };
  await write(editor, 'new');
  await save(editor);
  await expect.poll(state).toEqual({ thumbnailURL: expect.stringContaining('first'), outdatedPictures: [] });
  const { thumbnailURL } = await state();
  await closeWindow(editor);
  // The page is changed at the service while no window is open to take its picture. The old
  // address therefore stays, and the page's id enters `outdatedPictures`.
  await projects.savePage(user, { projectid: project.id, eid: 'first', name: 'First', data: pageXML(rectangles(9)) });
  expect(await state()).toEqual({ thumbnailURL, outdatedPictures: ['first'] });
  const reopened = await openEditor(app, user, project);
  // It comes in the first pause.
  await reopened.evaluate(() => qz_main.editorController?.askForPictures());
  // The new address must not contain the old one, so a picture that was merely struck off the list
  // would fail here.
  await expect.poll(state).toEqual({ thumbnailURL: expect.not.stringContaining(thumbnailURL), outdatedPictures: [] });
});

test('the picture of a phone’s screen shows its foot', async () => {
  const app = await shareApplication();
  // The rectangle covers the last 60 pixels of the screen: 784 + 60 = 844, the height that the
  // page gets below.
  const foot = '<component type="QZ_Rectangle2" eid="r0" cid="r0" x="0" y="784" w="390" h="60"></component>';
  const { user, project } = await makeProject(app, []);
  // The size is put in by replacing text, which changes the first match alone. It has to be the
  // page's own, not that of a component.
  const data = pageXML([foot]).replace('w="0" h="0"', 'w="390" h="844" overrideSize="true" sizeType="custom"');
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  await projects.savePage(user, { projectid: project.id, eid: 'first', name: 'First', data });
  const editor = await openEditor(app, user, project);
  await paintRed(editor);
  // A longer interval spares the service, as each try fetches and decodes the whole picture.
  await expect.poll(() => colorInPicture(editor, 0.56, 0.89), { interval: 1000 }).toEqual([10, 0, 0]);
});

test('the picture of a board shows how something begins that is longer than any page', async () => {
  // At 400,000 pixels the rectangle fits into no ordinary picture, so a cut or an empty result
  // would show as another colour in the middle.
  const long = '<component type="QZ_Rectangle2" eid="r0" cid="r0" x="0" y="0" w="1000" h="400000"></component>';
  const { editor } = await openProject(await shareApplication(), [long], 'mindcove');
  await paintRed(editor);
  await expect.poll(() => colorInPicture(editor, 0.3, 0.5), { interval: 1000 }).toEqual([10, 0, 0]);
});

async function paintRed(editor: Page): Promise<void> {
  await editor.evaluate(() => {
    // The property takes a list of two colours. With both alike, the rectangle is the same red
    // wherever a pixel is read.
    qz_main.editorController?.getComponentById('r0')?.e2xml.addPropArray('fillColors', ['#ff0000', '#ff0000'], 'String');
  });
  // Saving comes last, since it brings about the new picture.
  await save(editor);
}

/** The tenths of red, green and blue at a place of the page's picture, which is named in parts of its size. */
async function colorInPicture(editor: Page, x: number, y: number): Promise<number[] | undefined> {
  const address = await editor.evaluate(() => qz_main.editorController?.page?.thumbnailURL ?? '');
  // The address alone is refused, so the request names the editor's page as its referer.
  const response = await editor.request.get(address, { headers: { referer: editor.url() } });
  // Undefined equals no expected colour, so a poll tries again until the picture exists.
  if (!response.ok()) return undefined;
  const { data, info } = await sharp(await response.body())
    .removeAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true });
  // Without alpha a pixel takes three bytes, and rows follow one another. In a picture of 200 by
  // 100, the place 0.5, 0.5 is row 50, column 100, so its bytes begin at 3 * (50 * 200 + 100) =
  // 30300. Both parts must stay below 1.
  const at = 3 * (Math.round(y * info.height) * info.width + Math.round(x * info.width));
  // Tenths hide the small errors of a compressed picture: 255 becomes 10, and so does 245, as 245
  // / 25.5 is 9.6.
  return [...data.subarray(at, at + 3)].map((value) => Math.round(value / 25.5));
}

test('an outage is shown, and what was drawn meanwhile is saved when the service is back', async () => {
  const app = await shareApplication();
  const { editor, user, project } = await openProject(app, rectangles(1));
  const calls = '**/remote/**';
  // Calls to the service fail from here on, while the window and its scripts keep running.
  await editor.route(calls, (route) => route.abort());
  await write(editor, 'during the outage');
  await saveButton(editor).click();
  await editor.getByText('Not saved yet').waitFor();
  await editor.unroute(calls);
  // Nothing is pressed after the service is back. That the button goes shows that the editor tried
  // again by itself, and closing before that would lose the edit.
  await saveButton(editor).waitFor({ state: 'detached' });
  await editor.close();
  const next = await openEditor(app, user, project);
  await expect.poll(() => texts(next)).toEqual(['during the outage']);
});

test('a window of 1280 pixels says that the disk is full, in its bar and in the notice', async () => {
  const { editor } = await openProject(await shareApplication(), rectangles(1));
  await editor.setViewportSize({ width: 1280, height: 760 });
  await editor.evaluate(() => {
    // The function is made in the browser, because functions cannot be passed to `evaluate` as
    // arguments. It takes the place of the store's `savePage`, so the next edit meets the error.
    const refuse = () => Promise.reject(new Error('The disk is full, so nothing was saved. Make room on it, and try again.'));
    Object.assign(qz_main.editorController?.store ?? {}, { savePage: refuse });
  });
  await write(editor, 'unsaved');
  await editor.locator('.qz-notice').getByText('The disk is full').waitFor();
  const reason = editor.locator('.editor-bar').getByText('The disk is full', { exact: true });
  // The content's width minus the visible width is the part that is cut off. With 0 the whole
  // sentence fits into the bar at this window size.
  await expect
    .poll(() => reason.evaluate(({ parentElement }) => (parentElement?.scrollWidth ?? 0) - (parentElement?.clientWidth ?? 0)))
    .toBe(0);
});

test('a window that ends without warning leaves its unsaved work to the next', async () => {
  const app = await shareApplication();
  const { editor, user, project } = await openProject(app, rectangles(1));
  await cutOff(editor);
  await write(editor, 'unsaved');
  // `evaluate` waits for the promise, so the draft is written before the window crashes.
  await editor.evaluate(() => qz_main.editorController?.keepDrafts());
  const crashed = editor.waitForEvent('crash');
  void editor.goto('chrome://crash').catch(() => {});
  await crashed;
  await editor.close();
  const next = await openEditor(app, user, project);
  await expect.poll(() => texts(next)).toEqual(['unsaved']);
  // A draft is used up once it has been taken over; if it stayed, a later window could bring back
  // old work.
  await expect.poll(() => next.evaluate(() => qz_main.editorController?.drafts?.list())).toEqual([]);
});

test('an editor hears when the application goes offline, and when it is back', async () => {
  const app = await shareApplication();
  const { editor } = await openProject(app);
  const icons = editor.getByRole('button', { name: 'Icons', exact: true });
  await icons.waitFor();
  await app.ask(editor, 'setOffline', true);
  // The panel's button serves as the sign: it is removed while the application is offline and
  // comes back without a reload.
  await icons.waitFor({ state: 'detached' });
  await app.ask(editor, 'setOffline', false);
  await icons.waitFor();
});
