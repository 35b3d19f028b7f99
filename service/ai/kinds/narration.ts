/*
 * Gives the answered lines as `generatedscript`, without turning them into JSON text.
 */
import { narration } from '#contract/ai/narration.ts';
import { toolKind } from '../kind.ts';

export default toolKind({
  asked: ['genvideoscript'],
  answers: narration,
  reply: ({ lines }) => ({ generatedscript: lines }),
});
