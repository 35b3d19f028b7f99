import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';

/** What the lines of a table get, by their numbers. */
export const cells = z.object({ name, values: z.array(z.object({ line: z.int().min(1), value: z.string() })).min(1) });
