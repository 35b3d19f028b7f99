import { z } from 'zod';

const id = z.int().min(0).max(999);
const text = z.string().min(1).max(300);

/** What a model changes in numbered lines. Everything that it does not name stays as it is. */
export const changes = z.object({
  /** A new title, if the user wants one. */
  title: text.nullable(),
  changes: z
    .array(
      z.union([
        z.object({ do: z.literal('write'), id, text }),
        z.object({ do: z.literal('add'), after: id, text }),
        z.object({ do: z.literal('move'), id, after: id }),
        z.object({ do: z.literal('remove'), id }),
        /** To other days. All lines have the number 0. */
        z.object({ do: z.literal('shift'), id, days: z.int().min(-999).max(999) }),
      ]),
    )
    .max(40),
});

export type LineChanges = z.output<typeof changes>;
