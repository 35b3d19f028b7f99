import { z } from 'zod';

/** What the narrator of a video says over its scenes, by their numbers. */
export const narration = z.object({
  lines: z
    .array(z.object({ scene: z.number().int().min(1).max(100), say: z.string().min(1).max(400) }))
    .min(1)
    .max(100),
});

export type Narration = z.output<typeof narration>;
