import { narration } from '#contract/ai/narration.ts';
import { toolWriter } from '../writer.ts';

export default toolWriter({
  asked: ['genvideoscript'],
  answers: narration,
  reply: ({ lines }) => ({ generatedscript: lines }),
});
