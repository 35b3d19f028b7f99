// Builds the browser extension: node scripts/extension.mjs [FOLDER]
import { cpSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { step } from './progress.mjs';
import { setUp } from './setup.mjs';

const root = join(import.meta.dirname, '..', 'extension');
const folder = resolve(process.argv[2] ?? join(root, 'out'));

await setUp();
await step('Building the extension', async () => {
  // Loaded late: it needs the packages that the set-up installs.
  const { build } = await import('vite');
  const common = /** @type {const} */ ({ configFile: false, root, base: './', logLevel: 'warn' });
  const names = { entryFileNames: '[name].js' };
  const pages = ['popup.html', 'recorder.html', 'background.ts'].map((name) => join(root, name));
  await build({
    ...common,
    build: {
      outDir: folder,
      emptyOutDir: true,
      target: 'chrome120',
      modulePreload: false,
      rolldownOptions: { input: pages, output: names },
    },
  });
  // What runs in the page of somebody else is one plain script.
  for (const name of ['capture-page.ts', 'choose-part.ts', 'follow-pointer.ts']) {
    const output = /** @type {const} */ ({ ...names, format: 'iife' });
    await build({
      ...common,
      build: { outDir: folder, emptyOutDir: false, target: 'chrome120', rolldownOptions: { input: join(root, name), output } },
    });
  }
  for (const name of ['manifest.json', 'icon.png']) cpSync(join(root, name), join(folder, name));
});
console.log(`Open chrome://extensions in your browser, switch "Developer mode" on, choose "Load unpacked" and take\n${folder}`);
