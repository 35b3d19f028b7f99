import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const names = ['chromium', 'google-chrome', 'microsoft-edge'];

/** The Chromium of this machine: `QZ_BROWSER`, else the first known name on PATH; undefined without one. */
export function findBrowser() {
  if (process.env.QZ_BROWSER) return process.env.QZ_BROWSER;
  const folders = (process.env.PATH ?? '').split(delimiter);
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(isExecutable);
}

/** @param {string} path */
function isExecutable(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
