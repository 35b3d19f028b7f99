import type { AIAnswer } from '../../../contract/ai/requests.ts';
import { type DiagramKind, diagramKinds, kindOfDiagram, readDiagram } from '../../../contract/diagram.ts';
import { diagramFor } from '../../ai/diagrams.ts';
import { findKind, writeKind } from '../../ai/kinds.ts';
import type { Asking } from '../../ai/Requests.ts';
import { Refusal } from '../../Refusal.ts';
import { illustrate, requirePictures } from './illustrating.ts';
import { drawPicture, readPicture } from './pictures.ts';

type Tool = (asking: Asking) => Promise<Omit<AIAnswer, 'cmd' | 'reqid'>>;

/** The fields that a component of this class reads. */
export async function writeComponent(comptype: string, asking: Asking): Promise<Record<string, unknown>> {
  if (comptype === 'QZ_ImageComp') return drawPicture(asking);
  const name = findKind(comptype);
  if (!name) throw new Refusal(unknownKind);
  const { model, data, signal } = asking;
  const isIllustrated = comptype === 'QZ_Markdown2_ID' && data.enableImages === true;
  if (isIllustrated) requirePictures(asking);
  const { userPrompt: words = data.prompt, present, content, instructions, modeltype } = data;
  const picture = data.imageurl && (await readPicture(asking, data.imageurl));
  const pictures = picture ? [picture] : [];
  const request = { asked: comptype, words, present, content, instructions, pictures, model: modeltype, data, signal };
  const written = await writeKind(model, name, request);
  return isIllustrated ? { ...written, generatedDoc: await illustrate(asking, String(written.generatedDoc)) } : written;
}

/** What answers a request of this `aitype`. */
export function tools(aitype: string): Tool {
  const tool = Object.hasOwn(byType, aitype) ? byType[aitype] : undefined;
  if (!tool) throw new Refusal(unknownKind);
  return tool;
}

/** A frame is filled by a builder, which the answer names; any other component takes its fields itself. */
export async function fillComponent(comptype: string, asking: Asking): ReturnType<Tool> {
  return comptype === 'QZ_DiagramFrame' ? drawDiagram(asking) : { data: await writeComponent(comptype, asking) };
}

/** Changes the diagram that is there, or draws the kind that the words ask for. */
async function drawDiagram(asking: Asking, wanted?: DiagramKind): ReturnType<Tool> {
  const { userPrompt, prompt, present } = asking.data;
  const kind = present ? kindOfDiagram(readDiagram(present).diagramType) : (wanted ?? (await diagramFor(userPrompt ?? prompt, asking)));
  const aitype = diagramKinds[kind];
  return { aitype, data: await writeComponent(aitype, asking) };
}

const unknownKind = 'The AI cannot write this.';

const byType: Record<string, Tool> = {
  async gentext(asking) {
    const { data } = asking;
    const { genTextType, existingText, aitone } = data;
    const change = rewrites[String(genTextType)];
    const tone = aitone && aitone !== 'nostyle' ? `Write it in a ${aitone} tone.` : '';
    const userPrompt = [change, data.prompt, tone].filter(Boolean).join(' ');
    const content = change ? String(existingText ?? '') : data.content;
    return { aitype: 'gentext', data: await writeComponent('gentext', { ...asking, data: { ...data, userPrompt, content } }) };
  },

  gendoc: async (asking) => ({ data: await writeComponent('gendoc', asking) }),

  gendiagram: (asking) => drawDiagram(asking),
  genflow: (asking) => drawDiagram(asking, 'flow'),
  gencloudarchitecture: (asking) => drawDiagram(asking, 'cloudarchitecture'),
  gendbdiagram: (asking) => drawDiagram(asking, 'dbdiagram'),
  gensequence: (asking) => drawDiagram(asking, 'sequence'),

  /** The window measures the page that comes, and draws it. */
  async genui(asking) {
    const { html, title, device } = await writeComponent('genui', asking);
    return { aitype: 'genui', apptype: device, data: { html, title } };
  },

  /** Makes a component of another kind from what one holds. */
  async genmindcove(asking) {
    const { tocomptype, tocomp, userPrompt, present, ...rest } = asking.data;
    const comp = String(tocomptype);
    const content = present === undefined ? undefined : JSON.stringify(present);
    const data = { ...rest, userPrompt: userPrompt || `All of this as a ${tocomp}`, content };
    const written = await writeComponent(comp, { ...asking, data });
    return { aitype: 'gencomp', comp, charts: 'generatedcharts' in written, data: written };
  },
};

/** As the examples of the kind say it. */
const rewrites: Record<string, string> = {
  rephrase: 'Say it in other words, about as long.',
  makelonger: 'Make it longer, with more detail in the same voice.',
  makeshorter: 'Make it shorter, and keep its point.',
};
