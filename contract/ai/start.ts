import { z } from 'zod';
import { id, longText, text } from '../shapes.ts';

/** What somebody asks of the AI before there is a project: it goes with the key of the new window. */
export const aiStart = z.object({
  words: longText,
  /** Of a picture that was sent for this once. */
  picture: id.optional(),
  document: z.object({ name: text, text: longText }).optional(),
});
export type AIStart = z.output<typeof aiStart>;
