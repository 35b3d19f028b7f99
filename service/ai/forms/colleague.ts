import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';
import { longestPersonaPrompt, mostStarters, type PersonaCategory, personaCategories } from '#contract/personas.ts';

/** Somebody made of AI who is good at one thing. */
export const colleague = z.object({
  role: name,
  name,
  description: name,
  instructions: z.string().min(1).max(longestPersonaPrompt),
  questions: z.array(name).max(mostStarters),
  category: z.enum(Object.keys(personaCategories) as [PersonaCategory, ...PersonaCategory[]]),
  /** A thing that stands for the work. */
  picture: name,
});
