import { z } from 'zod';
import { name } from './limits.ts';

/** One value for each line of what is there. */
export const cells = z.object({
  name,
  values: z
    .array(z.object({ of: z.string().max(120), value: z.string().max(300) }))
    .min(1)
    .max(30),
});
