import { z } from 'zod';
import { name } from './limits.ts';

const color = z.string().regex(/^#[0-9a-f][0-9a-f][0-9a-f][0-9a-f][0-9a-f][0-9a-f]$/);

/** A poster, post or slide as a model writes it: what it says, from the top, and its colours. Where all of it stands follows from the page. */
export const design = z.object({
  title: name,
  heading: name,
  lines: z.array(name).max(4),
  /** Empty where nobody is to do something. */
  button: z.string().max(40),
  /** What a photo shows that suits it; empty for none. */
  photo: z.string().max(80),
  background: color,
  accent: color,
});

export type DesignAnswer = z.output<typeof design>;
