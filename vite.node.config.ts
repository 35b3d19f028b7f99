import { defineConfig } from 'vite';

/** Builds the two programs that run in Node, the main process and the local service, into `out/node`. */
export default defineConfig({
  build: {
    ssr: true,
    outDir: 'out/node',
    emptyOutDir: true,
    target: 'node20',
    rolldownOptions: { input: { main: 'app/main.ts', service: 'service/main.ts' } },
  },
});
