import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';

/** The pictures of a text, each behind one of its numbered blocks. */
export const illustrations = z.object({ pictures: z.array(z.object({ behind: z.int().min(1), shows: name })) });
