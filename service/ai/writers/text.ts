import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';
import { writer } from '../writer.ts';

/** A text that stands in a shape or a note. */
const text = z.object({ text: name });

export default writer({ asked: ['gentext'], answers: text, reply: ({ text }) => ({ generatedtext: unquoted(text.trim()) }) });

/** Models like to put what they were asked for into quotes. A text that begins with one quotation and ends with another keeps its own. */
const unquoted = (text: string): string => /^(["'])((?:(?!\1).|(?<=\p{L})'(?=\p{L}))+)\1$/su.exec(text)?.[2]?.trim() ?? text;
