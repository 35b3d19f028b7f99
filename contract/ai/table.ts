import { z } from 'zod';
import { name } from './limits.ts';

/** A table as a model writes it. */
export const table = z
  .object({
    columns: z.array(name).min(1).max(6),
    rows: z
      .array(z.array(z.string().max(120)).min(1).max(6))
      .min(1)
      .max(30),
  })
  .refine(({ columns, rows }) => rows.every(({ length }) => length === columns.length), 'Each row needs one cell for each column.')
  .refine(({ columns }) => new Set(columns).size === columns.length, 'Each column needs a name of its own.');

export type TableAnswer = z.output<typeof table>;
