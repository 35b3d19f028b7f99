import { z } from 'zod';
import { name, sentences } from '#contract/ai/limits.ts';
import { emojiFor } from '../pictures/emoji-for.ts';
import { toolWriter } from '../writer.ts';

/** Instructions that somebody wants to use again and again. */
const skill = z.object({
  name,
  description: sentences,
  instructions: sentences,
  /** Asks for what is different every time. */
  question: name,
  /** A thing that stands for it. */
  picture: name,
  tags: z.array(name),
});

/** Three skills, for the user to choose one from. */
export const threeSkills = z.object({ skills: z.array(skill).length(3) });

/** The draft of a skill as its form takes it. The icon is a picture of the libraries. */
export const draftOf = ({ name, description, instructions, question, picture, tags }: z.output<typeof skill>) => ({
  name,
  description,
  systemPrompt: instructions,
  placeholderText: question,
  tags: tags.join(', '),
  titleIcon: picture,
});

export const withSkillIcon = async <Draft extends { titleIcon?: unknown }>(draft: Draft) => ({
  ...draft,
  titleIcon: await emojiFor(String(draft.titleIcon)),
});

/** The instructions of a skill, from a few words about it. */
export default toolWriter({ asked: ['genideaskill', 'genltskill'], answers: skill, reply: draftOf, finish: withSkillIcon });
