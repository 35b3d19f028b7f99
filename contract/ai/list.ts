import { z } from 'zod';
import { name } from './limits.ts';

/** What a checklist, a poll, a wheel and a board of ideas hold. */
export const list = z
  .object({ title: name, items: z.array(name).min(2).max(20) })
  .refine(({ items }) => new Set(items).size > 1, 'Each item must say something else.');
