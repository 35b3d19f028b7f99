import { z } from 'zod';
import { name } from './limits.ts';

const words = z.string().min(1).max(60);
const lowest = z.object({ topic: words });
const lower = z.object({ topic: words, topics: z.array(lowest).max(5) });

/** A mind map as a model writes it. */
export const mindMap = z.object({
  topic: name,
  branches: z
    .array(z.object({ topic: words, topics: z.array(lower).max(7) }))
    .min(2)
    .max(9),
});

export type MindMapAnswer = z.output<typeof mindMap>;

/** Each topic with what it has to do with others: a small model loses what stands in a list of its own. */
export const knowledgeGraph = z.object({
  title: name,
  topics: z
    .array(
      z.object({
        topic: words,
        weight: z.int().min(1).max(8),
        links: z.array(z.object({ relationship: z.string().max(40), to: words })).max(4),
      }),
    )
    .min(2)
    .max(30),
});

export type KnowledgeGraphAnswer = z.output<typeof knowledgeGraph>;
