import { skill } from '../forms/skill.ts';
import { emojiFor } from '../pictures/emoji-for.ts';
import { toolWriter } from '../writer.ts';

/** The instructions of a skill, from a few words about it. Its icon is a picture of the libraries. */
export default toolWriter({
  asked: ['genideaskill', 'genltskill'],
  answers: skill,
  reply: ({ name, description, instructions, question, picture, tags }) => ({
    name,
    description,
    systemPrompt: instructions,
    placeholderText: question,
    tags: tags.join(', '),
    titleIcon: picture,
  }),
  finish: async (draft) => ({ ...draft, titleIcon: await emojiFor(String(draft.titleIcon)) }),
});
