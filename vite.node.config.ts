import { defineConfig } from 'vite';

/** Builds what runs in Node, the main process with its boot and the local service, into `out/node`. */
export default defineConfig({
  build: {
    ssr: true,
    outDir: 'out/node',
    emptyOutDir: true,
    target: 'node20',
    // The world of the maps loads when it is first asked for.
    chunkSizeWarningLimit: 10_000,
    rolldownOptions: {
      input: { boot: 'app/boot.ts', main: 'app/main.ts', service: 'service/main.ts', 'write-library': 'service/write-library.ts' },
    },
  },
});
