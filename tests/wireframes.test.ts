import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, inject, test } from 'vitest';
import { encodeDocument } from '../contract/powerups/document.ts';
import { catalogText } from '../pages/internal/editor/components/powerups/wireframe/drawing/catalogue.ts';
import { render } from '../pages/internal/editor/components/powerups/wireframe/drawing/screen.ts';
import { startService } from '../service/server.ts';
import { openProject } from './harness/open-project.ts';
import { startApplication } from './harness/start-application.ts';

test('screens are drawn, and agents told of the widgets, also where there is no page', async () => {
  const nodes = [{ id: 'go', type: 'button', x: 20, y: 20, w: 140, h: 40, props: { text: 'Sign up' } }];
  expect(render({ nodes }, { device: 'phone', theme: 'sketch' })).toContain('>Sign up</text>');
  expect(catalogText()).toContain('button (140x40)');
  const data = await mkdtemp(join(tmpdir(), 'quazel-widgets-'));
  const { url, close } = await startService({ data, port: 0, report: console.error, pages: join(inject('build'), 'pages') });
  const reply = await fetch(`${url}call/api/mcpcatalog/wireframe`);
  await close();
  await rm(data, { recursive: true });
  expect([reply.headers.get('content-type'), await reply.text()]).toEqual(['text/plain; charset=utf-8', catalogText()]);
});

test('a picture is dropped on a screen also where it lines up, and new widgets show beside the drawer that they come from', async () => {
  const nodes = [{ id: 'go', type: 'button', x: 16, y: 20, w: 358, h: 44 }];
  const app = await startApplication();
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
  const { x = 0, y = 0 } = (await editor.locator('#w').boundingBox()) ?? {};
  await editor.getByRole('button', { name: 'photo.png', exact: true }).hover();
  await editor.mouse.down();
  // The guide through the middle of the screen comes to lie under the resting pointer.
  for (const way of [60, 20, 0]) await editor.mouse.move(x + 195.5 + way, y + 300 + way);
  await editor.locator('.editor-guides > .is-line').first().waitFor();
  await editor.mouse.up();
  const dropped = editor.locator('#w image');
  await dropped.waitFor();

  await editor.getByRole('button', { name: 'Add a widget' }).click();
  await editor.getByPlaceholder('Search widgets').fill('toggle');
  await editor.getByRole('dialog', { name: 'Widgets' }).getByRole('button', { name: 'Toggle', exact: true }).click();
  const toggle = editor.locator('#w .wf-node', { hasText: 'Notifications' });
  await toggle.waitFor();
  const drawer = await editor.getByRole('dialog', { name: 'Widgets' }).boundingBox();
  const added = await toggle.boundingBox();
  expect((added?.x ?? 0) + (added?.width ?? 0)).toBeLessThan(drawer?.x ?? 0);
});
