import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { expect, test } from 'vitest';

const root = join(import.meta.dirname, '..');

/** The table of the architecture: what each room may import from besides itself. */
const rooms = new Map<string, string[]>();
for (const line of readFileSync(join(root, 'ARCHITECTURE.md'), 'utf8').split('\n')) {
  const [, room, , imports = ''] = line.split('|').map((cell) => cell.trim());
  if (room?.startsWith('`')) rooms.set(nameIn(room), imports.includes('`') ? imports.split(', ').map(nameIn) : []);
}

test('every file lies in a room of the architecture and imports only from where that allows', () => {
  const wrong: string[] = [];
  const seen = new Set<string>();
  for (const top of ['contract', 'app', 'pages', 'service']) {
    for (const name of readdirSync(join(root, top), { recursive: true, encoding: 'utf8' })) {
      const file = join(top, name);
      if (!file.endsWith('.ts')) continue;
      const room = roomOf(file);
      seen.add(room);
      if (!room) wrong.push(`${file} lies in no room`);
      if (file.endsWith('.test.ts')) continue;
      for (const [, target = ''] of readFileSync(join(root, file), 'utf8').matchAll(/(?:from|import)\s*\(?\s*'(\.[^']+)'/g)) {
        const imported = relative(root, join(root, dirname(file), target));
        if (![room, ...(rooms.get(room) ?? [])].includes(roomOf(imported))) wrong.push(`${file} imports ${imported}`);
      }
    }
  }
  expect(wrong).toEqual([]);
  expect([...rooms.keys()].filter((room) => !seen.has(room))).toEqual(['pages/styles', 'tests', 'bench', 'scripts']);
});

/** The innermost room around a file. */
function roomOf(file: string): string {
  const around = [...rooms.keys()].filter((room) => file.startsWith(`${room}/`));
  return around.sort((one, other) => other.length - one.length)[0] ?? '';
}

function nameIn(cell: string): string {
  return cell.replace(/^`(.+)\/`$/, '$1');
}
