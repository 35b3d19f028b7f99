import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';

/** A text that stands in a shape or a note. */
export const text = z.object({ text: name });
