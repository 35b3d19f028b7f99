import { createHash } from 'node:crypto';
import { linkSync, mkdirSync, renameSync, rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { join } from 'node:path';

/** What a further start of the application hands to the running one. */
export interface Launch {
  /** Absolute paths, and links to boards and spaces. */
  files: string[];
}

/**
 * True when this process is the first one of the profile; false when a running one has taken over the launch.
 * The first one then gets every later launch by `receive`, which answers false while the application ends:
 * the later start waits for that and takes its place.
 */
export async function claimProfile(profileFolder: string, launch: Launch, receive: (launch: Launch) => boolean): Promise<boolean> {
  makeFolder(profileFolder);
  const server = listenFor(receive).unref();
  return process.platform === 'win32' ? claimPipe(server, profileFolder, launch) : claimSocket(server, profileFolder, launch);
}

/** A pipe of Windows has one owner, and ends with it. */
async function claimPipe(server: Server, profileFolder: string, launch: Launch): Promise<boolean> {
  const pipe = `\\\\.\\pipe\\quazel-${createHash('sha256').update(profileFolder.toLowerCase()).digest('hex')}`;
  for (;;) {
    if (await handOver(pipe, launch)) return false;
    const problem = await listen(server, pipe).catch((error: NodeJS.ErrnoException) => error);
    if (!problem) return true;
    // Another start was faster.
    if (problem.code !== 'EADDRINUSE') throw problem;
  }
}

async function claimSocket(server: Server, profileFolder: string, launch: Launch): Promise<boolean> {
  const path = (name: string) => join(profileFolder, name);
  const own = path(`instance-${process.pid}`);
  if (Buffer.byteLength(own) > longestSocketPath)
    throw new Error(`The path ${profileFolder} is too long for a profile. QZ_PROFILE names another one.`);
  rmSync(own, { force: true });
  await listen(server, own);
  for (;;) {
    if (giveName(own, path('instance'))) return true;
    if (await handOver(path('instance'), launch)) break;
    // Nobody listens: a crash left it behind. Another start may have replaced it meanwhile, so it is moved away and asked again.
    const former = path(`former-${process.pid}`);
    if (!move(path('instance'), former)) continue;
    const isTaken = await handOver(former, launch);
    if (isTaken) giveName(former, path('instance'));
    rmSync(former, { force: true });
    if (isTaken) break;
  }
  server.close();
  return false;
}

/** The system cuts longer ones off without a word. */
const longestSocketPath = 103;

function listenFor(receive: (launch: Launch) => boolean): Server {
  return createServer({ allowHalfOpen: true }, (socket) => {
    let text = '';
    socket.setEncoding('utf8');
    socket.on('data', (part) => {
      text += part;
      const launch = readLaunch(text);
      // Without an answer the connection lasts as long as this process.
      if (launch && receive(launch)) socket.end('taken');
    });
    // The other start was stopped before it had said everything.
    socket.on('end', () => readLaunch(text) ?? socket.destroy());
    socket.on('error', () => {});
  });
}

const listen = (server: Server, path: string) =>
  new Promise<void>((resolve, reject) => server.once('error', reject).listen(path, () => resolve()));

/** Undefined until the other start has said everything. */
function readLaunch(text: string): Launch | undefined {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

function makeFolder(folder: string): void {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    throw new Error(`The profile folder ${folder} cannot be made (${code}). QZ_PROFILE names another one.`);
  }
}

/** False when somebody else has moved it. */
function move(path: string, target: string): boolean {
  try {
    renameSync(path, target);
    return true;
  } catch {
    return false;
  }
}

/** A second name for the same socket can be given only once: that decides between several starts. */
function giveName(socket: string, name: string): boolean {
  try {
    linkSync(socket, name);
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    return false;
  }
}

function handOver(path: string, launch: Launch): Promise<boolean> {
  return new Promise((resolve, reject) => {
    let answer = '';
    // A pipe of Windows that is ended on one side takes no answer. Elsewhere an older Quazel that still runs waits for the end.
    const allowHalfOpen = process.platform !== 'win32';
    const socket = connect({ path, allowHalfOpen }, () => socket[allowHalfOpen ? 'end' : 'write'](JSON.stringify(launch)));
    socket.on('data', (part) => {
      answer += part;
    });
    socket.on('close', () => resolve(answer === 'taken'));
    socket.on('error', ({ code }: NodeJS.ErrnoException) => {
      if (code === 'EPERM')
        reject(new Error('Quazel is running already, as an administrator. Close that one, or start this one likewise.'));
      resolve(false);
    });
  });
}
