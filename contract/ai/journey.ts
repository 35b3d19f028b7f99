import { z } from 'zod';
import { name, sentence } from './limits.ts';

/** A customer journey as a model writes it: what happens in each stage. */
export const journey = z.object({
  title: name,
  /** What the rows are called, in the language of the user. */
  headings: z.object({ does: name, meets: name, feels: name, hinders: name, idea: name }),
  stages: z
    .array(
      z.object({
        name,
        does: sentence,
        meets: z.array(z.string().min(1).max(24)).min(1).max(3),
        feels: z.enum(['delighted', 'content', 'unsure', 'frustrated']),
        hinders: sentence,
        idea: sentence,
      }),
    )
    .min(3)
    .max(7),
});
