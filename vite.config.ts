import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { defineConfig, runnerImport } from 'vite';
import { drawingData } from './scripts/drawing-data.mjs';
import { firstFrame } from './scripts/first-frame.mjs';
import { linksFirst } from './scripts/links-first.mjs';
import { runsAhead } from './scripts/runs-ahead.mjs';
import { startChunks } from './scripts/start-chunks.mjs';

const folder = join(import.meta.dirname, 'pages');
/** The scripts that ask the service for what their window will show. */
const asking = ['editor/main', 'dashboard'].map((place) => join(folder, 'internal', place, 'asked-ahead.ts'));
const pages = readdirSync(folder).flatMap((name) => (name.endsWith('.html') ? join(folder, name) : []));

const usualKinds = join(folder, 'internal/editor/main/usual-kinds.ts');

/** Builds every page of `pages/`. */
export default defineConfig({
  root: 'pages',
  base: './',
  plugins: [
    drawingData(),
    ...asking.map(runsAhead),
    linksFirst(),
    firstFrame(usualKinds, ['/editor.html', '/mindcove-editorview.html'], ['/dashboard.html']),
    {
      name: 'widgets-for-agents',
      async generateBundle() {
        const catalogue = join(folder, 'internal/editor/powerups/wireframe/drawing/catalogue.ts');
        const { module } = await runnerImport<{ catalogText(): string }>(catalogue, { configFile: false, root: folder });
        this.emitFile({ type: 'asset', fileName: 'wireframe-widgets.txt', source: module.catalogText() });
      },
    },
    {
      name: 'shapes-stay-in-the-service',
      enforce: 'pre',
      resolveId: {
        filter: { id: /^zod$/ },
        handler(_id, importer) {
          // Windows check what they hear from a program that is not ours alone.
          if (importer?.includes('/contract/') && !importer.endsWith('/agent-frames.ts'))
            this.error(`A page imports ${importer}, which only the service runs: use "import type".`);
        },
      },
    },
  ],
  // A push worker serves the pages of its own folder, and must be found again after an update.
  worker: {
    rolldownOptions: { output: { entryFileNames: ({ name }) => (name === 'push-worker' ? '[name].js' : 'assets/[name]-[hash].js') } },
  },
  build: {
    target: 'chrome140',
    // The libraries for PDFs and maps and the sets of icons are that large, and load only when they are used.
    chunkSizeWarningLimit: 1500,
    rolldownOptions: {
      input: pages,
      output: {
        // Saved pages hold the class names of components.
        keepNames: true,
        codeSplitting: { groups: [{ name: startChunks([...pages, ...asking], usualKinds), includeDependenciesRecursively: false }] },
      },
      checks: { bundlerTimings: false },
    },
  },
});
