import { z } from 'zod';
import { ROOM_TYPES } from '../powerups/floor-plan.ts';
import { name } from './limits.ts';

export const mostRooms = 24;

/** A floor plan as a model writes it: which rooms there are, and how large. Where they lie is worked out. */
export const floorPlan = z.object({
  title: name,
  rooms: z
    .array(
      z.object({
        name: z.string().min(1).max(40),
        type: z.enum(ROOM_TYPES.map(({ id }) => id)),
        /** In square metres. */
        area: z.int().min(1).max(2000),
      }),
    )
    .min(1)
    .max(mostRooms),
});
