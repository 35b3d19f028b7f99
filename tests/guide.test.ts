import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';

const root = join(import.meta.dirname, '..');
const guide = join(root, 'guide');
const pages = readdirSync(guide).filter((name) => name.endsWith('.md'));
const all = (pattern: RegExp) =>
  pages.flatMap((page) => [...readFileSync(join(guide, page), 'utf8').matchAll(pattern)].map(([, found = '']) => ({ page, found })));

test('what the guide leads to is there, and it shows each of its pictures', () => {
  const links = all(/\]\(([^):#]+)\)/g);
  expect(links.filter(({ found }) => !existsSync(join(guide, found)))).toEqual([]);
  const shown = new Set(links.map(({ found }) => found));
  expect(readdirSync(join(guide, 'pictures')).filter((name) => !shown.has(`pictures/${name}`))).toEqual([]);
  expect(pages.filter((page) => page !== 'README.md' && !shown.has(page))).toEqual([]);
});

test('each control that the guide names in bold stands in the application', () => {
  const sources = ['pages', 'contract', 'extension'].flatMap((room) =>
    readdirSync(join(root, room), { recursive: true, encoding: 'utf8' })
      .filter((name) => /(?<!\.test)\.(?:ts|html)$/.test(name))
      .map((name) => readFileSync(join(root, room, name), 'utf8')),
  );
  // Whole texts: between quotes or tags, or alone on a line of markup. A tooltip may go on with its key.
  const texts = new Set(
    sources.flatMap((source) =>
      [...source.matchAll(/(?<=['"`>}]|^)\s*([^\s'"`<>{}][^'"`<>{}\n]*?)\s*(?: \(Ctrl \+ \d\))?(?=['"`<$]|$)/gm)].map(([, text]) => text),
    ),
  );
  expect(all(/\*\*([^*]+)\*\*/g).filter(({ found }) => !texts.has(found))).toEqual([]);
});
