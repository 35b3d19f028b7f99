import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';
import { cellAligns, type TableFieldType, tableFieldTypes } from '#contract/powerups/boardtable/document.ts';

const rows = z.array(z.array(z.string()).min(1)).min(1);
const isEven = ({ columns, rows }: { readonly columns: readonly unknown[]; readonly rows: readonly (readonly unknown[])[] }) =>
  rows.every(({ length }) => length === columns.length);
const evenly = 'Each row needs one cell for each column.';

/** A table of texts as a model writes it. */
export const table = z.object({ columns: z.array(name).min(1), rows }).refine(isEven, evenly);

const column = z
  .object({
    name,
    type: z.enum(tableFieldTypes as [TableFieldType, ...TableFieldType[]]),
    /** The choices of a select or multi field. */
    options: z.array(name),
    summary: z
      .enum(['sum', 'average', 'min', 'max', 'none'])
      .describe('of numbers "sum" where it is left out; "none" for those that nobody adds up, as years'),
    currency: z
      .string()
      .regex(/^[A-Z]{3}$/)
      .describe('"EUR"'),
    format: z.enum(['percent']).describe('19 is then 19%'),
    align: z.enum(cellAligns as [string, ...string[]]),
  })
  .partial()
  .required({ name: true });

/** A table of the board. Its cells are texts, which the type of their column reads. */
export const boardTable = z.object({ columns: z.array(z.union([name, column])).min(1), rows }).refine(isEven, evenly);
