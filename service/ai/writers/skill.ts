import type { z } from 'zod';
import { skill } from '../forms/skill.ts';
import { emojiFor } from '../pictures/emoji-for.ts';
import { toolWriter } from '../writer.ts';

/** Its icon is a picture of the libraries. */
export const draftOf = ({ name, description, instructions, question, picture, tags }: z.output<typeof skill>) => ({
  name,
  description,
  systemPrompt: instructions,
  placeholderText: question,
  tags: tags.join(', '),
  titleIcon: picture,
});

export const withIcon = async <Draft extends { titleIcon?: unknown }>(draft: Draft) => ({
  ...draft,
  titleIcon: await emojiFor(String(draft.titleIcon)),
});

/** The instructions of a skill, from a few words about it. */
export default toolWriter({ asked: ['genideaskill', 'genltskill'], answers: skill, reply: draftOf, finish: withIcon });
