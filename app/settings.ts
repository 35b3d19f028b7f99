import { homedir } from 'node:os';
import { join, resolve } from 'node:path';

const { env } = process;

/** What the environment chooses. */
export const settings = {
  /** Holds all that belongs to one person on this machine; two people use two. */
  profileFolder: resolve(env.QZ_PROFILE || join(homedir(), '.local', 'share', 'quazel')),
  downloadsFolder: resolve(env.XDG_DOWNLOAD_DIR || join(homedir(), 'Downloads')),
  /** The Chromium that shows the windows. */
  browser: env.QZ_BROWSER || 'chromium',
  /** A running service; without it the application starts its own. */
  serviceUrl: env.QZ_SERVICE_URL,
  isHeadless: !!env.QZ_HEADLESS,
  /** False keeps the pages from every address but this machine's own. */
  isOnline: !env.QZ_LOCAL_ONLY,
  /** Set, any local program can drive the windows: for tests. */
  debuggingPort: env.QZ_DEBUGGING_PORT,
};
