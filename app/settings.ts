import { homedir } from 'node:os';
import { resolve } from 'node:path';
import { type ServiceHosts, serviceHosts } from '#contract/main/shared-values.ts';
import { usualProfile } from '#contract/usual-profile.ts';
import { findBrowser, windowClass } from '#scripts/browser.mjs';

const { env } = process;
const browser = findBrowser() ?? '';

/** What the environment chooses. */
export const settings = {
  /** Holds all that belongs to one person on this machine; two people use two. */
  profileFolder: resolve(env.QZ_PROFILE || usualProfile(process.platform, env, homedir())),
  /** The folder for downloads; where it is missing, the user's own. */
  downloadsFolder: env.XDG_DOWNLOAD_DIR && resolve(env.XDG_DOWNLOAD_DIR),
  /** The Chromium that shows the windows; empty where there is none. */
  browser,
  windowClass: windowClass(browser),
  /** A running service; without it the application starts its own. */
  serviceUrl: env.QZ_SERVICE_URL,
  /** The service's further hosts: "api=https://api.example assets=https://assets.example". */
  serviceHosts: readHosts(env.QZ_SERVICE_HOSTS ?? ''),
  /** The port at which other programs of this machine reach an open board; 0 for none. */
  agentPort: Number(env.QZ_AGENT_PORT || 3001),
  /** The port of the program that brings the user's own agent to boards; where it is missing, the usual one. */
  bridgePort: Number(env.QZ_BRIDGE_PORT),
  /** The build for an App Store: it has no account, and the store updates it. */
  isStoreBuild: !!(env.QZ_ISMAS || import.meta.env.VITE_ISMAS),
  isSecondStore: !!env.QZ_ISWAS,
  /** The one editor of a store build: "flow", "designer" or "mindcove"; anything else is the wireframing one. */
  storeMode: env.QZ_MODE || import.meta.env.VITE_MODE || '',
  /** The addresses that announce a newer application. A release has its own built in. */
  updateFeeds: listOf(env.QZ_AUTOUPDATE_FEED || import.meta.env.VITE_UPDATE_FEEDS),
  downloadHost: listOf(env.QZ_DOWNLOAD_HOST || import.meta.env.VITE_DOWNLOAD_HOST)[0],
  packHosts: listOf(env.QZ_OTA_HOSTS || import.meta.env.VITE_OTA_HOSTS),
  packsFolder: env.QZ_OTA_DIR && resolve(env.QZ_OTA_DIR),
  packCheckDelay: env.QZ_OTA_CHECK_DELAY,
  allowsPacksUnpackaged: !!env.QZ_OTA_ALLOW_DEV,
  isHeadless: !!env.QZ_HEADLESS,
  /** False keeps the pages from every address but this machine's own. */
  isOnline: !env.QZ_LOCAL_ONLY,
  /** The address of a server that has the pages as they are written: `npm run dev` gives it. */
  pageSources: env.QZ_PAGE_SOURCES,
  /** Set, any local program can drive the windows: for tests. */
  debuggingPort: env.QZ_DEBUGGING_PORT,
};

/** Addresses with blanks between them. */
function listOf(text = ''): string[] {
  return text.match(/\S*[^\s/]/g) ?? [];
}

function readHosts(text: string): ServiceHosts {
  const given = Array.from(text.matchAll(/([^\s=]+)=(\S+)/g), ([, name, address = '']) => [name, address.replace(/\/?$/, '/')]);
  const wrong = given.find(([name, address = '']) => !serviceHosts.some((host) => host === name) || !URL.canParse(address));
  if (wrong) throw new Error(`QZ_SERVICE_HOSTS: ${wrong[0]} must be one of ${serviceHosts.join(', ')}, with a whole address.`);
  return Object.fromEntries(given);
}
