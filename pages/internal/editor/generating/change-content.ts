import type { AIAnswer } from '#contract/ai/requests.ts';
import { aiSource } from '../components/base/ai-source.ts';
import type { Generated } from '../components/base/GeneratingToolbar.ts';
import type { Frame } from '../components/sections/Frame.ts';
import { compressForAI } from '../model/compact-form.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';

/** Has the AI change what a component holds as the words say. `more` goes with the request. */
export async function changeContent(component: Generated, words: string, more: object, signal: AbortSignal): Promise<AIAnswer | undefined> {
  const { eid, NAME, generating, generatedContent: present, getModifyPrompt } = component;
  const asked = getModifyPrompt.call(component, words);
  const request = { ...generating?.fields, ...(typeof asked === 'string' ? { prompt: asked } : asked) };
  const data = { ...request, ...more, modify: true, replace: true, userPrompt: words, present: present as never };
  return aiSource()?.generateAIComp(data, eid, NAME, signal);
}

/** Has the AI change any components: one that holds content of its own changes that, all others change as a layout. */
export async function changeComponents(components: readonly QZ_Component[], words: string, more: object, signal: AbortSignal) {
  const [only, other] = components;
  if (only?.MODIFYAI && !other) return changeContent(only as Generated, words, more, signal);
  const all = new Set(components.flatMap((each) => (each.SECTION && !each.MODIFYAI ? [each, ...(each as Frame).contents] : each)));
  // On an empty section there is nothing yet that could change.
  if (only?.SECTION && all.size === 1) return aiSource()?.generateAIComp({ prompt: words, ...more }, only.eid, only.NAME, signal);
  const pageColors = only?.onPage ? colorsOf(only.onPage) : [];
  return aiSource()?.aiToolSync({ prompt: words, layout: compressForAI([...all]), pageColors, ...more }, 'genselection', signal);
}

/** A frame changes with what lies in it. */
export function withoutContents(components: readonly QZ_Component[]): readonly QZ_Component[] {
  const frames = components.filter(({ SECTION }) => SECTION) as Frame[];
  const contents = new Set(frames.flatMap((frame) => frame.contents));
  return components.filter((component) => !contents.has(component));
}

/** What its things are filled with and written in, the most used first. */
function colorsOf({ childComponents }: QZ_Page): string[] {
  const counts = new Map<string, number>();
  for (const component of childComponents) {
    const { fillColors, fontColor } = component as { fillColors?: unknown; fontColor?: unknown };
    for (const color of new Set([[fillColors].flat()[0], fontColor]))
      if (typeof color === 'string') counts.set(color, (counts.get(color) ?? 0) + 1);
  }
  return [...counts.keys()].toSorted((one, other) => (counts.get(other) ?? 0) - (counts.get(one) ?? 0)).slice(0, 24);
}
