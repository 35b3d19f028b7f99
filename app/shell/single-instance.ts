import { createHash, randomBytes } from 'node:crypto';
import { mkdirSync, readlinkSync, renameSync, rmSync, symlinkSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { dirname, join } from 'node:path';
import { parsedJSON } from '#contract/plain-data.ts';

/** What a further start of the application hands to the running one. */
export interface Launch {
  /** Absolute paths, and links to boards and spaces. */
  files: string[];
  /** The program that was started, and its version: the running one may be older. */
  program?: string;
  version?: string;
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
  // Never one that a crash has left: its name may lead there.
  const own = `instance-${randomBytes(4).toString('hex')}`;
  if (Buffer.byteLength(path(own)) > longestSocketPath)
    throw new Error(`The path ${profileFolder} is too long for a profile. QZ_PROFILE names another one.`);
  await listen(server, path(own));
  for (;;) {
    if (giveName(own, path('instance'))) return true;
    if (await handOver(path('instance'), launch)) break;
    // Nobody listens: the last run left it behind. Another start may have replaced it meanwhile, so it is moved away and asked again.
    const former = path(own.replace('instance', 'former'));
    if (!move(path('instance'), former)) continue;
    if (await handOver(former, launch)) {
      move(former, path('instance'));
      break;
    }
    for (const name of [ownerOf(former), former]) rmSync(name, { force: true });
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
      const launch = parsedJSON(text) as Launch | undefined;
      // The connection of a launch that gets no answer lasts as long as this process.
      if (launch && receive(launch)) socket.end('taken');
    });
    // The other start was stopped before it had said everything.
    socket.on('end', () => parsedJSON(text) ?? socket.destroy());
    socket.on('error', () => {});
  });
}

const listen = (server: Server, path: string) =>
  new Promise<void>((resolve, reject) => server.once('error', reject).listen(path, () => resolve()));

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

/** A name can be given only once: that decides between several starts. */
function giveName(socket: string, name: string): boolean {
  try {
    symlinkSync(socket, name);
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    return false;
  }
}

/** The socket that a name leads to; that of an older Quazel is one itself. */
function ownerOf(name: string): string {
  try {
    return join(dirname(name), readlinkSync(name));
  } catch {
    return name;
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
