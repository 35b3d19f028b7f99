import { z } from 'zod';
import { name, sentence } from '#contract/ai/limits.ts';

/** Instructions that somebody wants to use again and again. */
export const skill = z.object({
  name,
  description: sentence,
  instructions: sentence,
  /** Asks for what is different every time. */
  question: name,
  /** A thing that stands for it. */
  picture: name,
  tags: z.array(name),
});

/** To choose from. */
export const skills = z.object({ skills: z.array(skill).length(3) });
