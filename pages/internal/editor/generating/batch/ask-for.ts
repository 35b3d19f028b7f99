import type { ReferenceData } from '#contract/ai/assistant.ts';
import type { Material, ProposedItem } from '#contract/ai/hands.ts';
import { thingOf } from '#contract/ai/things.ts';
import { aiSource } from '../../components/base/ai-source.ts';
import type { Envelope } from '../AIToolsController.ts';

/** Something that the assistant makes. */
export interface WantedItem extends ProposedItem, Material {
  readonly withPictures?: boolean | undefined;
  /** The answer, if that has been written already. */
  readonly answer?: Envelope | undefined;
}

/** Has the service write the content for one wish. Answers what `showResults` brings onto a page. */
export async function askFor(
  { kind, title, brief, content, imageurl, instructions, brand, look, withPictures = look?.withPictures, answer: written }: WantedItem,
  signal: AbortSignal,
): Promise<Envelope> {
  if (written) return written;
  const source = aiSource();
  if (!source) throw new Error('There is no connection to the service.');
  const { onBoard, aitype = 'gencomp', label, ...thing } = thingOf(kind);
  const comp = (qz_main.IDEAMODE && onBoard) || thing.comp;
  const prompt = brief || title || label;
  const data = {
    prompt,
    userPrompt: prompt,
    // A screen that is to look like another one says something else.
    ...(content && !(kind === 'screen' && look?.reference) && { content }),
    ...(imageurl && { imageurl }),
    ...(instructions && { instructions }),
    ...brand,
    ...(withPictures && { enableImages: true, includeImages: !look?.reference?.imageUrls }),
    ...(look?.style && { style: look.style }),
    ...(look?.pack && { pack: look.pack }),
    ...likeThe(look?.reference),
    container: true,
  };
  const key = `hands:${crypto.randomUUID()}`;
  if (!comp) {
    const answer = await source.askAI('aitool', { aitype, data }, key, signal);
    return { ...answer, aitype: answer.aitype ?? aitype, data: { ...data, ...answer.data } };
  }
  const answer = await source.askAI('gencompdata', { comptype: comp, data }, key, signal);
  return { ...answer, aitype: 'gencomp', comp, charts: 'generatedcharts' in (answer.data ?? {}) };
}

/** A few parts of a screen say nothing of its width. */
const narrowestScreen = 320;

/** Fields that let a screen be like another one. */
export function likeThe({ componentData, refWidth = 0 }: Partial<ReferenceData> = {}): object {
  if (!componentData) return {};
  return { reference: JSON.parse(componentData), ...(refWidth >= narrowestScreen && { viewportWidth: refWidth }) };
}
