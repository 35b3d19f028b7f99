import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';

/** A piece of a page in HTML, with the utility classes of its framework. */
export const block = z.object({ title: name, html: name });
