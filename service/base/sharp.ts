import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { open } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { totalmem } from 'node:os';
import type { ResizeOptions, Sharp, SharpOptions } from 'sharp';
import { oneAtATime } from './one-at-a-time.ts';

/**
 * In seconds of one processor, so that a busy machine refuses nothing. The largest pictures take five. A drawing takes far less, unless it is
 * meant to hold up all others.
 */
const [longest, longestOfDrawing] = [10, 2];

/** In bytes: an interlaced picture of five megabytes asks for more than a gigabyte. */
const largest = totalmem() / 4;

/** In milliseconds. */
const idle = 60_000;

type Step = 'extract' | 'trim' | 'ensureAlpha' | 'png' | 'jpeg' | 'webp';
/** Each step answers a further picture, and leaves this one as it is. */
export type Picture = { [Name in Step]: (...given: Parameters<Sharp[Name]>) => Picture } & Pick<Sharp, Answer> & {
    resize(size: number | ResizeOptions, height?: number, options?: ResizeOptions): Picture;
  };
type Answer = 'metadata' | 'stats' | 'toBuffer';
const answers: ReadonlySet<string> = new Set<Answer>(['metadata', 'stats', 'toBuffer']);

interface Work {
  readonly source: string | Uint8Array;
  readonly options: SharpOptions;
  readonly steps: readonly (readonly [name: string, given: readonly unknown[]])[];
}

/**
 * Reads what others drew as the library of this name does, in a process that ends when a picture takes too much: a drawing of a kilobyte can
 * ask for minutes, and the library cannot be stopped.
 */
export const sharp = (source: string | Uint8Array, options: SharpOptions = {}): Picture => pictureOf({ source, options, steps: [] });

const pictureOf = (work: Work): Picture =>
  new Proxy({} as Picture, {
    get(_, name) {
      // Whoever awaits or prints a picture asks for more than it has.
      if (typeof name === 'symbol' || name === 'then') return undefined;
      return (...given: unknown[]) => {
        const further = { ...work, steps: [...work.steps, [name, given] as const] };
        return answers.has(name) ? inTurn(() => read(further)) : pictureOf(further);
      };
    },
  });

const inTurn = oneAtATime();
let reader: ChildProcess | undefined;
let ending: NodeJS.Timeout | undefined;

async function read(work: Work): Promise<unknown> {
  const seconds = (await hasPixels(work.source)) ? longest : longestOfDrawing;
  clearTimeout(ending);
  reader ??= start();
  const own = reader;
  const answered = new AbortController();
  const { signal } = answered;
  own.ref();
  own.channel?.ref();
  try {
    own.send({ ...work, seconds });
    const ended = once(own, 'exit', { signal }).then(() => [{ failed: 'This picture takes too much time or memory.' }]);
    const [{ done, failed, isLarge }] = await Promise.race([once(own, 'message', { signal }), ended]);
    if (isLarge) end();
    if (failed !== undefined) throw new Error(failed);
    return done;
  } finally {
    answered.abort();
    // It keeps no program running that has nothing else to do.
    own.unref();
    own.channel?.unref();
    ending = setTimeout(end, idle).unref();
  }
}

/** Whether it begins as a picture of pixels does. Whatever else the library reads is drawn. */
async function hasPixels(source: string | Uint8Array): Promise<boolean> {
  const start = Buffer.alloc(12);
  if (typeof source !== 'string') start.set(source.subarray(0, start.length));
  else {
    const file = await open(source);
    await file.read(start).finally(() => file.close());
  }
  return /^(?:\x89PNG|\xff\xd8|GIF8|RIFF|.{4}ftyp|II|MM)/s.test(start.toString('latin1'));
}

function end(): void {
  reader?.kill('SIGKILL');
  reader = undefined;
}

function start(): ChildProcess {
  const library = createRequire(import.meta.url).resolve('sharp');
  const child = spawn(process.execPath, ['-e', program, library, String(largest)], {
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    serialization: 'advanced',
  });
  const forget = () => {
    if (reader === child) reader = undefined;
  };
  return child.on('exit', forget).on('error', forget);
}

/** The library works in threads of its own, so this one can watch it. */
const program = `
const [, library, largest] = process.argv;
const sharp = require(library);
// A cached file would stay open after it has been moved.
sharp.cache(false);
// Where memory runs out, the system ends this process before any other.
try { require('node:fs').writeFileSync('/proc/self/oom_score_adj', '1000'); } catch {}
const memory = () => process.memoryUsage.rss();
const end = () => process.kill(process.pid, 'SIGKILL');
process.on('disconnect', end);
process.on('message', async ({ source, options, steps, seconds }) => {
  const before = process.cpuUsage();
  const watching = setInterval(() => {
    const { user, system } = process.cpuUsage(before);
    if (user + system > seconds * 1e6 || memory() > largest) end();
  }, 50);
  const answer = {};
  try {
    answer.done = await steps.reduce((picture, [name, given]) => picture[name](...given), sharp(source, options));
  } catch (error) {
    answer.failed = error.message;
  }
  clearInterval(watching);
  process.send({ ...answer, isLarge: memory() > largest / 2 });
});`;
