import type { AIAnswer } from '../../../contract/ai/requests.ts';
import { type DiagramKind, diagramKinds, kindOfDiagram, readDiagram } from '../../../contract/diagram.ts';
import { formFor } from '../../ai/diagrams.ts';
import { describe, thingsIn } from '../../ai/kinds/selection.ts';
import { contentOf, findKind, writeKind } from '../../ai/kinds.ts';
import type { Asking } from '../../ai/Requests.ts';
import { Refusal } from '../../Refusal.ts';
import { illustrators, requirePictures } from './illustrating.ts';
import { drawPicture, readPicture } from './pictures.ts';
import { renderDesign } from './rendering.ts';

type Tool = (asking: Asking) => Promise<Omit<AIAnswer, 'cmd' | 'reqid'>>;

/** The fields that a component of this class reads. */
export async function writeComponent(comptype: string, asking: Asking): Promise<Record<string, unknown>> {
  if (comptype === 'QZ_ImageComp') return drawPicture(asking);
  const name = findKind(comptype);
  if (!name) throw new Refusal(unknownKind);
  const { model, data, signal } = asking;
  const illustrate = data.enableImages === true && Object.hasOwn(illustrators, comptype) && illustrators[comptype];
  if (illustrate) requirePictures(asking);
  const { userPrompt: words = data.prompt, present, content, instructions, modeltype } = data;
  const picture = data.imageurl && (await readPicture(asking, data.imageurl));
  const pictures = picture ? [picture] : [];
  const request = { asked: comptype, words, present, content, instructions, pictures, model: modeltype, data, signal };
  const written = await writeKind(model, name, request);
  return illustrate ? illustrate(asking, written) : written;
}

/** What answers a request of this `aitype`. */
export function tools(aitype: string): Tool {
  const tool = Object.hasOwn(byType, aitype) ? byType[aitype] : undefined;
  if (!tool) throw new Refusal(unknownKind);
  return tool;
}

/** A frame is filled by a builder, which the answer names; any other component takes its fields itself. */
export async function fillComponent(comptype: string, asking: Asking): ReturnType<Tool> {
  const aitype = Object.hasOwn(frames, comptype) && frames[comptype];
  if (aitype) return { aitype, data: await writeComponent(aitype, asking) };
  if (comptype === 'gendesignrender') return { data: await renderDesign(asking) };
  if (comptype === 'QZ_WireframeLite_ID') return drawWireframe(asking);
  const isSection = comptype === 'QZ_Section';
  if (comptype === 'QZ_DiagramFrame' || (isSection && asking.data.present)) return drawDiagram(asking);
  return isSection ? draw(asking) : { data: await writeComponent(comptype, asking) };
}

/** What fills a frame of each class with a layout. */
const frames: Readonly<Record<string, string>> = {
  QZ_DesignFrame_ID: 'gendesigner2',
  QZ_MoodFrame_ID: 'genmoodboard',
  QZ_WhiteboardFrame_ID: 'genwhiteboard',
};

/** In the form that fits the words. */
async function draw(asking: Asking): ReturnType<Tool> {
  const { userPrompt, prompt } = asking.data;
  const form = await formFor(userPrompt ?? prompt, asking);
  if (form === 'screen') return drawScreen(asking);
  return form === 'board' ? { aitype: 'genwhiteboard', data: await writeComponent('genwhiteboard', asking) } : drawDiagram(asking, form);
}

/** Changes the diagram that is there, or draws the kind that the words ask for. */
async function drawDiagram(asking: Asking, wanted?: DiagramKind): ReturnType<Tool> {
  const { userPrompt, prompt, present } = asking.data;
  const kind = present
    ? kindOfDiagram(readDiagram(present).diagramType)
    : (wanted ?? ((await formFor(userPrompt ?? prompt, asking, true)) as DiagramKind));
  const aitype = diagramKinds[kind];
  return { aitype, data: await writeComponent(aitype, asking) };
}

/** A screen for a frame of its own, or what changes in one. */
async function drawWireframe(asking: Asking): ReturnType<Tool> {
  const { html, title, device, ...changes } = await writeComponent('genwireframelite', asking);
  const data = html === undefined ? changes : { html, wireframeTitle: title };
  return { aitype: 'genwireframelite', comp: 'QZ_WireframeLite_ID', apptype: device, data };
}

/** The window measures the page that comes, and draws it. */
async function drawScreen(asking: Asking): ReturnType<Tool> {
  const { html, title, device } = await writeComponent('genui', asking);
  return { aitype: 'genui', apptype: device, data: { html, title } };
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

  gendraw: draw,
  genui: drawScreen,
  genwireframelite: drawWireframe,
  ...Object.fromEntries(
    Object.values(frames).map((aitype): [string, Tool] => [
      aitype,
      async (asking) => ({ aitype, data: await writeComponent(aitype, asking) }),
    ]),
  ),

  /** Changes some things of a page, which come as a layout in the short form. */
  async genselection(asking) {
    const { layout } = asking.data;
    const content = thingsIn(layout)
      .map((thing, index) => `${index + 1} ${describe(thing)}`)
      .join('\n');
    return { aitype: 'genselection', data: await writeComponent('genselection', { ...asking, data: { ...asking.data, content } }) };
  },

  /** Makes a component of another kind from what one holds. */
  async genmindcove(asking) {
    const { fromcomptype, tocomptype, tocomp, userPrompt, present, ...rest } = asking.data;
    const comp = String(tocomptype);
    const content = present === undefined ? undefined : contentOf(String(fromcomptype), present);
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
