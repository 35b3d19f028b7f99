// Runs before any package is installed: only Node's own modules here.
import { findBrowser } from './browser.mjs';
import { findBuild, lacksLibrary } from './builds.mjs';

/** Answers the folder of the built pages and programs, after doing what is still missing before the application can run. */
export async function setUp() {
  // At once: modules that load meanwhile read it.
  const browser = findBrowser();
  if (browser) process.env.QZ_BROWSER = browser;
  const { folder, isFinished } = await findBuild();
  if (browser && isFinished && !lacksLibrary(folder)) return folder;
  const { install } = await import('./install.mjs');
  return install();
}
