import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';
import { noteColourNames } from '#contract/note-colours.ts';

const note = z.union([name, z.object({ text: name, colour: z.enum(noteColourNames) })]);

/** Notes in columns, as a model writes them for a whiteboard. A column without a name is a block of notes. */
export const board = z.object({
  title: z.string(),
  columns: z.array(z.object({ name: z.string(), notes: z.array(note) })).min(1),
});
