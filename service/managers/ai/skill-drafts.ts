/*
 * Turns a request into a prompt for one of two writers, `skill` or `skills`, and answers with the
 * draft as JSON text. Both exported functions work out a sentence on what the skill makes or
 * reads, and `draft` puts it on a line below the user's words.
 */
import type { AIAnswer } from '#contract/ai/requests.ts';
import type { AnyAsking } from '../../ai/Requests.ts';
import { writeContent } from '../../ai/writers.ts';
import { outputTypes } from '../skills/output-types.ts';

type Answer = Promise<Omit<AIAnswer, 'cmd' | 'reqid'>>;

/** Drafts a skill for a board, or three to choose from. */
export async function draftSkill(asking: AnyAsking): Answer {
  const { prompt, random, outputType } = asking.data;
  // An output type that the table lacks leaves `made` and so `does` undefined, and `draft` then
  // filters the sentence out.
  const made = outputTypes()[String(outputType)]?.label;
  const does = made && `It makes this: ${made}`;
  if (random !== true) return { data: { generatedideaskill: JSON.stringify(await draft('skill', asking, prompt, does)) } };
  const { drafts } = await draft('skills', asking, prompt || 'Surprise me.', does);
  return { data: { random, generatedideaskills: JSON.stringify(drafts) } };
}

/** Drafts a skill for the wireframing editor, where a skill makes screens or reads them. */
export async function draftEditorSkill(asking: AnyAsking): Answer {
  // Whatever is not exactly `read` counts as `write`, so the answer has one of these two values.
  const skillType = asking.data.skillType === 'read' ? 'read' : 'write';
  const does = skillType === 'read' ? 'It reads a screen that the user shows, and says something about it.' : 'It makes this: Wireframe';
  return { data: { generatedltskill: JSON.stringify({ ...(await draft('skill', asking, asking.data.prompt, does)), skillType }) } };
}

function draft(
  writer: string,
  { model, data, signal }: AnyAsking,
  words: string,
  does: string | undefined,
): Promise<Record<string, unknown>> {
  const request = { asked: 'genideaskill', words: [words, does].filter(Boolean).join('\n'), data, model: data.modeltype, signal };
  return writeContent(model, writer, request);
}
