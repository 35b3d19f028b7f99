import { z } from 'zod';
import { name } from './limits.ts';

/** A spreadsheet as a model writes it: what its columns hold, then the rows. */
export const spreadsheet = z
  .object({
    columns: z
      .array(
        z.object({
          name,
          format: z.enum(['text', 'number', 'currency', 'percentage', 'date']),
          /** Worked out for each row, with the names of other columns in brackets. Then the rows leave the cell empty. */
          formula: z.string().min(1).max(120).nullable(),
          /** What stands below the last row. */
          total: z.enum(['SUM', 'AVERAGE']).nullable(),
        }),
      )
      .min(1)
      .max(8),
    rows: z
      .array(z.array(z.string().max(120)).min(1).max(8))
      .min(1)
      .max(40),
  })
  .refine(({ columns, rows }) => rows.every(({ length }) => length === columns.length), 'Each row needs one cell for each column.')
  .refine(({ columns }) => new Set(columns.map(({ name }) => name)).size === columns.length, 'Each column needs a name of its own.');
