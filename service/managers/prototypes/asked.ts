import { z } from 'zod';
import { instructionsOf } from '../../ai/instructions.ts';
import type { Asking } from '../../ai/Requests.ts';
import { readPicture } from '../ai/pictures.ts';

/** A wireframe of which a screen is made. */
export const frame = z.object({
  title: z.string().catch(''),
  width: z.number().catch(0),
  design: z.unknown().optional(),
  /** What stands on it, line by line. */
  outline: z.string().optional(),
  wireframe: z.unknown().optional(),
});
export type Frame = z.output<typeof frame>;

interface Told {
  /** Of the instructions. */
  readonly kind: string;
  /** What the user reads meanwhile. */
  readonly caption: string;
  readonly content: string;
  /** What is wanted, where the user says no word. */
  readonly unsaid: string;
  readonly more: readonly (string | false | undefined)[];
}

/** Asks for all of it at once. The words of the user go as they are, with all that came with them. */
export async function askModel<Answer>(asking: Asking, shape: z.ZodType<Answer>, { kind, caption, ...told }: Told): Promise<Answer> {
  const { model, data, signal } = asking;
  const { userPrompt: words = data.prompt, instructions: skill, content, imageurl, modeltype } = data;
  const { instructions } = await instructionsOf(kind);
  asking.tellProgress?.(0, { caption, share: 0 });
  const answer = await model.fill(shape, {
    instructions: [instructions, ...told.more, skill].filter(Boolean).join('\n\n'),
    words: words || told.unsaid,
    content: [told.content, content].filter(Boolean).join('\n\n'),
    signal,
    tell: (letters) => asking.tellProgress?.(letters, { caption, share: letters / (letters + 10_000) }),
    ...(imageurl && { pictures: [await readPicture(asking, imageurl)] }),
    ...(modeltype && { model: modeltype }),
  });
  return answer;
}
