import { narration } from '#contract/ai/narration.ts';
import { kind } from '../kind.ts';

export default kind({
  asked: ['genvideoscript'],
  answers: narration,
  reply: ({ lines }) => ({ generatedscript: lines }),
});
