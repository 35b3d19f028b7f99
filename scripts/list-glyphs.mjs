// Lists the icons of the icon font by category, for the icon picker. Run it when @tabler/icons-webfont gets another version.
import { readFileSync, writeFileSync } from 'node:fs';

/** @type {Record<string, { name: string, category: string, styles: { outline?: object } }>} */
const icons = JSON.parse(readFileSync(new URL('../node_modules/@tabler/icons/icons.json', import.meta.url), 'utf8'));

/** @type {Record<string, string>} */
const categories = {};
for (const { name, category, styles } of Object.values(icons)) {
  const title = category || 'Other';
  if (styles.outline) categories[title] = `${categories[title] ?? ''} ${name}`.trim();
}

const sorted = Object.fromEntries(Object.entries(categories).sort(([a], [b]) => (a < b ? -1 : 1)));
const list = new URL('../pages/internal/editor/components/settingparts/glyphs.json', import.meta.url);
writeFileSync(list, `${JSON.stringify(sorted, null, 2)}\n`);
