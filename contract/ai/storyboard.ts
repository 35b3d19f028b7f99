import { z } from 'zod';
import { name } from './limits.ts';

/** Somebody or some place that several frames show: the same words let them look alike in every picture. */
const known = z.array(z.object({ name, looks: z.string() }));

/** The people and things that a storyboard already knows, for a new story that may take them up again. */
export const knownCast = z.array(z.object({ name: z.string(), looks: z.string() })).default([]);

/** A storyboard as a model writes it. */
export const storyboard = z
  .object({
    title: z.string(),
    characters: known,
    scenes: known,
    frames: z
      .array(
        z.object({
          title: name,
          shows: name,
          /** One of them, by name. */
          character: z.string().optional(),
          scene: z.string().optional(),
        }),
      )
      .min(1),
  })
  .superRefine(({ characters, scenes, frames }, { addIssue }) => {
    const strangers = frames.flatMap(({ character, scene }) => [
      character && !characters.some(({ name }) => name === character) ? character : [],
      scene && !scenes.some(({ name }) => name === scene) ? scene : [],
    ]);
    for (const stranger of strangers.flat()) addIssue({ code: 'custom', message: `“${stranger}” is in a frame, and in no list.` });
  });

export type KnownCast = z.output<typeof knownCast>;
