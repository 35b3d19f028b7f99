import * as calculations from './calculations.ts';
import { Refusal } from './Refusal.ts';

export interface Work {
  readonly name: keyof typeof calculations;
  readonly given: unknown;
}

/** An error loses its class on the way out of a thread, so a refusal leaves as an answer. */
export type Outcome = { readonly done: unknown } | { readonly refused: string; readonly status: number };

const all: Readonly<Record<string, unknown>> = calculations;

/** What each thread of `base/Beside.ts` does, and its process. */
export default async function work({ name, given }: Work): Promise<Outcome> {
  try {
    const calculate = all[name] as (given: unknown) => unknown;
    return { done: await calculate(given) };
  } catch (error) {
    if (error instanceof Refusal) return { refused: error.message, status: error.status };
    throw error;
  }
}
