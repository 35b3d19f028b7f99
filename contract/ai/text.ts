import { z } from 'zod';

/** A text that stands in a shape or a note. */
export const text = z.object({ text: z.string().min(1).max(1500) });
