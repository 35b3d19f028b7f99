import type { AIAnswer } from '#contract/ai/requests.ts';
import type { Writing } from '../../ai/Requests.ts';
import { writeContent } from '../../ai/writers.ts';
import { outputTypes } from '../skills/output-types.ts';

type Answer = Promise<Omit<AIAnswer, 'cmd' | 'reqid'>>;

/** For somebody who wants to be surprised, each time by other ones. */
const topics = [
  'meetings',
  'new colleagues',
  'customers who complain',
  'a product launch',
  'learning something',
  'saving money',
  'an event',
  'research',
  'quality',
  'a small team that works remotely',
  'social media',
  'accessibility',
  'decisions',
  'travelling',
  'safety',
];

/** For a board: one, or three to choose from. */
export async function draftSkill(asking: Writing): Answer {
  const { prompt, random, outputType } = asking.data;
  const made = outputTypes()[String(outputType)]?.label;
  const about = (words: string) => draft(asking, words, made && `It makes this: ${made}`);
  if (random !== true) return { data: { generatedideaskill: JSON.stringify(await about(prompt)) } };
  const chosen = topics.toSorted(() => Math.random() - 0.5).slice(0, 3);
  const drafts = await Promise.all(chosen.map((topic) => about([prompt, `for ${topic}`].filter(Boolean).join(', '))));
  return { data: { random, generatedideaskills: JSON.stringify(drafts) } };
}

/** For the wireframing editor, where a skill makes screens or reads them. */
export async function draftEditorSkill(asking: Writing): Answer {
  const skillType = asking.data.skillType === 'read' ? 'read' : 'write';
  const does = skillType === 'read' ? 'It reads a screen that the user shows, and says something about it.' : 'It makes this: Wireframe';
  return { data: { generatedltskill: JSON.stringify({ ...(await draft(asking, asking.data.prompt, does)), skillType }) } };
}

function draft({ model, data, signal }: Writing, words: string, does: string | undefined): Promise<object> {
  const request = { asked: 'genideaskill', words: [words, does].filter(Boolean).join('\n'), data, model: data.modeltype, signal };
  return writeContent(model, 'skill', request);
}
