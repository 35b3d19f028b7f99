import { z } from 'zod';
import { hex } from '#contract/ai/colors.ts';
import { cellFormats, currencies, datePatterns } from '#contract/powerups/spreadsheet/formats.ts';
import { unknownFunction } from '#contract/powerups/spreadsheet/functions.ts';
import { wrongIn } from '../lines/lines.ts';
import { settledCells } from '../lines/settled-cells.ts';

export const letterStyles = ['bold', 'italic', 'underline'] as const;
export const alignments = ['left', 'center', 'right'] as const;

const look = z
  .object({
    cells: z
      .string()
      .regex(/^[A-Z]+[1-9][0-9]*(:[A-Z]+[1-9][0-9]*)?$/)
      .describe('"B2:B9"'),
    format: z.enum(cellFormats).describe('A percentage shows 50 as 50%: a share is "=B2/B9*100"'),
    currency: z.enum(Object.keys(currencies) as [keyof typeof currencies]),
    decimals: z.int().min(0).max(10),
    dates: z.enum(datePatterns),
    letters: z.array(z.enum(letterStyles)),
    colour: hex,
    background: hex,
    align: z.enum(alignments),
  })
  .partial()
  .required({ cells: true });

/** A spreadsheet as a model writes it: what somebody types into its cells, and how they look. */
export const spreadsheet = z
  .object({ rows: z.array(z.array(z.string())).min(1), looks: z.array(look).optional() })
  .superRefine(({ rows }, { addIssue }) => {
    for (const cell of rows.flat()) {
      const name = unknownFunction(cell);
      if (name) addIssue({ code: 'custom', message: `There is no function ${name}: ${cell}` });
    }
    const message = wrongIn(() => settledCells(rows));
    if (message) addIssue({ code: 'custom', message });
  });
