import { z } from 'zod';
import { name } from './limits.ts';

/** Colours that go together. Whoever names one first hits it better. */
export const colors = z.object({
  colors: z
    .array(z.object({ name, hex: z.string().regex(/^#[0-9A-Fa-f]{6}$/) }))
    .min(3)
    .max(10),
});
