import { readdirSync } from 'node:fs';
import { defineConfig } from 'vite';

const pages = readdirSync(new URL('pages', import.meta.url)).filter((name) => name.endsWith('.html'));

/** Builds every page of `pages/`. */
export default defineConfig({
  root: 'pages',
  base: './',
  plugins: [
    {
      name: 'shapes-stay-in-the-service',
      enforce: 'pre',
      resolveId: {
        filter: { id: /^zod$/ },
        handler(_id, importer) {
          if (importer?.includes('/contract/')) this.error(`A page imports ${importer}, which only the service runs: use "import type".`);
        },
      },
    },
  ],
  build: {
    target: 'chrome140',
    rolldownOptions: {
      input: pages.map((name) => `pages/${name}`),
      // Saved pages hold the class names of components.
      output: { keepNames: true },
      checks: { bundlerTimings: false },
    },
  },
});
