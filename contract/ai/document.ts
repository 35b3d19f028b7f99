import { z } from 'zod';
import { name, sentence } from './limits.ts';

/** A document as a model writes it. */
export const document = z.object({
  title: name,
  sections: z
    .array(z.object({ heading: name, text: z.string().min(1).max(800), points: z.array(sentence).max(8) }))
    .min(1)
    .max(8),
});
