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

const id = z.int().min(1).max(200);
/** What a model can paint things with, where the page has no such colour of its own. */
export const colours = {
  yellow: '#F5C542',
  orange: '#E8590C',
  red: '#D12F36',
  violet: '#6D4AD6',
  blue: '#2563EB',
  turquoise: '#0E8F8F',
  green: '#15803D',
  grey: '#667085',
  white: '#FFFFFF',
  black: '#1B2230',
  pink: '#DB4B8A',
  brown: '#7A4B2A',
} as const;
export type Colour = keyof typeof colours;
const colour = z.enum(Object.keys(colours) as [Colour, ...Colour[]]);

/** What changes of some things on a board. Whatever is not named stays. */
export const selectionChanges = z.object({
  changes: z
    .array(
      z.union([
        z.object({ do: z.literal('write'), id, text: note }),
        z.object({ do: z.literal('colour'), id, colour }),
        z.object({ do: z.literal('size'), id, size: z.enum(['larger', 'smaller']) }),
        z.object({ do: z.literal('add'), after: id, text: note }),
        z.object({ do: z.literal('remove'), id }),
      ]),
    )
    .max(60),
});
export type SelectionChanges = z.output<typeof selectionChanges>;

/** Which form fits what the user wants to have drawn. */
export const formWanted = z.object({ form: z.enum(['steps', 'cloud', 'database', 'messages', 'notes', 'screen']) });
