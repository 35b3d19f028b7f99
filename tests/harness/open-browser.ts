/*
 * Builds the extension into a temporary folder, starts Chromium on a fresh profile with it, and
 * opens the extension's popup page in a tab. What `take` sends runs in that page, so it reaches
 * the extension's worker as a message of its own. Browser and folder go when the running test
 * finishes, so this has to be called within a test.
 */
import { execFile } from 'node:child_process';
import { createHash } from 'node:crypto';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { chromium } from 'playwright';
import { onTestFinished } from 'vitest';
import { findBrowser } from '../../scripts/browser.mjs';
import { patience } from './patience.ts';

/** The user's own browser with the extension. `take` stands for its button, which no test can press. */
export async function openBrowser() {
  const folder = await mkdtemp(join(tmpdir(), 'quazel-browser-'));
  const extension = join(folder, 'extension');
  await promisify(execFile)(process.execPath, ['scripts/extension.mjs', extension]);
  const manifest = JSON.parse(await readFile(join(extension, 'manifest.json'), 'utf8'));
  // The press of the button allows the extension this one page.
  await writeFile(join(extension, 'manifest.json'), JSON.stringify({ ...manifest, host_permissions: ['<all_urls>'] }));
  // Chromium loads unpacked extensions only into a persistent context. The allowed id is a hash of
  // the folder's path, so it must be computed from the very path that is loaded.
  const browser = await chromium.launchPersistentContext(join(folder, 'profile'), {
    executablePath: findBrowser(),
    headless: false,
    viewport: { width: 1280, height: 800 },
    args: [
      '--headless=new',
      `--disable-extensions-except=${extension}`,
      `--load-extension=${extension}`,
      `--allowlisted-extension-id=${idOf(extension)}`,
    ],
  });
  browser.setDefaultTimeout(patience);
  // The browser closes first, because its profile lies in the folder that is then removed.
  onTestFinished(async () => {
    await browser.close();
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
  });
  // The worker may have started before anyone listens, so the event is awaited only when the list
  // is empty.
  const worker = browser.serviceWorkers()[0] ?? (await browser.waitForEvent('serviceworker'));
  const popup = await browser.newPage();
  await popup.goto(new URL('popup.html', worker.url()).href);
  const take = (what: 'page' | 'part' | 'recording', url: string, words = '') =>
    popup.evaluate(
      async ({ what, url, words }) => {
        // This runs inside the popup page, where nothing of this module exists: its values come in
        // as the argument.
        const { tabs, runtime } = Reflect.get(globalThis, 'chrome');
        const [tab] = await tabs.query({ url });
        return runtime.sendMessage({ take: what, tabId: tab.id, words });
      },
      { what, url, words },
    );
  return { browser, popup, take };
}

/** The browser names an unpacked extension by its folder. */
const idOf = (folder: string) =>
  Array.from(
    createHash('sha256').update(folder).digest('hex').slice(0, 32),
    (digit) => 'abcdefghijklmnop'[Number.parseInt(digit, 16)],
  ).join('');
