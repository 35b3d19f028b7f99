import { z } from 'zod';

const anyId = z.int().min(0).max(9999);

/**
 * What a model changes in so many numbered lines, the longest of which has `length` letters. Everything that it does not name stays as it is.
 * Where it sees only some of the lines, it can name no others than those `ids`.
 */
export function changesOf(count: number, length: number, ids: readonly number[] = []) {
  const id = ids.length > 0 ? z.literal([0, ...ids]) : anyId;
  const text = z
    .string()
    .min(1)
    .max(Math.max(300, 2 * length));
  return z.object({
    /** A new title, if the user wants one. */
    title: z.string().min(1).max(300).nullable(),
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
      .max(Math.min(40, count + 10)),
  });
}

export const changes = changesOf(20, 0);

export type LineChanges = z.output<typeof changes>;

/** What a wish does with a long document. The first two are about every line of it. */
export const reach = z.object({ wish: z.enum(['translate', 'rewrite all', 'add', 'remove', 'change one']) });

/** So many lines, each of them written anew under its number. */
export const rewritten = (count: number, length: number) => {
  const text = z
    .string()
    .min(1)
    .max(Math.max(80, 2 * length));
  const lines = Array.from({ length: count }, (_, index) => [`${index + 1}`, text] as const);
  return z.object({ title: z.string().max(300), lines: z.object(Object.fromEntries(lines)) });
};
