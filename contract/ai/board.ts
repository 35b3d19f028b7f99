import { z } from 'zod';
import { name } from './limits.ts';

const note = z.string().min(1).max(120);

/** Notes in columns, as a model writes them for a whiteboard. */
export const board = z.object({
  title: name,
  columns: z
    .array(z.object({ name, notes: z.array(note).min(1).max(8) }))
    .min(1)
    .max(6),
});
export type BoardAnswer = z.output<typeof board>;

/** Which form fits what the user wants to have drawn. */
export const formWanted = z.object({ form: z.enum(['steps', 'cloud', 'database', 'messages', 'notes', 'screen']) });
