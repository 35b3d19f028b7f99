import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { startAgents } from './agents/start-agents.ts';
import type { Boot } from './boot.ts';
import { findLeftDrafts } from './files/left-drafts.ts';
import { closeProjectFolders, removeOldProjectFolders } from './files/project-folders.ts';
import { openLaunchFile } from './launch-files.ts';
import { LocalService } from './local-service.ts';
import { findStartPage } from './login/login.ts';
import { operate } from './operations/operations.ts';
import { finishPictures } from './operations/pictures.ts';
import { settings } from './settings.ts';
import { receiveScriptedAnswers } from './shell/scripted-answers.ts';
import { Shell } from './shell/shell.ts';
import type { Launch } from './shell/single-instance.ts';
import { connectUpdates } from './updates.ts';

const shell = new Shell(
  {
    ...settings,
    program: settings.browser,
    pagesFolder: join(import.meta.dirname, '..', 'pages'),
  },
  operate,
);
let isEnding = false;
const service = new LocalService(settings.profileFolder, (url) => shell.bridge.share('service', { url }), tellUser);
let showNotices = () => {};
const windowsShown = new Promise<void>((resolve) => {
  showNotices = resolve;
});

export async function start(boot: Boot): Promise<void> {
  connectUpdates(shell, boot, () => end(0));
  void removeOldProjectFolders();
  void findLeftDrafts();
  receiveScriptedAnswers();
  shell.bridge.share('flavour', { QZ_ISMAS: settings.isStoreBuild, QZ_ISWAS: settings.isSecondStore, QZ_MODE: settings.storeMode });
  if (settings.bridgePort) shell.bridge.share('bridgePort', settings.bridgePort);
  shell.once('closed', end);
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.once(signal, () => end(0));
  // The windows hold unsaved work: a background task that fails must not close them.
  for (const failure of ['unhandledRejection', 'uncaughtException']) process.on(failure, (error) => console.error(error));
  const serviceFound = findService(boot);
  const startPage = serviceFound.then(() => findStartPage(shell));
  await Promise.all([shell.start(), serviceFound]);
  // The login was checked while the browser started. Where that takes much longer, the launch page waits for it.
  shell.openPages(await Promise.race([startPage, wait(500, 'launch.html')]));
  shell.bridge.share('appopen', { prop: true });
  if (!settings.isStoreBuild && settings.agentPort) startAgents(shell, settings.agentPort);
  showNotices();
  open(boot.launch);
}

async function findService({ code }: Boot): Promise<void> {
  try {
    if (settings.serviceUrl) shell.bridge.share('service', { url: readServiceUrl(settings.serviceUrl), hosts: settings.serviceHosts });
    else if (!settings.isStoreBuild) await service.startAtKeptPort(code.appDir);
  } catch (error) {
    // Local files and the last login work without it.
    console.error((error as Error).message);
  }
}

/** Once there is a window to tell it in. */
async function tellUser(sentence: string): Promise<void> {
  console.error(sentence);
  await windowsShown;
  const [message = '', detail] = sentence.split(/(?<=\.) (.*)/s);
  await shell.dialogs.showMessageBox(shell.mainWindow, { type: 'warning', message, detail });
}

/** Ends with a slash, as pages expect it. */
function readServiceUrl(text: string): string {
  if (!URL.canParse(text) || !/^https?:/.test(text)) throw new Error(`QZ_SERVICE_URL is not the address of a service: ${text}`);
  return new URL(text).href.replace(/\/?$/, '/');
}

/** Takes over a launch; false while the application ends. */
export function open({ files }: Launch): boolean {
  if (isEnding) return false;
  for (const file of files) void openLaunchFile(shell, file);
  if (!files.length) void shell.showMainWindow();
  return true;
}

export async function end(code: number): Promise<void> {
  if (isEnding) return;
  isEnding = true;
  await finishPictures();
  await Promise.all([shell.quit(), service.end()]);
  await closeProjectFolders();
  process.exit(code);
}
