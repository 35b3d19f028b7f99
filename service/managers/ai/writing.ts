import type { AIAnswer, RequestData } from '../../../contract/ai/requests.ts';
import { findKind, writeKind } from '../../ai/kinds.ts';
import type { Model } from '../../ai/Model.ts';
import { Refusal } from '../../Refusal.ts';

type Tool = (model: Model, data: RequestData, signal: AbortSignal) => Promise<Omit<AIAnswer, 'cmd' | 'reqid'>>;

/** The fields that a component of this class reads. */
export function writeComponent(model: Model, comptype: string, data: RequestData, signal: AbortSignal): Promise<Record<string, unknown>> {
  const name = findKind(comptype);
  if (!name) throw new Refusal(unknownKind);
  const { userPrompt: words = data.prompt, present, content, instructions, modeltype } = data;
  return writeKind(model, name, { asked: comptype, words, present, content, instructions, model: modeltype, data, signal });
}

/** What answers a request of this `aitype`. */
export function tools(aitype: string): Tool {
  const tool = Object.hasOwn(byType, aitype) ? byType[aitype] : undefined;
  if (!tool) throw new Refusal(unknownKind);
  return tool;
}

const unknownKind = 'The AI cannot write this.';

const byType: Record<string, Tool> = {
  async gentext(model, data, signal) {
    const { genTextType, existingText, aitone } = data;
    const change = rewrites[String(genTextType)];
    const tone = aitone && aitone !== 'nostyle' ? `Write it in a ${aitone} tone.` : '';
    const words = [change, data.prompt, tone].filter(Boolean).join(' ');
    const content = change ? String(existingText ?? '') : data.content;
    return { aitype: 'gentext', data: await writeComponent(model, 'gentext', { ...data, userPrompt: words, content }, signal) };
  },

  /** Makes a component of another kind from what one holds. */
  async genmindcove(model, data, signal) {
    const { tocomptype, tocomp, userPrompt, present, ...rest } = data;
    const comp = String(tocomptype);
    const request = { ...rest, userPrompt: userPrompt || `All of this as a ${tocomp}`, content: JSON.stringify(present) };
    const written = await writeComponent(model, comp, request, signal);
    return { aitype: 'gencomp', comp, charts: 'generatedcharts' in written, data: written };
  },
};

/** As the examples of the kind say it. */
const rewrites: Record<string, string> = {
  rephrase: 'Say it in other words, about as long.',
  makelonger: 'Make it longer, with more detail in the same voice.',
  makeshorter: 'Make it shorter, and keep its point.',
};
