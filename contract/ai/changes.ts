import { z } from 'zod';

const line = z.int().min(0);

const change = [
  z.object({ do: z.literal('write'), line, text: z.string() }),
  z.object({ do: z.literal('add'), after: line, text: z.string() }),
  z.object({ do: z.literal('move'), line, after: line }),
  z.object({ do: z.literal('remove'), line }),
] as const;

/** What a model does with numbered lines. All numbers are those of before; 0 is the top. What none names stays as it is. */
export const lineChanges = z.array(z.union(change));

export type LineChange = z.output<typeof lineChanges>[number];

/** How a thing is changed. The user reads what is refused. */
export const changes = z.object({
  title: z.string().nullable(),
  changes: z.array(z.union([...change, z.object({ do: z.literal('refuse'), reason: z.string() })])),
});
