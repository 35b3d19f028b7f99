import { z } from 'zod';

const line = z.int().min(0);
// Servers such as llama.cpp refuse a pattern with \d.
const after = z.union([line, z.string().regex(/^\+[1-9][0-9]*$/)]).describe('A number, or "+1": the first line that you add');

const change = [
  z.object({ do: z.literal('write'), line, text: z.string() }),
  z.object({ do: z.literal('add'), after, text: z.string() }),
  z.object({ do: z.literal('move'), line, after }),
  z.object({ do: z.literal('remove'), line }),
] as const;

/**
 * What a model does with numbered lines. All numbers are those of before; 0 is the top. A line goes behind the one that is named, wherever
 * that stands by then, and several behind the same one keep their order. What none names stays as it is.
 */
export const lineChanges = z.array(z.union(change));

/** What the model reads of them. */
export const aboutLineChanges = [
  'By the numbers of before; 0 is the top. What is not named stays.',
  'A line goes behind the one that you name, wherever that stands by then; several behind the same one stand in the order in which you tell them.',
  'Put things in order by "move": "write" gives the same thing other words.',
].join(' ');

export type LineChange = z.output<typeof lineChanges>[number];

/** How a thing is changed. The user reads what is refused. */
export const thingChanges = z.object({
  title: z.string().nullable(),
  changes: z.array(z.union([...change, z.object({ do: z.literal('refuse'), reason: z.string() })])),
});
