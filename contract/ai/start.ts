import { z } from 'zod';
import { id, longText, text } from '../shapes.ts';

/** What a new board can open with: the draft of a persona, the apps of the user, or the pairing with their own agent. */
export const startDialogs = ['conceptbuildergen', 'connectors', 'localagent'] as const;

/** What a new window begins with, as the dashboard says before there is a project: it goes with the key of that window. */
export const aiStart = z.object({
  words: longText,
  /** The id of a picture that was sent for this one use. */
  picture: id.optional(),
  document: z.object({ name: text, text: longText }).optional(),
  /** The id of a persona in the library, who works on the new board. */
  persona: id.optional(),
  /** The window opens this, with the words, and asks nobody. */
  dialog: z.enum(startDialogs).optional(),
});
export type AIStart = z.output<typeof aiStart>;
