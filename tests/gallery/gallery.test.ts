import { mkdirSync, readdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { type Browser, type CDPSession, chromium } from 'playwright';
import { createServer, type ViteDevServer } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findBrowser } from '../../scripts/browser.mjs';
import { weakTexts } from './contrast.ts';

// Pictures of every section go to this folder; look at them after a change to the styles or a widget.
const pictures = join(tmpdir(), 'quazel-gallery');
const root = join(import.meta.dirname, '../..');
const names = readdirSync(join(import.meta.dirname, 'sections')).map((file) => basename(file, '.ts'));
let server: ViteDevServer;
let browser: Browser;

beforeAll(async () => {
  mkdirSync(pictures, { recursive: true });
  server = await createServer({
    root,
    configFile: false,
    cacheDir: join(root, '.cache/gallery'),
    optimizeDeps: { entries: ['tests/gallery/gallery.ts', 'tests/gallery/sections/*.ts'] },
    server: { host: '127.0.0.1', port: 0, hmr: false, watch: null },
    logLevel: 'error',
  });
  await server.listen();
  browser = await chromium.launch({ executablePath: findBrowser() });
});

afterAll(async () => {
  await browser?.close();
  await server?.close();
});

const cases = names.flatMap((name) => ['light', 'dark'].map((theme) => ({ name, theme })));

test.each(cases)('$name in $theme: no error, readable texts, a name for every control', async ({ name, theme }) => {
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 } });
  const errors: string[] = [];
  page.on('pageerror', (error) => errors.push(error.message));
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()));
  await page.goto(`${server.resolvedUrls?.local[0]}tests/gallery/gallery.html?theme=${theme}#${name}`);
  await page.locator('main section').first().waitFor();
  await page.evaluate(() => document.fonts.ready);
  const height = await page.locator('.qz-parts').evaluate((parts) => parts.scrollHeight);
  await page.setViewportSize({ width: 1440, height: Math.max(500, height + 60) });
  const protocol = await page.context().newCDPSession(page);
  await forceStates(protocol);
  // Opening pop-ups fade in; text is measured once they stand.
  await page.waitForTimeout(400);
  await page.screenshot({ path: join(pictures, `${name}-${theme}.png`) });
  const tree = (await protocol.send('Accessibility.getFullAXTree')).nodes;
  const nameless = tree.filter(({ ignored, role, name }) => !ignored && controls.has(role?.value) && !name?.value);
  const found = { errors, weak: await page.evaluate(weakTexts), nameless: nameless.map(({ role }) => role?.value) };
  await page.close();
  expect(found).toEqual({ errors: [], weak: [], nameless: [] });
});

const forcedStates = {
  '[data-state="hover"] *': ['hover'],
  '[data-state="focus"] :is(button, input, select)': ['focus', 'focus-visible'],
  '[data-state="focus"] :is(.qz-field, .qz-card)': ['focus-within'],
};

/** Samples in a `data-state` look as they do under the pointer or with the focus. */
async function forceStates(protocol: CDPSession): Promise<void> {
  await protocol.send('DOM.enable');
  await protocol.send('CSS.enable');
  const { root } = await protocol.send('DOM.getDocument', { depth: -1 });
  for (const [selector, forcedPseudoClasses] of Object.entries(forcedStates)) {
    const { nodeIds } = await protocol.send('DOM.querySelectorAll', { nodeId: root.nodeId, selector });
    for (const nodeId of nodeIds) await protocol.send('CSS.forcePseudoState', { nodeId, forcedPseudoClasses });
  }
}

const controls = new Set(
  'button checkbox combobox dialog grid link listbox menuitem radio radiogroup searchbox slider spinbutton switch tab textbox tree'.split(
    ' ',
  ),
);
