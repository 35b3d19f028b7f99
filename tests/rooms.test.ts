import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { expect, test } from 'vitest';

const root = join(import.meta.dirname, '..');

/** What a room may import from besides itself; the first room that matches a file is its own. */
const rooms: Record<string, string[]> = {
  contract: [],
  'app/shell': ['contract'],
  app: ['contract', 'app/shell'],
  'pages/internal/common': ['contract'],
  'pages/internal/editor': ['contract', 'pages/internal/common'],
  'pages/internal/mindcove': ['contract', 'pages/internal/common', 'pages/internal/editor'],
  'pages/internal': ['contract', 'pages/internal/common'],
  'pages/modules': ['contract', 'pages/internal/common'],
  pages: ['contract', 'pages/internal', 'pages/modules'],
  service: ['contract'],
};

const roomOf = (path: string) => Object.keys(rooms).find((room) => path.startsWith(`${room}/`));

test('every room imports only from where the architecture allows', () => {
  const wrong: string[] = [];
  for (const top of ['contract', 'app', 'pages', 'service']) {
    for (const name of readdirSync(join(root, top), { recursive: true, encoding: 'utf8' })) {
      const file = join(top, name);
      const room = roomOf(file);
      if (!room || !file.endsWith('.ts') || file.endsWith('.test.ts')) continue;
      for (const [, target = ''] of readFileSync(join(root, file), 'utf8').matchAll(/(?:from|import)\s*\(?\s*'(\.[^']+)'/g)) {
        const imported = relative(root, join(root, dirname(file), target));
        const allowed = [room, ...(rooms[room] ?? [])].some((other) => imported.startsWith(`${other}/`));
        if (!allowed) wrong.push(`${file} imports ${imported}`);
      }
    }
  }
  expect(wrong).toEqual([]);
});
