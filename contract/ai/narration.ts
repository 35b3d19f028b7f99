import { z } from 'zod';
import { name } from './limits.ts';

/** What the narrator of a video says over its scenes, by their numbers. */
export const narration = z.object({ lines: z.array(z.object({ scene: z.int().min(1), say: name })).min(1) });

export type Narration = z.output<typeof narration>;
