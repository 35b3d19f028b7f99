import { z } from 'zod';
import { hex } from '#contract/ai/colors.ts';
import { name } from '#contract/ai/limits.ts';

const topic = z
  .object({
    topic: name,
    /** An emoji before the topic's words. */
    emoji: z.string().optional(),
    colour: hex.optional(),
    link: z.string().optional(),
    get topics() {
      return z.array(topic).optional();
    },
  })
  .meta({ id: 'topic' });

/** A mind map as a model writes it, from its middle. */
export const mindMap = z.object({ topic: name, branches: z.array(topic).min(1) });

export type MindMapTopic = z.output<typeof topic>;

const id = z.int().min(1);

export const onePerPair = 'Two topics have one relationship at most, and none with themselves.';

/** How many relationships join what another one joins already, or a topic with itself. */
export const repeatedPairs = (links: readonly { readonly from: unknown; readonly to: unknown }[]): number =>
  links.length - new Set(links.flatMap(({ from, to }) => (from === to ? [] : [from, to].map(String).sort().join(' ')))).size;

/** Topics are called by their ids, as several may have one name. */
export const knowledgeGraph = z
  .object({
    topics: z.array(z.object({ id, topic: name, weight: z.int().min(1).max(8).describe('1 to 8: how large it is') })).min(1),
    links: z.array(z.object({ from: id, relationship: z.string(), to: id })),
  })
  .superRefine(({ topics, links }, { addIssue }) => {
    const ids = new Set(topics.map(({ id }) => id));
    const stranger = links.flatMap(({ from, to }) => [from, to]).find((each) => !ids.has(each));
    if (ids.size < topics.length) addIssue({ code: 'custom', message: 'Each topic needs an id of its own.' });
    if (stranger) addIssue({ code: 'custom', message: `No topic has the id ${stranger}.` });
    if (repeatedPairs(links) > 0) addIssue({ code: 'custom', message: onePerPair });
  });
