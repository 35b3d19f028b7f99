import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, readlinkSync, unlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { pageHost } from './guard.ts';
import { BrowserProtocol } from './protocol.ts';

export interface BrowserSettings {
  /** The Chromium to start. */
  program: string;
  /** The class by which a Linux desktop knows the application's windows. */
  windowClass: string;
  profileFolder: string;
  isHeadless: boolean;
  /** False keeps the browser from every address but this machine's own. */
  isOnline: boolean;
  /** Where the pages come from as they are written, which only developers see. */
  pageSources?: string | undefined;
  /** Opens a port on which any local program can drive the browser: for tests. */
  debuggingPort?: string | undefined;
}

export interface RunningBrowser {
  process: ChildProcess;
  /** Commands wait until the browser listens. */
  protocol: BrowserProtocol;
  /** Rejects with the reason when the browser ends at once. */
  listens: Promise<void>;
}

/** Starts a Chromium that shows one window with `address`, and finds our pages on `port`. */
export async function startBrowser(settings: BrowserSettings, port: number, address: string): Promise<RunningBrowser> {
  await waitForFormerBrowser(settings.profileFolder);
  writeFirstPreferences(settings.profileFolder);
  const browser = spawn(settings.program, [...flags(settings, port), `--app=${address}`], {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    env: settings.isHeadless ? { ...withAllLetters(process.env), ...unheard } : withAllLetters(process.env),
    // Ctrl+C in a terminal goes to the main process, which then closes the windows in order.
    detached: true,
  });
  const protocol = new BrowserProtocol(browser.stdio[3] as Writable, browser.stdio[4] as Readable);
  let complaints = '';
  browser.stderr?.on('data', (text) => {
    complaints = (complaints + text).slice(-4000);
  });
  const ended = new Promise<never>((_resolve, reject) => {
    browser.once('error', () => reject(new Error(`The browser "${settings.program}" cannot be started. QZ_BROWSER names another one.`)));
    browser.once('exit', () => reject(new Error(whyItEnded(complaints))));
  });
  ended.catch(() => {});
  const listens = protocol.browser.send('Browser.getVersion').then(
    () => {},
    () => ended,
  );
  listens.catch(() => {});
  return { process: browser, protocol, listens };
}

/** Screen readers on Linux list every browser that offers itself to them, also one without windows. */
const unheard = { ACCESSIBILITY_ENABLED: '0' };

/** The environment for the browser. On Linux it writes the names of files in the encoding of its locale, and loses what that lacks. */
function withAllLetters({ LC_ALL, ...env }: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const { LC_CTYPE, LANG } = env;
  if (process.platform !== 'linux' || /utf-?8/i.test(LC_ALL || LC_CTYPE || LANG || '')) return process.env;
  return { ...env, LANG: LC_ALL || LANG, LC_CTYPE: 'C.UTF-8' };
}

/** Hands a further window over to the running browser of the same profile. */
export function handOverWindow({ program, profileFolder }: BrowserSettings, address: string): void {
  const options = [`--user-data-dir=${profileFolder}`, '--test-type', ...sandboxFlags(), ...sameProcess, `--app=${address}`];
  spawn(program, options, { stdio: 'ignore' }).on('error', (error) => console.error(error.message));
}

function flags({ windowClass, profileFolder, isHeadless, isOnline, debuggingPort }: BrowserSettings, port: number): string[] {
  // The second rule keeps the name from ever meaning another port, whose program could read the cookie.
  const names = [`MAP ${pageHost}:80 127.0.0.1:${port}`, `MAP ${pageHost} ^NOTFOUND`];
  if (!isOnline) names.push('MAP * ^NOTFOUND', 'EXCLUDE localhost', 'EXCLUDE embed-*.localhost', 'EXCLUDE 127.0.0.1');
  return [
    `--user-data-dir=${profileFolder}`,
    `--class=${windowClass}`,
    `--host-resolver-rules=${names.join(', ')}`,
    '--remote-debugging-pipe',
    ...(debuggingPort === undefined ? [] : [`--remote-debugging-port=${debuggingPort}`]),
    // Nobody sees how such a browser moves its own bars and buttons.
    ...(isHeadless
      ? [
          '--headless=new',
          '--screen-info={1600x1000}',
          '--window-size=1280,800',
          '--animation-duration-scale=0',
          '--disable-renderer-accessibility',
        ]
      : []),
    ...sandboxFlags(),
    ...quiet,
  ];
}

/** Chromium refuses to sandbox itself when it runs as root. */
const sandboxFlags = () => (process.getuid?.() === 0 ? ['--no-sandbox'] : []);

/**
 * The options that keep a browser in its process. On Windows browsers may start themselves anew, as when an administrator starts them, and
 * lose our pipes.
 */
const sameProcess = ['--do-not-de-elevate', '--edge-skip-compat-layer-relaunch'];

/** An application's windows: none of a browser's own pages, questions, background work and reports. */
const quiet = [
  ...sameProcess,
  // By itself the browser keeps texts on papers of their own apart from others, for the sharpest letters on simple screens. On a board that
  // makes hundreds of layers, which it puts together anew at every frame: with 3,000 notes and shapes in sight that took 40 ms.
  '--enable-prefer-compositing-to-lcd-text',
  '--test-type',
  '--no-first-run',
  '--no-default-browser-check',
  '--no-service-autorun',
  '--no-pings',
  '--password-store=basic',
  // What that is on macOS, which would ask for the keychain's password.
  '--use-mock-keychain',
  '--autoplay-policy=no-user-gesture-required',
  // What is typed before a page has drawn anything would be lost, though its first script hears it.
  '--allow-pre-commit-input',
  // A meeting reaches the service on this machine also without a network.
  '--allow-loopback-in-peer-connection',
  // By itself the browser writes what pages keep up to a minute later. One that ends meanwhile may forget it.
  '--enable-aggressive-domstorage-flushing',
  '--hide-crash-restore-bubble',
  '--metrics-recording-only',
  '--disable-background-mode',
  '--disable-background-networking',
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-breakpad',
  '--disable-client-side-phishing-detection',
  '--disable-component-update',
  '--disable-component-extensions-with-background-pages',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-extensions',
  '--disable-hang-monitor',
  '--disable-pinch',
  '--disable-renderer-backgrounding',
  '--disable-search-engine-choice-screen',
  '--disable-sync',
  // Fields for days and times take the form of the language that they name: the browser's own may be that of another country.
  '--enable-blink-features=LangAttributeAwareFormControlUI',
  // The first page would wait until a further process has started.
  '--enable-features=NetworkServiceInProcess2',
  `--disable-features=${[
    'Translate',
    'MediaRouter',
    'OptimizationHints',
    'AutofillServerCommunication',
    'DialMediaRouteProvider',
    'OverscrollHistoryNavigation',
    // A page that takes the place of another keeps its frame: making one anew takes as long as all its scripts.
    'RenderDocument',
    // These load the browser's own pages around an address bar that nobody sees, which takes as long as ours.
    'WebUIOmniboxPopup',
    'WebUIOmniboxAimPopup',
    'WebUIOmniboxFullPopup',
    'PreloadTopChromeWebUI',
    // Edge could ask for an account before it shows our first window.
    'msForceBrowserSignIn',
    // On Windows requests fail by it now and then.
    'TcpPortRandomizationWin',
  ].join()}`,
];

function whyItEnded(complaints: string): string {
  if (/missing x server|ozone platform|cannot open display/i.test(complaints)) {
    return 'There is no display to open a window on. Start the application in a desktop session, or with QZ_HEADLESS=1 without windows.';
  }
  return `The browser ended while it started.\n${complaints.trim()}`;
}

/** Waits until a former browser has closed, as after a crash of the main process: a new one would hand its window over to it and vanish. */
async function waitForFormerBrowser(profileFolder: string): Promise<void> {
  for (let attempt = 0; attempt < 200; attempt++) {
    if (!isInUse(profileFolder)) return;
    await wait(50);
  }
  throw new Error(`The profile ${profileFolder} is in use by another browser. QZ_PROFILE names another one.`);
}

function isInUse(profileFolder: string): boolean {
  if (process.platform === 'win32') return !canRemove(join(profileFolder, 'lockfile'));
  try {
    const owner = readlinkSync(join(profileFolder, 'SingletonLock')).split('-').pop() ?? '';
    return commandOf(owner).includes(`--user-data-dir=${profileFolder} `);
  } catch {
    return false;
  }
}

/** Windows keeps a file that a program has open. */
function canRemove(file: string): boolean {
  try {
    unlinkSync(file);
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ENOENT';
  }
}

/** What a process was started with; throws when it has ended. */
function commandOf(id: string): string {
  if (process.platform === 'darwin') return execFileSync('ps', ['-ww', '-o', 'command=', '-p', id], { encoding: 'utf8' });
  // Chromium may write its own command anew, with spaces.
  return readFileSync(`/proc/${id}/cmdline`, 'utf8').replaceAll('\0', ' ');
}

function writeFirstPreferences(profileFolder: string): void {
  const file = join(profileFolder, 'Default', 'Preferences');
  if (existsSync(file)) return;
  mkdirSync(join(profileFolder, 'Default'), { recursive: true });
  writeFileSync(file, JSON.stringify(firstPreferences));
}

const firstPreferences = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  translate: { enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  search: { suggest_enabled: false },
  browser: { custom_chrome_frame: false },
  download: { prompt_for_download: false },
  // The bubble would cover the page.
  download_bubble: { partial_view_enabled: false },
};
