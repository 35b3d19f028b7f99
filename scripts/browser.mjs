import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

/** The Chromium of this machine: `QZ_BROWSER`, else the first known name on PATH; undefined without one. */
export function findBrowser() {
  return process.env.QZ_BROWSER || findProgram(['chromium', 'google-chrome', 'microsoft-edge']);
}

/** The path of the first of these programs that is on PATH. @param {string[]} names */
export function findProgram(names) {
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
