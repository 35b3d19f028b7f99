import { z } from 'zod';
import { name, sentences } from './limits.ts';

/** What a model thinks of the design of a screen: what it sees comes first, and the score, of 10, last. */
export const review = z.object({
  summary: sentences,
  strengths: z.array(sentences),
  improvements: z.array(z.object({ title: name, problem: sentences, advice: sentences })),
  overallscore: z.number().min(1).max(10),
});

export type Review = z.output<typeof review>;
