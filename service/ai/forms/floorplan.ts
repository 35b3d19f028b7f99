import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';
import { MAX_ROOMS, ROOM_TYPES } from '#contract/powerups/floor-plan.ts';

/** A floor plan as a model writes it: which rooms there are, and how large. Where they lie is worked out, and where in them their furniture stands. */
export const floorPlan = z.object({
  title: z.string(),
  rooms: z
    .array(
      z.object({
        name,
        type: z.enum(ROOM_TYPES.map(({ id }) => id)),
        area: z.number().min(1).describe('in square metres'),
        /** What stands in it, each thing by its name. */
        furniture: z.array(name).optional(),
      }),
    )
    .min(1)
    .max(MAX_ROOMS),
  /** "marker" is drawn by hand. */
  look: z.enum(['soft', 'blueprint', 'marker']).optional(),
});
