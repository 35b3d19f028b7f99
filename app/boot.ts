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

const code = new CodeRoot(join(import.meta.dirname, '..'), settings);
/** In a checkout this is no part of any build: started again, it runs the newest. */
const program = process.argv[1] ?? import.meta.filename;
const launch: Launch = { files: process.argv.slice(2).map(readArgument), program, version: code.shellVersion };
let main: typeof import('./main.ts') | undefined;
let updaters: Promise<Updaters> | undefined;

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

function startUpdaters(host: UpdateHost): Promise<Updaters> {
  updaters = import('./ota/start-updaters.ts').then((module) => module.startUpdaters(code, host, settings));
  return updaters;
}

/** Whether an error is a fault of the code, most of which `main.ts` loads only when it has started. */
function isMistake(error: unknown): error is Error {
  if (!(error instanceof Error)) return false;
  return /^(Type|Reference|Syntax)Error$/.test(error.name) || ('code' in error && error.code === 'ERR_MODULE_NOT_FOUND');
}

function receive(later: Launch): boolean {
  const isTaken = main?.open(later);
  if (isTaken === undefined) launch.files.push(...later.files);
  if (isTaken && later.program === program) void updaters?.then(({ packs }) => packs.noteNewerBuild(later.version));
  return isTaken ?? true;
}

function relaunchAtExit(files: string[] = []): void {
  // npm is not there to end it.
  const env = { ...process.env, npm_lifecycle_event: undefined };
  const given = [...process.execArgv, program, ...files];
  process.once('exit', () => spawn(process.execPath, given, { detached: true, stdio: ['ignore', 'inherit', 'inherit'], env }));
}
