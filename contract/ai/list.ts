import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';

/** What a poll, a wheel and a board of ideas hold. */
export const titledList = z.object({ title: z.string(), items: z.array(name).min(1) });

export const checklist = z.object({
  title: z.string(),
  items: z.array(z.union([name, z.object({ task: name, done: z.boolean() })])).min(1),
});
