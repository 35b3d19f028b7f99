import { join } from 'node:path';
import type { Piscina } from 'piscina';
import type * as calculations from '../calculations.ts';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import type { Outcome, Work } from '../thread.ts';
import { asker, askerNetwork } from './asker.ts';
import { inTurns } from './one-at-a-time.ts';
import { ReadingProcess } from './ReadingProcess.ts';

type Calculations = typeof calculations;
type Name = keyof Calculations;

/** Whoever runs calculations: threads, or a program that answers nobody else meanwhile. */
export interface Reader {
  run<Wanted extends Name>(name: Wanted, given: Parameters<Calculations[Wanted]>[0]): ReturnType<Calculations[Wanted]>;
}

/** The calculations of our own libraries; all others read what somebody else wrote. */
const ofOwn: ReadonlySet<Name> = new Set<Name>(['listArtwork', 'matchShapes', 'findRegions', 'findPlaces', 'openPack']);

/**
 * Runs what takes long beside the thread that answers everybody: our own libraries in threads, and what others wrote in one process, which
 * may end. What strangers ask for has its turn there, too, so that members find the threads free.
 */
export class Beside implements Reader {
  readonly #ofOthers = inTurns(1, 500);
  #threads: Promise<Piscina> | undefined;
  #reading: ReadingProcess | undefined;

  constructor(private readonly service: Service) {}

  run<Wanted extends Name>(name: Wanted, given: Parameters<Calculations[Wanted]>[0]): ReturnType<Calculations[Wanted]> {
    const { isStranger } = asker();
    const work = () => this.#calculate(name, given);
    const isAlone = !isStranger && ofOwn.has(name);
    return (isAlone ? work() : this.#ofOthers(work, askerNetwork(), !isStranger)) as ReturnType<Calculations[Wanted]>;
  }

  async #calculate(name: Name, given: unknown): Promise<unknown> {
    const { pagesFolder } = this.service;
    // They run what was built, which lies beside the built pages.
    if (!pagesFolder) return calculateHere(name, given);
    const program = join(pagesFolder, '..', 'node', 'thread.js');
    const outcome = await (ofOwn.has(name) ? this.#inThread(program, { name, given }) : this.#inProcess(program, { name, given }));
    if ('refused' in outcome) throw new Refusal(outcome.refused, outcome.status);
    return outcome.done;
  }

  async #inThread(program: string, work: Work): Promise<Outcome> {
    this.#threads ??= this.#start(program);
    return (await this.#threads).run(work);
  }

  async #inProcess(program: string, work: Work): Promise<Outcome> {
    const { lifetime } = this.service;
    // What still waits would start a process that nobody ends.
    lifetime.throwIfAborted();
    if (!this.#reading) {
      const reading = new ReadingProcess(program);
      lifetime.addEventListener('abort', () => reading.end());
      this.#reading = reading;
    }
    return this.#reading.run(work);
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

const calculateHere = async (name: Name, given: unknown): Promise<unknown> =>
  ((await import('../calculations.ts'))[name] as (given: unknown) => unknown)(given);

/** For a program of one person, as their own agent is. */
export const readingHere = { run: calculateHere } as Reader;
