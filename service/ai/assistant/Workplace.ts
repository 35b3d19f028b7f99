import type { Question } from '#contract/ai/assistant.ts';
import type { PageSize, PageThing } from './page-in-words.ts';
import type { TurnPlace } from './page-turn.ts';

/** The page that a model works on, and who asks it. */
export interface Workplace extends TurnPlace {
  readonly things: readonly PageThing[];
  /** The names of the project's pages. */
  readonly pages?: readonly string[] | undefined;
  readonly size?: PageSize | undefined;
  readonly numberOf: (cid: string) => number;
  readonly query: Question;
  /** The user's own words, and what goes with them, for what is written later. */
  readonly words: string;
  readonly about: string;
}
