import { z } from 'zod';
import { name } from './limits.ts';

/** More would not fit into what a small model can write at once. */
export const mostLines = 80;

/** A tree as a model writes it: its lines from the top, each one level below the line that it belongs to. */
export const tree = z.object({
  title: name,
  kind: z.enum(['people', 'work', 'pages']),
  lines: z
    .array(
      z.object({
        level: z.int().min(1).max(7),
        name,
        /** Somebody's role, who does a task, or the path of a page. */ detail: z.string().max(80),
      }),
    )
    .min(1)
    .max(mostLines),
});

export type TreeAnswer = z.output<typeof tree>;
