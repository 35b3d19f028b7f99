import { z } from 'zod';
import { sentence } from './limits.ts';

/** The pictures of a text, each behind one of its numbered blocks. */
export const illustrations = z.object({
  pictures: z
    .array(z.object({ behind: z.number().int().min(1).max(500), shows: sentence }))
    .min(1)
    .max(3),
});
