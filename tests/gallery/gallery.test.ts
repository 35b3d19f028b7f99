import { readdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { Browser, BrowserContext, CDPSession, Route } from 'playwright';
import { createServer, type ViteDevServer } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { drawArtwork } from '#service/managers/artwork/index.ts';
import { drawingData } from '../../scripts/drawing-data.mjs';
import { launchBrowser } from '../../scripts/launch-browser.mjs';
import { patience } from '../harness/patience.ts';
import { photograph } from '../harness/photograph.ts';
import { weakTexts } from './contrast.ts';

const root = join(import.meta.dirname, '../..');
const names = readdirSync(join(import.meta.dirname, 'sections')).map((file) => basename(file, '.ts'));
let server: ViteDevServer;
let browser: Browser;
/** All sections share one cache. */
let context: BrowserContext;

beforeAll(async () => {
  server = await createServer({
    root,
    configFile: false,
    plugins: [drawingData()],
    publicDir: 'pages/public',
    cacheDir: join(root, '.cache/gallery'),
    // A package that is new since the last run would be found while a page loads, which then waits for modules that are no more.
    optimizeDeps: { entries: ['tests/gallery/gallery.ts', 'tests/gallery/sections/*.ts'], force: true },
    server: { host: '127.0.0.1', port: 0, hmr: false, watch: null },
    logLevel: 'error',
  });
  await server.listen();
  browser = await launchBrowser();
  context = await browser.newContext({ viewport: { width: 1440, height: 900 } });
  context.setDefaultTimeout(patience);
});

afterAll(async () => {
  await browser?.close();
  await server?.close();
});

/** Each new journey is stored with this title on a grey of its own, and the rule for its words is the same wherever one is read. */
const ofStoredColours = 'Customer Journey: 4.02';

test.each(names)('%s: no error, readable texts in both themes, a name for every control', async (name) => {
  const page = await context.newPage();
  // A page with a route has no cache, so only the section that needs one gets it.
  if (name === 'kinds') {
    await page.route('**/files/app/lattico/illustrations/*/*', serveIllustration);
    await page.route('**/webfonts/faces?*', (route) => route.fulfill({ contentType: 'text/css', body: '' }));
    // Maps have a sea without land.
    await page.route('**/call/api/tiles', (route) => route.fulfill({ json: { maxzoom: 0, attribution: '', needsToken: false } }));
    await page.route('**/call/api/tiles/**', (route) => route.fulfill({ body: '' }));
  }
  const errors: string[] = [];
  page.on('pageerror', (error) => errors.push(error.message));
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()));
  await page.goto(`${server.resolvedUrls?.local[0]}tests/gallery/gallery.html#${name}`);
  await page.locator('main section').first().waitFor();
  await page.evaluate(() => document.fonts.ready);
  const height = await page.locator('.qz-parts').evaluate((parts) => parts.scrollHeight);
  await page.setViewportSize({ width: 1440, height: Math.max(500, height + 60) });
  const protocol = await context.newCDPSession(page);
  await forceStates(protocol);
  for (const theme of ['light', 'dark'] as const) {
    await page.evaluate((theme) => Object.assign(document.body.dataset, { theme }), theme);
    // Pop-ups and colours fade in; text is measured once they stand.
    await page.waitForTimeout(400);
    const find = async () => (await page.evaluate(weakTexts)).filter((text) => text !== ofStoredColours);
    await expect.poll(find, { message: `${name}, ${theme}` }).toEqual([]);
    await photograph(page, name, [theme]);
  }
  const tree = (await protocol.send('Accessibility.getFullAXTree')).nodes;
  const nameless = tree.filter(({ ignored, role, name }) => !ignored && controls.has(role?.value) && !name?.value);
  await page.close();
  expect({ errors, nameless: nameless.map(({ role }) => role?.value) }).toEqual({ errors: [], nameless: [] });
});

/** No service runs beside the gallery: illustrations are drawn here, by the service's own code. */
async function serveIllustration(route: Route): Promise<void> {
  const [pack = '', file = ''] = route.request().url().split('/').slice(-2);
  const body = await drawArtwork('illustrations', pack, file);
  await route.fulfill(body ? { contentType: 'image/svg+xml', body } : { status: 404 });
}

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
