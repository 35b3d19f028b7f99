import { z } from 'zod';
import { name, sentence } from './limits.ts';

/** Whoever names a colour first hits it better. */
export const namedColour = z.object({ name, hex: z.string().regex(/^#[0-9A-Fa-f]{6}$/) });

/** Colours that go together. Whoever says first what one sees there names them after it. */
export const colors = z.object({
  scene: sentence,
  colors: z.array(namedColour).min(3).max(10),
});
