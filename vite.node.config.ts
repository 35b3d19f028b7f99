import { defineConfig } from 'vite';

/** Builds what runs in Node, the main process with its boot and the local service, into `out/node`. */
export default defineConfig({
  ssr: {
    // Packages are built in: each start would read hundreds of small files. Those with compiled code cannot be, and some load only when used.
    noExternal: true,
    // The compilers of the web server's schemas are never loaded.
    external: [
      '@fastify/ajv-compiler',
      '@fastify/fast-json-stringify-compiler',
      '@photostructure/sqlite',
      'sharp',
      '@napi-rs/keyring',
      '@ai-sdk/openai-compatible',
      'ai',
      'css-tree',
      'openid-client',
      'piscina',
      'web-push',
      'werift',
    ],
  },
  build: {
    ssr: true,
    outDir: 'out/node',
    emptyOutDir: true,
    target: 'node20',
    // The world of the maps loads when it is first asked for.
    chunkSizeWarningLimit: 10_000,
    rolldownOptions: {
      input: {
        boot: 'app/boot.ts',
        main: 'app/main.ts',
        service: 'service/main.ts',
        administrate: 'service/administrate.ts',
        thread: 'service/thread.ts',
        'write-library': 'service/write-library.ts',
        bridge: 'bridge/main.ts',
      },
    },
  },
});
