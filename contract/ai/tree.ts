import { z } from 'zod';
import { name } from './limits.ts';

/** Somebody's role, who does a task, or the path of a page. */
const detail = z.string().max(80);

const lowest = z.object({ name, detail });
const lower = z.object({ name, detail, below: z.array(lowest).max(6) });
const upper = z.object({ name, detail, below: z.array(lower).max(8) });

/** A tree as a model writes it. Short lists end a small one that goes on with the same line for ever. */
export const tree = z.object({
  title: name,
  kind: z.enum(['people', 'work', 'pages']),
  root: z.object({ name, detail, below: z.array(upper).min(2).max(10) }),
});

export type TreeAnswer = z.output<typeof tree>;
