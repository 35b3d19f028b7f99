import { z } from 'zod';
import { namedColour } from './colors.ts';
import { name } from './limits.ts';

/** A poster, post or slide as a model writes it: what it says, from the top, and its colours. Where all of it stands follows from the page. */
export const design = z.object({
  title: name,
  heading: name,
  lines: z.array(name).max(4),
  /** What is listed with its price, its time or the like, in two columns. */
  list: z.array(z.object({ what: name, value: z.string().max(40) })).max(12),
  /** Empty where nobody is to do something. */
  button: z.string().max(40),
  /** What a photo shows that suits it; empty for none. */
  photo: z.string().max(80),
  background: namedColour,
  accent: namedColour,
});

export type DesignAnswer = z.output<typeof design>;
