import { z } from 'zod';
import { namedColour } from './colors.ts';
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
  /** What each photo shows. */
  photos: z.array(name).min(3).max(4),
  /** Those of the photos. */
  colours: z.array(namedColour).min(4).max(6),
  heading: z.enum(moodFonts.heading),
  text: z.enum(moodFonts.text),
});
