import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { pathToFileURL } from 'node:url';
import type { Outcome, Work } from '../thread.ts';
import { tooTangled } from './in-time.ts';

/** In milliseconds. */
const [longest, idle] = [60_000, 600_000];

/** In megabytes, of its heap. */
const mostMemory = 512;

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
    this.#child ??= this.#start();
    const child = this.#child;
    const answered = new AbortController();
    const { signal } = answered;
    const tooLong = setTimeout(() => child.kill('SIGKILL'), longest);
    try {
      const ended = once(child, 'exit', { signal }).then((): never => {
        throw tooTangled();
      });
      child.send(work);
      const [answer] = (await Promise.race([once(child, 'message', { signal }), ended])) as [Outcome | { readonly failed: unknown }];
      if ('failed' in answer) throw answer.failed;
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
process.on('message', async (work) => {
  try {
    process.send(await (await loading).default(work));
  } catch (error) {
    process.send({ failed: error });
  }
});`;
