import { z } from 'zod';
import { hex } from '#contract/ai/colors.ts';
import { name } from '#contract/ai/limits.ts';

/** A chart as a model writes it: first what is compared, then one value for each of that. */
export const chart = z
  .object({
    title: z.string(),
    labels: z.array(name).min(1),
    series: z.array(z.object({ name, values: z.array(z.number().nullable()) })).min(1),
    /** A colour for each series, or for each part of a pie, where the user wants certain ones. */
    colours: z.array(hex).optional(),
  })
  .refine(
    ({ labels, series }) => series.every(({ values }) => values.length === labels.length),
    'Each series needs one value for each label.',
  );

/** The data of a scatter or bubble chart. */
export const points = z.object({
  title: z.string(),
  axes: z.object({ x: name, y: name, size: name }),
  points: z.array(z.object({ name, x: z.number(), y: z.number(), size: z.number() })).min(1),
});
