import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';
import { writer } from '../writer.ts';

/** A text that stands in a shape or a note. */
const text = z.object({ text: name });

export default writer({ asked: ['gentext'], answers: text, reply: ({ text }) => ({ generatedtext: text }) });
