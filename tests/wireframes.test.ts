import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, inject, test } from 'vitest';
import { catalogText } from '../pages/internal/editor/components/powerups/wireframe/drawing/catalogue.ts';
import { render } from '../pages/internal/editor/components/powerups/wireframe/drawing/screen.ts';
import { startService } from '../service/server.ts';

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
