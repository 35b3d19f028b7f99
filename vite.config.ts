import { readdirSync } from 'node:fs';
import { defineConfig } from 'vite';

const pages = readdirSync(new URL('pages', import.meta.url)).filter((name) => name.endsWith('.html'));

/** Builds every page of `pages/` into `out/pages`. */
export default defineConfig({
  root: 'pages',
  base: './',
  build: {
    outDir: '../out/pages',
    emptyOutDir: true,
    target: 'chrome130',
    // Saved pages hold the class names of components.
    rolldownOptions: { input: pages.map((name) => `pages/${name}`), output: { keepNames: true } },
  },
});
