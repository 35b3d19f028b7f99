import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';
import { toolWriter } from '../writer.ts';

/** What the lines of a table get, by their numbers. */
export const cells = z.object({ name, values: z.array(z.object({ line: z.int().min(1), value: z.string() })).min(1) });

/** Values for some lines of a table. */
export default toolWriter({ asked: ['gencells'], answers: cells, reply: (answer) => answer });
