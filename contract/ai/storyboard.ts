import { z } from 'zod';
import { name, sentence } from './limits.ts';

/** Somebody or some place that several frames show: the same words let them look alike in every picture. */
const known = z.object({ name, looks: sentence });

/** Who and what a storyboard knows already, for a new story that may take them up again. */
export const knownCast = z.array(z.object({ name: z.string(), looks: z.string() })).default([]);

export type KnownCast = z.output<typeof knownCast>;

/** A storyboard as a model writes it. */
export const storyboard = z.object({
  title: name,
  characters: z.array(known).max(6),
  scenes: z
    .array(
      known.extend({
        frames: z
          .array(z.object({ title: name, shows: sentence }))
          .min(1)
          .max(8),
      }),
    )
    .min(1)
    .max(6),
});
