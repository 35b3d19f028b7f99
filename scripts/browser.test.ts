/*
 * Checks the paths and window names that the scripts work out for each system. System, environment
 * and home are passed in as plain values, so no browser has to be installed for it.
 */
import { expect, test } from 'vitest';
import { PageServer } from '#app/shell/page-server.ts';
import { usualProfile } from '#contract/usual-profile.ts';
import { usualBrowsers, windowClass } from './browser.mjs';

// The Windows case leaves ProgramFiles out, so that folder must be skipped, and puts APPDATA on
// another drive, which the profile has to follow.
test.each([
  {
    system: 'win32',
    env: { 'ProgramFiles(x86)': 'C:\\Program Files (x86)', LOCALAPPDATA: 'C:\\Users\\ada\\AppData\\Local', APPDATA: 'D:\\Roaming' },
    home: 'C:\\Users\\ada',
    first: 'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe',
    last: 'C:\\Users\\ada\\AppData\\Local\\BraveSoftware\\Brave-Browser\\Application\\brave.exe',
    profile: 'D:\\Roaming\\Quazel',
  },
  {
    system: 'darwin',
    env: {},
    home: '/Users/ada',
    first: '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    last: '/Users/ada/Applications/Brave Browser.app/Contents/MacOS/Brave Browser',
    profile: '/Users/ada/Library/Application Support/Quazel',
  },
  {
    system: 'linux',
    env: { PATH: '/usr/local/bin:/usr/bin' },
    home: '/home/ada',
    first: '/usr/local/bin/chromium',
    last: '/usr/bin/brave-browser',
    profile: '/home/ada/.local/share/quazel',
  },
])('on $system the browser and the profile lie where its users have them', ({ system, env, home, first, last, profile }) => {
  // The ends of the list show its order: programs come before folders. On Linux 4 names in 2
  // folders give 8 paths, from chromium in the first folder to brave-browser in the last.
  const browsers = usualBrowsers(system, env, home);
  expect([browsers[0], browsers.at(-1), usualProfile(system, env, home)]).toEqual([first, last, profile]);
});

test.each([
  ['/usr/bin/chromium', 'chrome'],
  ['/usr/bin/microsoft-edge', 'msedge'],
])('a desktop with Wayland knows the windows of %s by the address that they open with', (browser, maker) => {
  // Ties the fixed text in windowClass to the address that the server really gives. The path's
  // leading slash becomes an underscore too, hence the two after the host name.
  const { hostname, pathname } = new URL(new PageServer('').gateAddress('first'));
  expect(windowClass(browser)).toBe(`${maker}-${hostname}_${pathname.replaceAll('/', '_')}-Default`);
});
