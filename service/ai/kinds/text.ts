/*
 * Returns the written text as it is, under the name `generatedtext`.
 */
import { text } from '#contract/ai/text.ts';
import { kind } from '../kind.ts';

export default kind({ asked: ['gentext'], answers: text, reply: ({ text }) => ({ generatedtext: text }) });
