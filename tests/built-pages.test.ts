import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, inject, test } from 'vitest';

const folder = join(inject('build'), 'pages');

test('every built page loads the common styles first, so that its own override them', () => {
  const pages = readdirSync(folder).filter((name) => name.endsWith('.html'));
  const firstSheets = pages.map((page) => /assets\/[^"]+\.css/.exec(readFileSync(join(folder, page), 'utf8'))?.[0]);
  expect([...new Set(firstSheets)]).toEqual([expect.any(String)]);
});

test('no style has the browser look at the whole window whenever an element comes', () => {
  const assets = join(folder, 'assets');
  const texts = readdirSync(assets).flatMap((name) => (name.endsWith('.css') ? readFileSync(join(assets, name), 'utf8') : []));
  const asked = texts.flatMap((text) => text.match(/:has\((?:[^()]|\([^()]*\))*\)/g) ?? []);
  expect(asked.length).toBeGreaterThan(50);
  expect(asked.filter((condition) => /[*]|:not\(/.test(condition))).toEqual([]);
});
