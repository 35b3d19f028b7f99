/*
 * A picture is uploaded to one project, dragged from the library into the empty place of a design,
 * copied there and pasted into a design of a second project. Both designs start from the same
 * component, and the addresses of the drawn pictures tell which project a picture belongs to. The
 * copied text is all that the test carries from the first window to the second, since the first is
 * closed in between.
 */
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { Hand } from './harness/Hand.ts';
import { openEditor, openProject, pageXML } from './harness/open-project.ts';
import { shareApplication } from './harness/share-application.ts';

/** A design with one empty place for a picture. */
const designData = encodeDocument({ pages: [{ id: 'page', w: 1000, h: 1000, els: [{ type: 'image', x: 100, y: 100, w: 300, h: 300 }] }] });
const design = `<component type="QZ_Design_ID" eid="d" cid="d" x="40" y="40" w="400" h="428"><settings>
  <property name="designData" type="String">${designData}</property></settings></component>`;

const showDesign = (window: Page) => window.evaluate(() => qz_main.editorController?.showBox({ x: 0, y: 0, width: 700, height: 500 }));
/** The addresses of the pictures that show. */
const picturesOf = (window: Page) =>
  window.evaluate(async () => {
    // Decoding rejects for a picture that cannot be loaded, so an address counts only when its
    // picture really shows. While the place is empty there is nothing to wait for and the list is
    // empty.
    const pictures = [...document.querySelectorAll<SVGImageElement>('#d image')];
    await Promise.all(pictures.map((picture) => picture.decode()));
    return pictures.map((picture) => picture.getAttribute('href') ?? '');
  });
/** Presses the keys of the clipboard with this text in it, and answers what is there then. */
const useClipboard = (window: Page, type: 'copy' | 'paste', text = '') =>
  window.evaluate(
    ([type, text]) => {
      // The event brings its own DataTransfer, so the clipboard of the system plays no part.
      // Listeners run during dispatchEvent, so what a copy writes can be read right after it.
      const clipboardData = new DataTransfer();
      if (text) clipboardData.setData('text/plain', text);
      document.activeElement?.dispatchEvent(new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }));
      return clipboardData.getData('text/plain');
    },
    [type, text] as const,
  );

test('a picture is dragged from the library into its place, and comes along into a design of another project', async () => {
  const app = await shareApplication();
  const { user, project, editor } = await openProject(app, [design]);
  const service = await app.service();
  const picture = await sharp({ create: { width: 300, height: 200, channels: 3, background: '#2f6b4f' } })
    .png()
    .toBuffer();
  const entry = { project: project.id, uid: 'photo', filename: 'photo.png', mime: 'image/png' };
  await service.upload(user, 'upload', entry, new Uint8Array(picture));
  // The upload went to the service and not through this window, so the window loads the project
  // again before the library is used.
  await editor.reload();
  await editor.waitForFunction(() => qz_main.editorController?.pageloaded);
  await showDesign(editor);
  await editor.getByRole('button', { name: 'Images', exact: true }).click();
  await editor.getByRole('button', { name: 'photo.png', exact: true }).hover();
  await editor.mouse.down();
  const hand = new Hand(editor);
  // The page of 1000 is shown 400 wide from x 40, so the place spans 80 to 200 on the board. Both
  // steps end within it.
  for (const x of [120, 140]) await hand.to([x, 170]);
  await editor.mouse.up();
  await expect.poll(() => picturesOf(editor)).toEqual([expect.stringContaining(`/projects/${project.id}/images/photo`)]);
  await editor.locator('.stage-bar').waitFor();
  const copied = await useClipboard(editor, 'copy');
  await editor.close();

  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  const data = '<qzproject><page eid="other" pageName="Other"></page></qzproject>';
  // The second project is made through the manager, and its page is saved before the editor opens
  // it.
  await projects.create(user, { id: 'other', title: 'Other', projectType: 'uidrawing', drawingType: 'wireframe', data });
  await projects.savePage(user, { projectid: 'other', eid: 'other', name: 'Other', data: pageXML([design]) });
  const other = await openEditor(app, user, await projects.getProjectInfoData(user.company, 'other'));
  await showDesign(other);
  // This point is away from the empty place, which ends at x 200. The double click opens the
  // design for work inside it, and the tools must be there before the paste.
  await new Hand(other).doubleClick([300, 400]);
  await other.locator('#d .stage-tools').waitFor({ state: 'attached' });
  await useClipboard(other, 'paste', copied);
  // The copied address named the first project. After the paste there must be exactly one picture,
  // under the same uid but in the project "other".
  await expect.poll(() => picturesOf(other)).toEqual([expect.stringContaining('/projects/other/images/photo')]);
});
