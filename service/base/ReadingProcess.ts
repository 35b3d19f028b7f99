import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { pathToFileURL } from 'node:url';
import type { Outcome, Work } from '../thread.ts';
import { TooTangled } from './in-time.ts';

/** In milliseconds. */
const [longest, idle] = [60_000, 600_000];

/** In megabytes, of its heap. */
const mostMemory = 512;

/** An error may hold what cannot be sent, so its texts are. */
type Answer = Outcome | { readonly failed: { readonly message: string; readonly stack: string } };

/**
 * A process that reads what others wrote, one text at a time, and ends when that takes too much. A thread would end the whole program with
 * it: a limit of its memory does not hold for a single large text or list.
 */
export class ReadingProcess {
  #child: ChildProcess | undefined;
  #ending: NodeJS.Timeout | undefined;

  /** `program` is the built module that threads run, too. */
  constructor(private readonly program: string) {}

  async run(work: Work): Promise<Outcome> {
    clearTimeout(this.#ending);
    const isNew = !this.#child;
    this.#child ??= this.#start();
    const child = this.#child;
    const answer = await this.#ask(child, work);
    // One that was there before may have ended by what an earlier work has left, or for want of memory elsewhere. A new one tells.
    if (!answer && !isNew && !child.killed) return this.run(work);
    if (!answer) throw new TooTangled();
    if ('failed' in answer) throw Object.assign(new Error(), answer.failed);
    return answer;
  }

  /** Nothing when the process ends before it answers. */
  async #ask(child: ChildProcess, work: Work): Promise<Answer | undefined> {
    const answered = new AbortController();
    const { signal } = answered;
    const tooLong = setTimeout(() => child.kill('SIGKILL'), longest);
    try {
      // A process that cannot be sent anything any more is about to end.
      child.send(work, () => {});
      const ended = once(child, 'exit', { signal }).then(() => []);
      const [answer] = await Promise.race([once(child, 'message', { signal }), ended]);
      return answer;
    } finally {
      clearTimeout(tooLong);
      answered.abort();
      this.#ending = setTimeout(() => this.end(), idle).unref();
    }
  }

  end(): void {
    this.#child?.kill('SIGKILL');
    this.#child = undefined;
  }

  #start(): ChildProcess {
    const options = [`--max-old-space-size=${mostMemory}`, '--input-type=module', '-e', program, pathToFileURL(this.program).href];
    const child = spawn(process.execPath, options, { stdio: ['ignore', 'ignore', 'ignore', 'ipc'], serialization: 'advanced' });
    const forget = () => {
      if (this.#child === child) this.#child = undefined;
    };
    return child.on('exit', forget).on('error', forget);
  }
}

const program = `
import { writeFileSync } from 'node:fs';
// Where memory runs out, the system ends this process before any other.
try { writeFileSync('/proc/self/oom_score_adj', '1000'); } catch {}
process.on('disconnect', () => process.kill(process.pid, 'SIGKILL'));
const loading = import(process.argv[1]);
// Whoever sends a work hears of it.
loading.catch(() => {});
process.on('message', async (work) => {
  try {
    process.send(await (await loading).default(work));
  } catch (error) {
    process.send({ failed: { message: String(error?.message ?? error), stack: String(error?.stack ?? error) } });
  }
});`;
