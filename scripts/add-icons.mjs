// Adds Tabler icons to the ones that ship: node scripts/add-icons.mjs pencil pointer-filled
// They may go into another list than that of the windows: node scripts/add-icons.mjs path/to/icons.json pencil
import { readFileSync, writeFileSync } from 'node:fs';

const names = process.argv.slice(2).filter((name) => !name.endsWith('.json'));
const list = process.argv.find((name) => name.endsWith('.json')) ?? new URL('../pages/internal/common/icons.json', import.meta.url);
const icons = JSON.parse(readFileSync(list, 'utf8'));

for (const name of names) {
  const file = name.endsWith('-filled') ? `filled/${name.replace('-filled', '')}` : `outline/${name}`;
  const svg = readFileSync(new URL(`../node_modules/@tabler/icons/icons/${file}.svg`, import.meta.url), 'utf8');
  // The first path of an outline is its invisible frame.
  const paths = [...svg.matchAll(/<path d="([^"]+)"/g)].map(([, path]) => path);
  icons[name] = paths.join('');
}

const sorted = Object.fromEntries(Object.entries(icons).sort(([a], [b]) => (a < b ? -1 : 1)));
writeFileSync(list, `${JSON.stringify(sorted, null, 2)}\n`);
