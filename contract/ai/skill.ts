import { z } from 'zod';
import { name, sentence } from './limits.ts';

/** Instructions that somebody wants to use again and again. */
export const skill = z.object({
  name,
  description: sentence,
  instructions: z.string().min(40).max(900),
  /** Asks for what is different every time. */
  question: name,
  /** A thing that stands for it. */
  picture: z.string().min(1).max(30),
  tags: z.array(z.string().min(1).max(20)).min(1).max(4),
});
