import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';

export const feelings = ['delighted', 'content', 'unsure', 'frustrated'] as const;

export const rowKinds = ['text', 'icons', 'feelings'] as const;

/** A customer journey as a model writes it: a table of stages, and of what each row says of them. */
export const journey = z
  .object({
    title: z.string(),
    stages: z.array(name).min(1),
    rows: z
      .array(
        z.object({
          name,
          kind: z.enum(rowKinds),
          cells: z.array(z.array(z.string())).describe('a list for each stage'),
        }),
      )
      .min(1),
  })
  .superRefine(({ stages, rows }, { addIssue }) => {
    for (const { name, kind, cells } of rows) {
      if (cells.length !== stages.length) addIssue({ code: 'custom', message: `The row “${name}” needs one cell for each stage.` });
      const stranger = kind === 'feelings' && cells.flat().find((each) => !feelings.some((known) => known === each));
      if (stranger) addIssue({ code: 'custom', message: `“${stranger}” is none of the feelings: ${feelings.join(', ')}.` });
    }
  });
