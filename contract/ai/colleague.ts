import { z } from 'zod';
import { type PersonaCategory, personaCategories } from '../personas.ts';
import { name, sentence } from './limits.ts';

/** Somebody made of AI who is good at one thing. */
export const colleague = z.object({
  role: name,
  /** A given name. */
  name: z.string().min(2).max(20),
  description: sentence,
  instructions: z.string().min(40).max(900),
  questions: z.array(z.string().min(5).max(80)).min(2).max(3),
  category: z.enum(Object.keys(personaCategories) as [PersonaCategory, ...PersonaCategory[]]),
  /** A thing that stands for the work. */
  picture: z.string().min(1).max(30),
});
