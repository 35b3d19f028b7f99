import { z } from 'zod';
import { name } from './limits.ts';

/** For headings, and for running text. */
export const moodFonts = {
  heading: ['Playfair Display', 'Anton', 'Pacifico', 'Caveat', 'Cormorant Garamond', 'Roboto'],
  text: ['Lato', 'Open Sans', 'Source Sans Pro', 'Ubuntu'],
} as const;

/** A mood board as a model writes it. Where all of it stands follows from the frame. */
export const mood = z.object({
  title: name,
  /** How it feels. */
  words: z.array(z.string().min(1).max(24)).min(3).max(5),
  colours: z
    .array(z.string().regex(/^#[0-9a-f][0-9a-f][0-9a-f][0-9a-f][0-9a-f][0-9a-f]$/))
    .min(4)
    .max(6),
  /** What each photo shows. */
  photos: z.array(name).min(3).max(4),
  heading: z.enum(moodFonts.heading),
  text: z.enum(moodFonts.text),
});
