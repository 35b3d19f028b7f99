import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';
import { longestPersonaPrompt, mostStarters, type PersonaCategory, type PersonaDraft, personaCategories } from '#contract/personas.ts';
import { emojiFor } from '../pictures/emoji-for.ts';
import { toolWriter } from '../writer.ts';

/** Somebody made of AI who is good at one thing. */
const colleague = z.object({
  role: name,
  name,
  description: name,
  instructions: z.string().min(1).max(longestPersonaPrompt),
  questions: z.array(name).max(mostStarters),
  category: z.enum(Object.keys(personaCategories) as [PersonaCategory, ...PersonaCategory[]]),
  /** A thing that stands for the work. */
  picture: name,
});

/** A persona for the library, from an idea that somebody wants help with. */
export default toolWriter({
  asked: ['genpersona'],
  answers: colleague,
  reply: ({ name, role, description, instructions, questions, category, picture }) => ({
    name,
    builderRole: role,
    description,
    systemPrompt: instructions,
    starterQuestions: questions,
    category,
    iconUrl: picture,
    iconStyleGuide: `A friendly ${picture} in flat colours`,
  }),
  async finish(draft) {
    const persona = { ...(draft as unknown as PersonaDraft), iconUrl: await emojiFor(String(draft.iconUrl)) };
    return { generatedConceptBuilders: JSON.stringify([persona]) };
  },
});
