import { z } from 'zod';
import { hex } from '#contract/ai/colors.ts';
import { name } from '#contract/ai/limits.ts';

/** A mood board as a model writes it. Where all of it stands follows from the frame. */
export const mood = z.object({
  title: name,
  /** How it feels. */
  words: z.array(name),
  /** What each photo shows. */
  photos: z.array(name).min(1),
  colours: z.array(hex).min(1),
  /** The names of fonts, for headings and for running text. */
  heading: name,
  text: name,
});
