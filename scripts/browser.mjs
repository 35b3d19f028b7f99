import { accessSync, constants } from 'node:fs';
import { homedir } from 'node:os';
import { basename, delimiter, posix, win32 } from 'node:path';

/** The browser that shows the windows: `QZ_BROWSER`, else the first that this system has; undefined without one. */
export function findBrowser() {
  return process.env.QZ_BROWSER || usualBrowsers(process.platform, process.env, homedir()).find(isExecutable);
}

/** What helps where a system has none of them. */
export const browserAdvice =
  'Quazel shows its windows with Edge, Chrome, Chromium or Brave, and finds none of them here. Install one, as from https://www.google.com/chrome, or name it in QZ_BROWSER.';

/**
 * The paths of browsers that can show the windows, for each system, the first choice first.
 * @param {string} system @param {Record<string, string | undefined>} env @param {string} home
 */
export function usualBrowsers(system, env, home) {
  if (system === 'win32') {
    const folders = [env['ProgramFiles(x86)'], env.ProgramFiles, env.LOCALAPPDATA].filter((folder) => folder !== undefined);
    const programs = [
      'Microsoft\\Edge\\Application\\msedge.exe',
      'Google\\Chrome\\Application\\chrome.exe',
      'Chromium\\Application\\chrome.exe',
      'BraveSoftware\\Brave-Browser\\Application\\brave.exe',
    ];
    return programs.flatMap((program) => folders.map((folder) => win32.join(folder, program)));
  }
  if (system === 'darwin') {
    const names = ['Google Chrome', 'Microsoft Edge', 'Chromium', 'Brave Browser'];
    return names.flatMap((name) => ['/', home].map((folder) => posix.join(folder, 'Applications', `${name}.app/Contents/MacOS/${name}`)));
  }
  return onPath(['chromium', 'google-chrome', 'microsoft-edge', 'brave-browser'], env.PATH);
}

/**
 * What a Linux desktop knows the windows by, and finds their name and icon with in its menu. On Wayland the browser itself makes it, of its
 * maker and of the address that a window opens with; on X11 it takes the one that we give.
 */
export const windowClass = (browser = '') => `${makers.get(basename(browser)) ?? 'chrome'}-app.localhost__shell_gate-Default`;

const makers = new Map([
  ['microsoft-edge', 'msedge'],
  ['brave-browser', 'brave'],
]);

/** The path of the first of these programs that is on PATH. @param {string[]} names */
export const findProgram = (names) => onPath(names, process.env.PATH).find(isExecutable);

/** @param {string[]} names */
const onPath = (names, path = '') => names.flatMap((name) => path.split(delimiter).map((folder) => posix.join(folder, name)));

/** @param {string} path */
function isExecutable(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
