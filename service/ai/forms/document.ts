import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';

/** A document as a model writes it. */
export const document = z.object({
  title: name,
  sections: z.array(z.object({ heading: name, text: z.string().optional(), points: z.array(name).optional() })).min(1),
});
