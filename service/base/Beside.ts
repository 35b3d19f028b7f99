import { join } from 'node:path';
import type { Piscina } from 'piscina';
import type * as calculations from '../calculations.ts';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import { asker, askerNetwork } from './asker.ts';
import { inTurns } from './one-at-a-time.ts';

type Calculations = typeof calculations;

/** Runs what takes long beside the thread that answers everybody. Strangers share one of its threads, so that members find another free. */
export class Beside {
  readonly #ofStrangers = inTurns(1, 100);
  #threads: Promise<Piscina> | undefined;

  constructor(private readonly service: Service) {}

  run<Name extends keyof Calculations>(name: Name, given: Parameters<Calculations[Name]>[0]): ReturnType<Calculations[Name]> {
    const who = asker();
    const work = async () => {
      if (who.hasLeft) throw new Refusal('Nobody waits for this any more.', 503);
      return this.#calculate(name, given);
    };
    return (who.isStranger ? this.#ofStrangers(work, askerNetwork()) : work()) as ReturnType<Calculations[Name]>;
  }

  async #calculate(name: keyof Calculations, given: unknown): Promise<unknown> {
    const { pagesFolder } = this.service;
    // Threads run what was built, which lies beside the built pages.
    if (!pagesFolder) return ((await import('../calculations.ts'))[name] as (given: unknown) => unknown)(given);
    this.#threads ??= this.#start(join(pagesFolder, '..', 'node', 'calculations.js'));
    return (await this.#threads).run(given, { name });
  }

  async #start(filename: string): Promise<Piscina> {
    const { Piscina } = await import('piscina');
    // They need half of it at most. Without a limit, each lets twice as much garbage lie.
    const resourceLimits = { maxOldGenerationSizeMb: 512 };
    const threads = new Piscina({ filename, minThreads: 0, maxThreads: 2, idleTimeout: 600_000, resourceLimits });
    // Another thread takes its place; the work that this one had fails.
    threads.on('error', (error) => this.service.report(`A thread has ended: ${error.stack}`));
    this.service.lifetime.addEventListener('abort', () => void threads.destroy());
    return threads;
  }
}
