import { z } from 'zod';
import { noteColourNames } from '../note-colours.ts';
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

const id = z.int().min(1).max(200);
const colour = z.enum([...noteColourNames, 'white']);

/** What changes of some things on a board. Whatever is not named stays. */
export const selectionChanges = z.object({
  changes: z
    .array(
      z.union([
        z.object({ do: z.literal('write'), id, text: note }),
        z.object({ do: z.literal('colour'), id, colour }),
        z.object({ do: z.literal('add'), after: id, text: note }),
        z.object({ do: z.literal('remove'), id }),
      ]),
    )
    .max(60),
});
export type SelectionChanges = z.output<typeof selectionChanges>;

/** Which form fits what the user wants to have drawn. */
export const formWanted = z.object({ form: z.enum(['steps', 'cloud', 'database', 'messages', 'notes', 'screen']) });
