import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';
import { toolWriter } from '../writer.ts';

/** The pictures of a text, each behind one of its numbered blocks. */
const illustrations = z.object({ pictures: z.array(z.object({ behind: z.int().min(1), shows: name })) });

export default toolWriter({ asked: ['genillustrations'], answers: illustrations, reply: (answer) => answer });
