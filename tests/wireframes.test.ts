/*
 * Checks the wireframe component at three depths: drawing code called directly in Node, a service
 * route asked over HTTP, and editor windows driven by mouse and keys. The browser tests put a
 * wireframe with the id `w` on a page, its widgets encoded in the `wireframeData` property, and
 * find it again as `#w`. Results are read from what the window draws or from the document that the
 * component holds, mostly by polling, because they arrive some time after the input. Two tests
 * need a counterpart: a second window on the same table, and a second project that receives a
 * copied group.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, inject, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { catalogText } from '#editor/powerups/wireframe/drawing/catalogue.ts';
import { render } from '#editor/powerups/wireframe/drawing/screen.ts';
import { startService } from '#service/server.ts';
import { boxOf } from './harness/box-of.ts';
import { Hand } from './harness/Hand.ts';
import { openEditor, openProject, pageXML } from './harness/open-project.ts';
import { openTogether } from './harness/open-together.ts';
import { shareApplication } from './harness/share-application.ts';
import { typeInField } from './harness/type-in-field.ts';

test('screens are drawn, and agents told of the widgets, also where there is no page', async () => {
  const nodes = [{ id: 'go', type: 'button', x: 20, y: 20, w: 140, h: 40, props: { text: 'Sign up' } }];
  expect(render({ nodes }, { device: 'phone', theme: 'sketch' })).toContain('>Sign up</text>');
  expect(catalogText()).toContain('button (140x40)');
  // A fresh folder and port 0, which leaves the choice of a free port to the system, keep parallel
  // runs apart. The service is closed before its folder is removed, since it may use it until
  // then.
  const data = await mkdtemp(join(tmpdir(), 'quazel-widgets-'));
  const { url, close } = await startService({ data, port: 0, report: console.error, pages: join(inject('build'), 'pages') });
  const reply = await fetch(`${url}call/api/mcpcatalog/wireframe`);
  await close();
  await rm(data, { recursive: true });
  expect([reply.headers.get('content-type'), await reply.text()]).toEqual(['text/plain; charset=utf-8', catalogText()]);
});

test('a picture is dropped on a screen also where it lines up, and new widgets show beside the drawer that they come from', async () => {
  const nodes = [{ id: 'go', type: 'button', x: 16, y: 20, w: 358, h: 44 }];
  const app = await shareApplication();
  const { editor, user, project } = await openProject(app, [
    `<component type="QZ_Wireframe_ID" eid="w" cid="w" x="40" y="20" w="390" h="872"><settings>
      <property name="wireframeData" type="String">${encodeDocument({ version: 1, nodes, device: 'phone' })}</property></settings></component>`,
  ]);
  const green = await sharp({ create: { width: 300, height: 200, channels: 3, background: '#2f6b4f' } })
    .png()
    .toBuffer();
  const picture = { project: project.id, uid: 'photo', filename: 'photo.png', mime: 'image/png' };
  await (await app.service()).upload(user, 'upload', picture, new Uint8Array(green));
  await editor.getByRole('button', { name: 'Images', exact: true }).click();
  const { x, y } = await boxOf(editor.locator('#w'));
  await editor.getByRole('button', { name: 'photo.png', exact: true }).hover();
  // Starts the drag on the hovered picture. The moves that follow pass 255.5, 360 and 215.5, 320
  // from the corner of the screen and end at 195.5, 300, so the pointer approaches the middle
  // instead of jumping onto it.
  await editor.mouse.down();
  // The guide through the middle of the screen comes to lie under the resting pointer.
  for (const way of [60, 20, 0]) await editor.mouse.move(x + 195.5 + way, y + 300 + way);
  // Letting go before a guide shows would test an ordinary drop, without a line under the pointer.
  await editor.locator('.editor-guides > .is-line').first().waitFor();
  await editor.mouse.up();
  const dropped = editor.locator('#w image');
  await dropped.waitFor();

  await editor.getByRole('button', { name: 'Add a widget' }).click();
  await editor.getByPlaceholder('Search widgets').fill('toggle');
  await editor.getByRole('dialog', { name: 'Widgets' }).getByRole('button', { name: 'Toggle', exact: true }).click();
  const toggle = editor.locator('#w .wf-node', { hasText: 'Notifications' });
  await toggle.waitFor();
  // The gap between the right edge of the toggle and the left edge of the drawer. With the drawer
  // at 900 and a toggle 50 wide at 600 it is 900 - 600 - 50 = 250; zero or less means that they
  // touch or overlap.
  const room = async () => {
    const [drawer, added] = await Promise.all([editor.getByRole('dialog', { name: 'Widgets' }).boundingBox(), toggle.boundingBox()]);
    return (drawer?.x ?? 0) - (added?.x ?? 0) - (added?.width ?? 0);
  };
  await expect.poll(room).toBeGreaterThan(0);
});

test('two people write in one table at one moment: every letter is there once, in its own row', async () => {
  // The table brings no rows of its own, so the names and roles looked for below are the ones it
  // shows by default.
  const nodes = [{ id: 't', type: 'table', x: 0, y: 0, w: 560, h: 156 }];
  const { ada, grace } = await openTogether('Editor', [
    `<component type="QZ_Wireframe_ID" eid="w" cid="w" x="40" y="20" w="600" h="432"><settings><property name="device" type="String">none</property>
      <property name="wireframeData" type="String">${encodeDocument({ version: 1, nodes, device: 'none' })}</property></settings></component>`,
  ]);
  const rows = (window: Page) =>
    window.evaluate(() => {
      // Without the component an empty object stands in, and taking `nodes` from its undefined
      // document throws. A window that is not ready therefore fails the reading instead of passing
      // for an empty table.
      const { nodes } = Reflect.get(qz_main.editorController?.page?.getComponentByCID('w') ?? {}, 'document');
      return nodes[0].props?.rows as string[][];
    });
  const openCell = async (window: Page, text: string) => {
    // Both windows show the same area, so the cell is in view whatever was on screen before.
    await window.evaluate(() => qz_main.editorController?.showBox({ x: 0, y: 0, width: 700, height: 500 }));
    const cell = window.locator('#w').getByText(text, { exact: true });
    await cell.dblclick({ force: true });
    await window.getByRole('textbox', { name: 'Text', exact: true }).waitFor();
  };
  // Both cells are open before either person writes, which makes the two series of edits overlap.
  await Promise.all([openCell(ada, 'Jonas Weber'), openCell(grace, 'Developer')]);
  const write = async (window: Page, letters: string) => {
    for (const letter of letters) {
      // Shift+Enter and Enter lead out of the cell and back, so each letter becomes an edit of its
      // own. The first letter replaces the old name; End then puts the caret behind the text, so
      // that "b" makes "ab" rather than taking the place of "a".
      await window.keyboard.type(letter);
      await window.keyboard.press('Shift+Enter');
      await window.keyboard.press('Enter');
      await window.keyboard.press('End');
    }
  };
  await Promise.all([write(ada, 'abcdefgh'), write(grace, 'stuvwxyz')]);
  const written = ['abcdefgh', 'stuvwxyz', 'Away'];
  // Read in Ada's window, the row holds her column, Grace's column and the untouched third one, so
  // neither person's edits have overwritten the row as a whole.
  await expect.poll(async () => (await rows(ada))[1]).toEqual(written);

  // Grace puts a row above while Ada writes.
  await grace.keyboard.press('Escape');
  // Typed before the rows change place, as the "?" below is typed after it. Both must end up in
  // the same cell although its row moves from index 1 to index 0.
  await ada.keyboard.type('!');
  await grace.getByRole('button', { name: 'Edit data' }).click();
  await typeInField(grace, 'Zoe');
  await grace.getByRole('button', { name: 'Sort by column 1' }).click();
  // Index 0 shows that the sorting has reached Ada. The text is compared without the "!", which is
  // still in her open field and not in the document.
  await expect.poll(async () => (await rows(ada))[0]?.[0]).toBe('abcdefgh');
  await ada.keyboard.type('?');
  await ada.keyboard.press('Escape');
  await expect.poll(() => rows(grace)).toEqual([['abcdefgh!?', 'stuvwxyz', 'Away'], expect.anything(), ['Zoe', 'Designer', 'Active']]);
  // One undo takes back what Ada wrote since she opened the cell, down to "Jonas Weber", and
  // leaves Grace's column, her new name and her sorting alone.
  await ada.keyboard.press('Control+z');
  await expect.poll(() => rows(grace)).toEqual([['Jonas Weber', 'stuvwxyz', 'Away'], expect.anything(), ['Zoe', 'Designer', 'Active']]);
});

const frame = (nodes: readonly object[]) => `<component type="QZ_Wireframe_ID" eid="w" cid="w" x="40" y="20" w="390" h="872"><settings>
  <property name="wireframeData" type="String">${encodeDocument({ version: 1, nodes, device: 'phone' })}</property></settings></component>`;

/** Goes into the wireframe, and presses the keys of the clipboard there. */
async function useClipboard(window: Page, type: 'copy' | 'paste', text = ''): Promise<string> {
  return window.evaluate(
    ([type, text]) => {
      const clipboardData = new DataTransfer();
      if (text) clipboardData.setData('text/plain', text);
      // Handlers run before `dispatchEvent` returns, so what a copy puts into the transfer object
      // can be read on the next line. Handing it back as a string lets it outlive the window and
      // go to another one.
      document.activeElement?.dispatchEvent(new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }));
      return clipboardData.getData('text/plain');
    },
    [type, text] as const,
  );
}

test('a group goes into a wireframe of another project with the picture that it shows', async () => {
  const app = await shareApplication();
  const { user, project, editor } = await openProject(app, []);
  const service = await app.service();
  const square = await sharp({ create: { width: 300, height: 200, channels: 3, background: '#2f6b4f' } })
    .png()
    .toBuffer();
  const picture = { project: project.id, uid: 'photo', filename: 'photo.png', mime: 'image/png' };
  await service.upload(user, 'upload', picture, new Uint8Array(square));
  const src = `${project.id}/${project.id}/images/photo`;
  const group = { id: 'g', type: 'box', x: 40, y: 100, w: 240, h: 220, props: { layout: 'none', border: 'none', fill: 'none', pad: 0 } };
  const nodes = [
    group,
    { id: 'p', type: 'image', x: 40, y: 100, w: 240, h: 160, parent: 'g', props: { src: `/${src}` } },
    { id: 'b', type: 'button', x: 40, y: 280, w: 140, h: 40, parent: 'g' },
  ];
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  // Saved through the service behind the open window, which is why the editor has to be reloaded.
  await projects.savePage(user, { projectid: project.id, eid: 'first', name: 'First', data: pageXML([frame(nodes)]) });
  await editor.reload();
  const enter = async (window: Page) => {
    await window.waitForFunction(() => qz_main.editorController?.pageloaded);
    await window.evaluate(() => qz_main.editorController?.showBox({ x: 0, y: 0, width: 500, height: 500 }));
    // Taken as page coordinates, the point is inside the frame, which starts at 40, 20, but below
    // the group, which ends at 20 + 100 + 220 = 340. The double click so meets bare screen and
    // enters the wireframe.
    await new Hand(window).doubleClick([300, 460]);
    await window.locator('#w .stage-tools').waitFor({ state: 'attached' });
  };
  await enter(editor);
  // Within the frame this is 110, 180, a point on the picture. One click there still takes the
  // whole group, as the count of three at the end shows.
  await new Hand(editor).click([150, 200]);
  const copied = await useClipboard(editor, 'copy');
  await editor.close();

  const data = '<qzproject><page eid="other" pageName="Other"></page></qzproject>';
  await projects.create(user, { id: 'other', title: 'Other', projectType: 'uidrawing', drawingType: 'wireframe', data });
  await projects.savePage(user, { projectid: 'other', eid: 'other', name: 'Other', data: pageXML([frame([])]) });
  const other = await openEditor(app, user, await projects.getProjectInfoData(user.company, 'other'));
  await enter(other);
  await useClipboard(other, 'paste', copied);
  // An empty string while there is no picture keeps the poll going. The address must name the
  // project `other`: the copied node pointed to the first project, so the paste has to bring the
  // picture along.
  const shown = () => other.evaluate(() => document.querySelector('#w image')?.getAttribute('xlink:href') ?? '');
  await expect.poll(shown).toContain('/projects/other/images/photo');
  await expect.poll(() => other.locator('#w .wf-node').count()).toBe(3);
});
