import { join } from 'node:path';
import { chromium } from 'playwright';
import { findBrowser } from './browser.mjs';

/** Pages of the browser's own, around an address bar that nobody sees. They make a new window take four times as long. */
const unseen = ['WebUIOmniboxPopup', 'WebUIOmniboxAimPopup', 'WebUIOmniboxFullPopup', 'PreloadTopChromeWebUI'];

/** What Playwright switches off by itself, which a list of ours would switch on again. */
const usual = [
  'AimEnabled',
  'AvoidCorsURLLoaderRestartOnRedirect',
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'HttpsFirstBalancedModeAutoEnable',
  'HttpsUpgrades',
  'LensOverlay',
  'MediaRouter',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'PaintHolding',
  'PreconnectToSearch',
  'SuppressFullscreenFromUnfocusedView',
  'TcpPortRandomizationWin',
  'ThirdPartyStoragePartitioning',
];

/**
 * The browser for tests that ask nothing about requests: they hear of none, so a check that nothing was sent would always pass. Windows starts
 * no script as a program.
 */
export const quietBrowser = process.platform === 'win32' ? findBrowser() : join(import.meta.dirname, 'quiet-browser.mjs');

/** As the windows of the application have it (`app/shell/browser-process.ts`). */
const manyTexts = '--enable-prefer-compositing-to-lcd-text';

/** The application's own Chromium with nothing of the application, for tests. @param {string[]} [args] */
export const launchBrowser = (args = [], executablePath = findBrowser()) =>
  chromium.launch({ executablePath, args: [`--disable-features=${[...unseen, ...usual]}`, manyTexts, ...args] });
