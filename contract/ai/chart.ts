import { z } from 'zod';
import { name } from './limits.ts';

/** A chart as a model writes it: first what is compared, then one value for each of that. */
export const chart = z
  .object({
    title: name,
    labels: z.array(name).min(1).max(40),
    series: z
      .array(z.object({ name, values: z.array(z.number().nullable()).min(1).max(40) }))
      .min(1)
      .max(8),
  })
  .refine(
    ({ labels, series }) => series.every(({ values }) => values.length === labels.length),
    'Each series needs one value for each label.',
  );

/** For scatter and bubble charts. */
export const points = z.object({
  title: name,
  axes: z.object({ x: name, y: name, size: name }),
  points: z
    .array(z.object({ name, x: z.number(), y: z.number(), size: z.number() }))
    .min(1)
    .max(40),
});

export type ChartAnswer = z.output<typeof chart>;
