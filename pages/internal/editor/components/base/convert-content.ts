import { aiSource } from './ai-source.ts';
import type { Generated, Prompt } from './GeneratingToolbar.ts';

export const fieldsOf = (prompt: Prompt) => (typeof prompt === 'string' ? { prompt } : prompt);

/** Has the AI make something of the class `tocomp` from what a component holds. `more` goes with the request. */
export async function convertContent(
  component: Generated,
  { tocomp: tocomptype, name: tocomp }: { readonly tocomp: string; readonly name: string },
  words: string,
  more: object,
  signal: AbortSignal,
) {
  const { eid: fromconvert, NAME: fromcomptype, generatedContent: present } = component;
  const asked = fieldsOf(component.getConvertPrompt(words, tocomptype, tocomp));
  const request = { ...asked, userPrompt: words, present, fromconvert, fromcomptype, tocomp, tocomptype, convert: true, ...more };
  return aiSource()?.aiToolSync(request, 'genmindcove', signal);
}
