import { spawn } from 'node:child_process';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { CodeRoot } from './ota/CodeRoot.ts';
import { errorMessage } from './ota/log.ts';
import type { Updaters } from './ota/start-updaters.ts';
import type { UpdateHost } from './ota/UpdateHost.ts';
import { settings } from './settings.ts';
import { claimProfile, type Launch } from './shell/single-instance.ts';

/** What the shell hands to `main.ts`, which may come from a newer code pack: a pack that needs more raises its `minShell`. */
export interface Boot {
  launch: Launch;
  code: CodeRoot;
  startUpdaters(host: UpdateHost): Promise<Updaters>;
  /** Has the application start anew when this process ends. */
  relaunchAtExit(files?: string[]): void;
}

const launch: Launch = { files: process.argv.slice(2).map(readArgument) };
const code = new CodeRoot(join(import.meta.dirname, '..'), settings);
let main: typeof import('./main.ts') | undefined;

try {
  // Only the owner of the profile may touch its packs.
  if (await claimProfile(settings.profileFolder, launch, receive)) await run();
  else console.log('Quazel is running already: its window comes to the front.');
} catch (error) {
  // A missing display is not the pack's fault.
  if (code.isPack && isMistake(error)) {
    console.error(errorMessage(error));
    code.revertToFallback(`module main: ${error.message}`);
    relaunchAtExit(launch.files);
  } else {
    const { tellProblem } = await import('#scripts/tell-problem.mjs');
    await tellProblem(errorMessage(error));
  }
  try {
    await main?.end(1);
  } finally {
    process.exit(1);
  }
}

/** A path, or the link that the system has opened the application for. */
function readArgument(argument: string): string {
  if (argument.startsWith('file://')) return fileURLToPath(argument);
  // npm starts programs in the project's folder and names the user's own here.
  return /^\w+:\/\//.test(argument) ? argument : resolve(process.env.INIT_CWD ?? '', argument);
}

async function run(): Promise<void> {
  code.prepare();
  main = await code.requireModule<typeof import('./main.ts')>('main');
  await main.start({ launch, code, relaunchAtExit, startUpdaters });
}

async function startUpdaters(host: UpdateHost): Promise<Updaters> {
  const updaters = await import('./ota/start-updaters.ts');
  return updaters.startUpdaters(code, host, settings);
}

/** Whether an error is a fault of the code, most of which `main.ts` loads only when it has started. */
function isMistake(error: unknown): error is Error {
  if (!(error instanceof Error)) return false;
  return /^(Type|Reference|Syntax)Error$/.test(error.name) || ('code' in error && error.code === 'ERR_MODULE_NOT_FOUND');
}

function receive(later: Launch): boolean {
  const isTaken = main?.open(later);
  if (isTaken === undefined) launch.files.push(...later.files);
  return isTaken ?? true;
}

function relaunchAtExit(files: string[] = []): void {
  const program = [...process.execArgv, import.meta.filename, ...files];
  process.once('exit', () => spawn(process.execPath, program, { detached: true, stdio: ['ignore', 'inherit', 'inherit'] }));
}
