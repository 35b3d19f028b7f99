import { text } from '../forms/text.ts';
import { writer } from '../writer.ts';

export default writer({ asked: ['gentext'], answers: text, reply: ({ text }) => ({ generatedtext: text }) });
