import { execFile } from 'node:child_process';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig, type Plugin } from 'vitest/config';
import { drawingData } from './scripts/drawing-data.mjs';
import { quietBrowser } from './scripts/launch-browser.mjs';

/** Gives a file to a program of this machine, for tests in pages, and answers what that makes of it. Both are in base64. */
async function filter(_context: unknown, program: string, options: string[], file: string): Promise<string> {
  // All pages talk to this process, and would wait if it did.
  const running = promisify(execFile)(program, options, { encoding: 'buffer', maxBuffer: 2 ** 28 });
  // Some programs end before they have read all.
  running.child.stdin?.on('error', () => {}).end(Buffer.from(file, 'base64'));
  const { stdout, stderr } = await running;
  if (!stdout.length) throw new Error(`${program}: ${stderr}`);
  return stdout.toString('base64');
}

/** Has the browser keep the modules, which each test file loads anew. By itself it asks for every one whether that has changed. */
const keepModules = (): Plugin => ({
  name: 'keep-modules',
  configureServer({ middlewares }) {
    middlewares.use((_request, response, next) => {
      const { setHeader } = response;
      response.setHeader = (name, value) => setHeader.call(response, name, value === 'no-cache' ? 'max-age=86400' : value);
      next();
    });
  },
});

/** Addresses of these domains count as confirmed, accounts are made at once, and numbers read as in English wherever the tests run. */
const env = { QZ_TRUSTED_MAIL_DOMAINS: 'example.com x.org', QZ_QUICK_PASSWORDS: '1', LC_ALL: 'C.UTF-8' };

// Every browser that a test starts inherits it: those of this machine's user have other fonts.
process.env.FONTCONFIG_FILE = join(import.meta.dirname, 'scripts/test-fonts.conf');

const sameExamples = 'scripts/same-examples.ts';

/** Looks only at the sources. */
const order = 'tests/rooms.test.ts';

const inNode = { env, setupFiles: sameExamples, testTimeout: 300_000, hookTimeout: 300_000, expect: { poll: { timeout: 60_000 } } };

/** Has one process run many files, which then load the service only once. */
const together = { isolate: false, setupFiles: [sameExamples, 'scripts/put-back.ts'] };

/** Logic runs in Node, page classes in Chromium, and `tests/` drives the whole application. */
export default defineConfig({
  test: {
    // Translating the first modules takes minutes where many programs share the processor. That of a project is not looked at.
    browser: { connectTimeout: 600_000 },
    projects: [
      { test: { ...inNode, ...together, name: 'node', include: ['{contract,bridge,service,scripts}/**/*.test.ts', order] } },
      // The main process reads its settings once, when it loads: each file has a process of its own.
      { test: { ...inNode, name: 'main process', include: ['app/**/*.test.ts'] } },
      {
        // What answers differently to other computers than to its own.
        test: {
          ...inNode,
          ...together,
          name: 'team',
          env: { ...env, QZ_ADDRESS: 'https://boards.example' },
          include: [
            'service/server.test.ts',
            'service/base/*.test.ts',
            'service/store/Backups.test.ts',
            'service/managers/{account,administration,artifact-library,artifacts,designs,pictures,powerups,projects,prototypes}/*.test.ts',
          ],
        },
      },
      {
        plugins: [drawingData(), keepModules()],
        // By itself a test runner has libraries come as their developers want them: with checks, which take a seventh of the time.
        resolve: { conditions: ['module', 'browser', 'production'] },
        // Found only while the tests run, it would reload those under way.
        optimizeDeps: {
          include: [
            'socket.io-client',
            'lit/directives/ref.js',
            'lit/directives/join.js',
            'lit/directives/guard.js',
            'lit/directives/cache.js',
            'lit/async-directive.js',
            'marked',
            'ical.js',
            'mediabunny',
            '@mediabunny/aac-encoder',
            'modern-gif',
            'lit/directives/class-map.js',
            'linebreak',
            '@borgar/fx',
            '@formulajs/formulajs',
            'write-excel-file/universal',
            'fuzzysort',
            'fountain-js',
            'file-type',
            'elkjs/lib/elk-api.js',
            '@tiptap/core',
            '@tiptap/starter-kit',
            '@tiptap/extension-table',
            '@tiptap/pm/history',
            '@tiptap/pm/model',
            '@tiptap/pm/state',
            '@tiptap/pm/transform',
            'prettier/standalone',
            'prettier/plugins/babel',
            'prettier/plugins/estree',
            '@tiptap/pm/commands',
            '@tiptap/pm/schema-list',
            'mdast-util-gfm',
            'mdast-util-to-markdown',
            '@lezer/highlight',
            '@codemirror/lang-markdown',
            '@codemirror/language-data',
            '@codemirror/commands',
            '@codemirror/language',
            '@codemirror/state',
            '@codemirror/view',
            'fast-check',
          ],
        },
        test: {
          name: 'pages',
          // All files share one server and one browser, where each click waits behind the modules that the others fetch.
          sequence: { groupOrder: 1 },
          maxWorkers: 4,
          testTimeout: 240_000,
          hookTimeout: 120_000,
          setupFiles: [
            ...(process.env.QZ_SLOW ? ['tests/harness/slow-frames.mjs'] : []),
            sameExamples,
            'pages/internal/editor/testing/fresh-page.ts',
          ],
          // What is first used is translated and fetched file by file, which on a busy machine takes seconds.
          expect: { poll: { timeout: 60_000 } },
          include: ['pages/**/*.test.ts'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            commands: { filter },
            // A click and `expect.element` would else wait as long as the whole test may take.
            provider: playwright({ launchOptions: { executablePath: quietBrowser }, actionTimeout: 60_000 }),
            instances: [{ browser: 'chromium', viewport: { width: 1280, height: 800 } }],
          },
        },
      },
      {
        test: {
          // The files of a process hand their applications on, and what they import takes long to load.
          ...together,
          name: 'application',
          env,
          include: ['tests/**/*.test.ts'],
          exclude: [order],
          globalSetup: 'tests/harness/build.ts',
          // Only what never comes is waited for so long: a busy machine takes its time for every step.
          testTimeout: 900_000,
          hookTimeout: 120_000,
          expect: { poll: { timeout: 120_000, interval: 100 } },
          // Each of these tests starts programs of its own: they wait for the others, and a few run at once. One more than there are
          // processors does its work while another waits; further ones only slow each other down.
          sequence: { groupOrder: 2 },
          maxWorkers: Math.min(4, availableParallelism() + 1),
        },
      },
    ],
  },
});
