import type { PersonaDraft } from '#contract/personas.ts';
import { colleague } from '../forms/colleague.ts';
import { emojiFor } from '../pictures/emoji-for.ts';
import { toolWriter } from '../writer.ts';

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
