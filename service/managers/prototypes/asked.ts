import { z } from 'zod';
import { modelInstructions } from '../../ai/instructions.ts';
import type { WindowAsking } from '../../ai/Requests.ts';
import { readPictureForModel } from '../ai/pictures.ts';

/** A wireframe of which a screen is made. */
export const askedFrame = z.object({
  title: z.string().catch(''),
  width: z.number().catch(0),
  design: z.unknown().optional(),
  /** What stands on it, line by line. */
  outline: z.string().optional(),
  wireframe: z.unknown().optional(),
});
export type AskedFrame = z.output<typeof askedFrame>;

interface Told {
  /** The name of the instructions. */
  readonly kind: string;
  /** What the user reads meanwhile. */
  readonly caption: string;
  readonly content: string;
  /** What is wanted, where the user says no word. */
  readonly unsaid: string;
  readonly more: readonly (string | false | undefined)[];
}

/** Asks for all of it at once. The words of the user go as they are, with all that came with them. */
export async function askModel<Answer>(asking: WindowAsking, shape: z.ZodType<Answer>, { kind, caption, ...told }: Told): Promise<Answer> {
  const { model, data, signal } = asking;
  const { userPrompt: words = data.prompt, instructions: skill, content, imageurl, modeltype } = data;
  const { instructions } = await modelInstructions(kind);
  asking.tellProgress?.(0, { caption, share: 0 });
  const answer = await model.fill(shape, {
    instructions: [instructions, ...told.more, skill].filter(Boolean).join('\n\n'),
    words: words || told.unsaid,
    content: [told.content, content].filter(Boolean).join('\n\n'),
    signal,
    tell: (letters) => asking.tellProgress?.(letters, { caption, share: letters / (letters + 10_000) }),
    ...(imageurl && { pictures: [await readPictureForModel(asking, imageurl)] }),
    ...(modeltype && { model: modeltype }),
  });
  return answer;
}
