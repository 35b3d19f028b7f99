import { z } from 'zod';
import { asking as askingMore } from '#contract/ai/hands.ts';
import type { AIAnswer } from '#contract/ai/requests.ts';
import { drawnForms, type MadeName, madeNames, thingNames, thingOf } from '#contract/ai/things.ts';
import { type DiagramKind, diagramKinds, kindOfDiagram, readDiagram } from '#contract/diagram.ts';
import { cleanPage } from '#contract/powerups/design.ts';
import { storyboardPictures } from '#contract/powerups/storyboard/looks.ts';
import { longText } from '#contract/shapes.ts';
import { layOutAnew } from '../../ai/layouts/lay-out-anew.ts';
import { textOfMarkup } from '../../ai/lines/text-lines.ts';
import { ModelRefusal } from '../../ai/model/problems.ts';
import type { AnyAsking } from '../../ai/Requests.ts';
import { contentForModel, findWriter, modelInstructions, writeContent, writers } from '../../ai/writers.ts';
import { Beside, readingHere } from '../../base/Beside.ts';
import { Refusal } from '../../Refusal.ts';
import { writeArtifact } from '../artifacts/write-artifact.ts';
import { brandOf } from '../brand-kits/brand-of.ts';
import { readPrototypeWords, writePrototype } from '../prototypes/write-prototype.ts';
import { askedFor, askedForThing } from '../skills/output-types.ts';
import { changeThings } from './change-things.ts';
import { fillDesign, fillWireframe, illustrateScreen, illustrators, requirePictures, withoutLoss } from './illustrating.ts';
import { makeMedia, mediaKinds } from './make-media.ts';
import { drawAddress, drawPicture, fetchPicture, readPictureForModel, sketchPicture } from './pictures.ts';
import { isPlayer, makePlayerFile } from './players.ts';
import { renderDesign, renderFloorPlan, renderWireframe } from './rendering.ts';
import { draftEditorSkill, draftSkill } from './skill-drafts.ts';
import { writeInTable } from './tables.ts';
import { readWebPage } from './web-page.ts';

type Tool = (asking: AnyAsking) => Promise<Omit<AIAnswer, 'cmd' | 'reqid'>>;

const ofService = new Set<unknown>();
/** The user's own agent leaves it to the service: it draws no pictures and reads no web pages. */
function served<Made>(made: Made): Made {
  ofService.add(made);
  return made;
}

/** Components whose content no writer has, and who makes it. */
const makers: Readonly<Record<string, (asking: AnyAsking) => Promise<Record<string, unknown>>>> = {
  QZ_ImageComp: served((asking: AnyAsking) => drawPicture(inBrand(asking))),
  QZ_Artifact_ID: writeArtifact,
  QZ_PrototypeLite_ID: served(writePrototype),
};

const written: readonly string[] = [...writers.values()].flatMap(({ asked }) => asked);

/** All that the AI can write, by classes of components and by `aitype`. */
export const writes: readonly string[] = [...written, ...Object.keys(makers)];

/** All that the user's own agent can write. */
export const agentWrites = (): readonly string[] => [
  ...written,
  ...[makers, fillers, byType].flatMap((made) => Object.entries(made).flatMap(([asked, make]) => (ofService.has(make) ? [] : asked))),
];

/** Whether the AI can fill such a component. */
export const canFill = (comptype: string): boolean => writes.includes(comptype) || Object.hasOwn(fillers, comptype) || isPlayer(comptype);

/** The fields that a component of this class reads. `more` goes with the instructions of its kind. */
export async function writeComponentFields(comptype: string, asking: AnyAsking, more = ''): Promise<Record<string, unknown>> {
  const make = Object.hasOwn(makers, comptype) ? makers[comptype] : undefined;
  if (make) return make(asking);
  if (isPlayer(comptype)) return makePlayerFile(comptype, asking);
  const name = findWriter(comptype);
  if (!name) throw new Refusal(unknownKind);
  const { model, data, signal } = asking;
  const illustrate = data.enableImages === true && Object.hasOwn(illustrators, comptype) && illustrators[comptype];
  if (illustrate) requirePictures(asking);
  const { userPrompt: words = data.prompt, present, content, instructions: skill, modeltype } = data;
  const brand = brandOf(asking, comptype);
  const picture = data.imageurl && (await readPictureForModel(asking, data.imageurl));
  const instructions = [skill, more, brand?.words].filter(Boolean).join('\n\n');
  const pictures = picture ? [picture] : [];
  const request = { asked: comptype, words, present, content, instructions, pictures, model: modeltype, data, brand, signal };
  const written = await writeContent(model, name, request);
  return illustrate ? withoutLoss(illustrate, asking, written) : written;
}

/** A model that draws reads the colours too. */
function inBrand(asking: AnyAsking): AnyAsking {
  const { words } = brandOf(asking, 'image') ?? {};
  const instructions = [asking.data.instructions, words].filter(Boolean).join('\n\n');
  return words ? { ...asking, data: { ...asking.data, instructions } } : asking;
}

/** What answers a request of this `aitype`: a writer, unless `byType` knows another way. */
export function toolFor(aitype: string): Tool {
  const tool = Object.hasOwn(byType, aitype) ? byType[aitype] : undefined;
  if (!tool && !findWriter(aitype)) throw new Refusal(unknownKind);
  return (
    tool ??
    (async (asking) => ({ ...([...frames.values()].includes(aitype) && { aitype }), data: await writeComponentFields(aitype, asking) }))
  );
}

/** A component takes its fields itself, unless `fillers` knows another way. */
export async function answerComponentRequest(comptype: string, asking: AnyAsking): ReturnType<Tool> {
  const fill = Object.hasOwn(fillers, comptype) ? fillers[comptype] : undefined;
  return fill ? fill(asking) : { data: await writeComponentFields(comptype, asking) };
}

/** What is asked for to fill a frame of each class. */
const frames: ReadonlyMap<string, string> = new Map(
  madeNames.flatMap((name) => thingOf(name).frame ?? []).map(({ comp, aitype }) => [comp, aitype]),
);

/** What is asked for as a component and answered otherwise. A frame is filled by a builder, which the answer names. */
const fillers: Readonly<Record<string, Tool>> = {
  ...Object.fromEntries([...frames].map(([comp, aitype]): [string, Tool] => [comp, (asking) => toolFor(aitype)(asking)])),
  QZ_DiagramFrame: (asking) => drawDiagram(asking),
  QZ_Section: (asking) => (asking.data.present ? drawDiagram(asking) : draw(asking)),
  QZ_Wireframe_ID: withPictures('QZ_Wireframe_ID', fillWireframe),
  QZ_Design_ID: async (asking) =>
    asking.data.relayout === true ? { data: await layOutDesign(asking) } : withPictures('QZ_Design_ID', fillDesign)(asking),
  QZ_AIConceptBuilder_ID: served(async (asking: AnyAsking) => ({ data: await writeComponentFields('genpersona', asking) })),
  QZ_BoardTable_ID: async (asking) => ({
    data: await (asking.data.tableOp ? writeInTable(asking, writeComponentFields) : writeComponentFields('QZ_BoardTable_ID', asking)),
  }),
  gendesignrender: served(async (asking: AnyAsking) => ({ data: await renderDesign(asking) })),
  genfloorplanrender: served(async (asking: AnyAsking) => ({ data: await renderFloorPlan(asking) })),
  genwireframerender: served(async (asking: AnyAsking) => ({ data: await renderWireframe(asking) })),
};

/** A request may only want pictures for what is there. */
function withPictures(comptype: string, fillPictures: (asking: AnyAsking) => Promise<Record<string, unknown>>): Tool {
  return async (asking) => ({
    data: await (asking.data.fillPictures === true ? fillPictures(asking) : writeComponentFields(comptype, asking)),
  });
}

/** A design in another format. What else the user wants is changed first. */
async function layOutDesign({ data, ...asking }: AnyAsking): Promise<Record<string, unknown>> {
  const { userPrompt, present, page } = data;
  const written = userPrompt ? await writeComponentFields('QZ_Design_ID', { ...asking, data }) : undefined;
  const { title, page: before } = written ? JSON.parse(String(written.generateddesign)) : Object(present);
  const { id, w, h } = Object(page);
  const laidOut = layOutAnew(cleanPage(before), { w: Number(w), h: Number(h) });
  return { generateddesign: JSON.stringify({ title, page: { ...laidOut, id }, isChanged: true }) };
}

/** What can be drawn of several components, and those of it that are diagrams. */
const drawings = thingNames.filter((name) => thingOf(name).frame);
const diagrams = drawings.filter((name) => thingOf(name).frame?.comp === 'QZ_DiagramFrame');
const drawingOf = (name: MadeName): string => thingOf(name).aitype ?? thingOf(name).frame?.aitype ?? '';

async function draw(asking: AnyAsking): ReturnType<Tool> {
  const { usualForm } = asking.data;
  const kind = await kindWanted(drawings, asking, usualForm === 'board' && 'Notes are there already.');
  return toolFor(drawingOf(kind))(asking);
}

/** Changes the diagram that is there, or draws the kind that fits the words. */
async function drawDiagram(asking: AnyAsking, wanted?: DiagramKind): ReturnType<Tool> {
  const { present } = asking.data;
  const known = present ? kindOfDiagram(readDiagram(present).diagramType) : wanted;
  const aitype = known ? diagramKinds[known] : drawingOf(await kindWanted(diagrams, asking));
  return { aitype, data: await writeComponentFields(aitype, asking) };
}

/** Asks the model which kind fits, as the request does not name one. */
async function kindWanted<Name extends MadeName>(names: readonly Name[], asking: AnyAsking, more: string | false = ''): Promise<Name> {
  const { model, data, signal } = asking;
  const { userPrompt: words = data.prompt, content, imageurl, modeltype } = data;
  const kinds = names.map((name) => `${name} (${thingOf(name).means ?? thingOf(name).label.toLowerCase()})`).join(', ');
  const answer = await model.fill(z.object({ kind: z.enum(names) }), {
    instructions: `You say which kind of thing fits what the user wants to have made: ${kinds}. ${more || ''}`.trim(),
    words,
    signal,
    ...(content && { content }),
    ...(imageurl && { pictures: [await readPictureForModel(asking, imageurl)] }),
    ...(modeltype && { model: modeltype }),
  });
  return answer.kind as Name;
}

/** A screen for a frame of its own, for the device that a frame looks like, or what changes in one. */
async function drawWireframe(asking: AnyAsking): ReturnType<Tool> {
  const { html, title, device, viewportWidth, ...changes } = await writeComponentFields('genwireframelite', asking);
  const data = html === undefined ? changes : { html, wireframeTitle: title, ...(viewportWidth !== undefined && { viewportWidth }) };
  return { aitype: 'genwireframelite', comp: 'QZ_WireframeLite_ID', apptype: device, data };
}

/** The window measures the page that comes, and draws it. */
async function drawScreen(asking: AnyAsking): ReturnType<Tool> {
  const { includeImages } = asking.data;
  if (includeImages === true) requirePictures(asking);
  const { html, title, device } = await writeComponentFields('genui', asking);
  const data = { html, title };
  return { aitype: 'genui', apptype: device, data: includeImages === true ? await withoutLoss(illustrateScreen, asking, data) : data };
}

/** The request, with these words if the user has given none: nobody has to say anything about a picture. */
const about = (asking: AnyAsking, words: string): AnyAsking => ({
  ...asking,
  data: { ...asking.data, userPrompt: asking.data.userPrompt || asking.data.prompt || words },
});

const unknownKind = 'The AI cannot write this.';

const byType: Record<string, Tool> = {
  async gentext(asking) {
    const { data } = asking;
    const { genTextType, existingText, aitone, prompt } = data;
    const change = rewrites[String(genTextType)];
    const ask = prompt && `${change ? 'Also follow this instruction' : 'Write the text for this'}: ${prompt}`;
    const tone = aitone && aitone !== 'nostyle' ? `Write it in a ${aitone} tone.` : '';
    const userPrompt = [change && `${change}\n\nTEXT:\n${data.component ? textOfMarkup(String(existingText)) : existingText}`, ask, tone]
      .filter(Boolean)
      .join('\n\n');
    return { aitype: 'gentext', data: await writeComponentFields('gentext', { ...asking, data: { ...data, userPrompt } }) };
  },

  gendiagram: (asking) => drawDiagram(asking),
  genflow: (asking) => drawDiagram(asking, 'flow'),
  gencloudarchitecture: (asking) => drawDiagram(asking, 'cloudarchitecture'),
  gendbdiagram: (asking) => drawDiagram(asking, 'dbdiagram'),
  gensequence: (asking) => drawDiagram(asking, 'sequence'),

  gendraw: draw,
  genui: drawScreen,
  genwireframelite: drawWireframe,
  async genuiscreen(asking) {
    const { content } = asking.data;
    try {
      return await drawScreen(about(asking, 'The screen in this picture, with all that stands on it.'));
    } catch (error) {
      // What was drawn of components can also be told.
      if (!(error instanceof ModelRefusal) || error.problem !== 'seesNoPictures' || !content) throw error;
      const { imageurl: _, ...data } = asking.data;
      return drawScreen(about({ ...asking, data }, 'A finished screen with all of this.'));
    }
  },
  gendesigner: async (asking) => ({ aitype: 'gencomp', comp: 'QZ_Design_ID', data: await writeComponentFields('QZ_Design_ID', asking) }),
  /** Further questions for the form that comes before something larger. */
  async genintakemore({ model, data: { prompt, existing, modeltype }, signal }) {
    const known = z.array(z.string()).parse(existing ?? []);
    const words = `${prompt}\n\nI have been asked already about: ${known.join(', ')}. Ask about other things.`;
    const request = { ...(await modelInstructions('asking')), words, signal, ...(modeltype && { model: modeltype }) };
    return { data: { questions: (await model.fill(askingMore, request)).questions } };
  },

  genideaskill: draftSkill,
  genltskill: draftEditorSkill,
  genbyoc: async (asking) => {
    const count = Math.min(500, Math.max(1, Math.floor(Number(asking.data.textLength)) || 50));
    return { data: await writeComponentFields('genbyoc', asking, `Write about ${count} words.`) };
  },
  genprototypelite: served((asking: AnyAsking) => makeComponent('QZ_PrototypeLite_ID', asking)),
  genimage: served(async (asking: AnyAsking) => ({ data: { generatedimage: await sketchPicture(asking) } })),
  /** The picture that the user has chosen, for a window that cannot read it itself. `component` is where it goes. */
  downloadaiimage: served(async ({ data: { url, component } }: AnyAsking) => ({
    aitype: 'downloadaiimage',
    data: { component, image: await fetchPicture(longText.parse(url)) },
  })),
  ...Object.fromEntries(
    Object.values(storyboardPictures).map(({ aitype, field }): [string, Tool] => [
      aitype,
      served(async (asking: AnyAsking) => ({ data: { [field]: (await drawAddress(asking)).address } })),
    ]),
  ),
  ...Object.fromEntries(
    mediaKinds.map((kind): [string, Tool] => [
      kind,
      served(async (asking: AnyAsking) => ({ data: { ...(await makeMedia(kind, asking)) } })),
    ]),
  ),
  genreview: async (asking) => ({ data: await writeComponentFields('genreview', about(asking, 'Review this screen.')) }),

  /** No model is needed: the window measures the page itself. */
  genui4url: served(async ({ data, ...asking }: AnyAsking) => {
    const { html, title } = await readWebPage(data.prompt, 'caller' in asking ? asking.caller.service.use(Beside) : readingHere);
    return { aitype: 'genui', apptype: 'desktop', data: { html, title } };
  }),

  /** The first row has the headings. */
  async gentable(asking) {
    const { rows } = asking.data;
    const count = Math.min(30, Math.max(1, Math.floor(Number(rows)) || 5));
    const { generatedtable } = await writeComponentFields('QZ_AdvancedDataGrid', asking, `Write ${count} rows.`);
    const datagrid = (JSON.parse(String(generatedtable)) as unknown[]).slice(0, count + 1);
    return { data: { generatedtable: JSON.stringify({ datagrid }) } };
  },

  genselection: async (asking) => ({ aitype: 'genselection', data: await changeThings(asking) }),

  /** Makes a component of another kind, or a drawing of several, from what one holds. */
  async genmindcove(asking) {
    const { fromcomptype, tocomptype, tocomp, userPrompt, present, ...rest } = asking.data;
    // The photo of a board, which no component holds.
    if (rest.pretype === 'whiteboard') return toolFor('genwhiteboard')(about(asking, 'All notes in this picture, in their groups.'));
    const comp = String(tocomptype);
    const isOfPrototype = fromcomptype === 'QZ_PrototypeLite_ID';
    const held = () => (present === undefined ? undefined : contentForModel(askedIn(String(fromcomptype), present), present));
    const content = isOfPrototype ? readPrototypeWords(asking) : held();
    if (isOfPrototype) delete rest.modifyData;
    const data = { ...rest, userPrompt: userPrompt || `All of this as a ${tocomp}`, content };
    const form = drawnForms.get(comp);
    if (form) return toolFor(form)({ ...asking, data });
    const aitype = frames.get(comp);
    if (aitype) return { aitype, data: { ...(await writeComponentFields(aitype, { ...asking, data })), container: true } };
    return makeComponent(comp, { ...asking, data });
  },

  /** What a prompt box makes: something of its output type, or what the model finds to fit the words. */
  async genprompt(asking) {
    const { outputType } = asking.data;
    const asked = askedFor(String(outputType)) ?? askedForThing(await kindWanted(thingNames, asking)) ?? '';
    return asked.startsWith('QZ_') ? makeComponent(asked, asking) : toolFor(asked)(asking);
  },
};

/** The name by which the writer knows the content of a component. */
const askedIn = (comp: string, present: unknown): string =>
  comp === 'QZ_DiagramFrame' ? diagramKinds[kindOfDiagram(readDiagram(present).diagramType)] : (frames.get(comp) ?? comp);

async function makeComponent(comp: string, asking: AnyAsking): ReturnType<Tool> {
  const written = await writeComponentFields(comp, asking);
  const own: Readonly<Record<string, string>> = { QZ_Artifact_ID: 'genartifact', QZ_PrototypeLite_ID: 'genprototypelite' };
  return { aitype: own[comp] ?? 'gencomp', comp, charts: 'generatedcharts' in written, data: written };
}

const rewrites: Record<string, string> = {
  rephrase: 'Rephrase the text below, keeping its meaning and roughly its length.',
  makelonger: 'Expand the text below with more detail, keeping its meaning and voice.',
  makeshorter: 'Shorten the text below, keeping the point it makes.',
};
