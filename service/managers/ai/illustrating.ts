import { marked } from 'marked';
import { z } from 'zod';
import type { ScreenStep, WireframeAnswer } from '#contract/ai/wireframe.ts';
import { isRecord } from '#contract/plain-data.ts';
import { cleanPage, type PictureLook } from '#contract/powerups/design.ts';
import { castOf } from '#contract/powerups/storyboard/looks.ts';
import { frameOrder, readStoryboard, storyboardChanges } from '#contract/powerups/storyboard.ts';
import type { DescribedScene } from '#contract/powerups/video.ts';
import { longText, text } from '#contract/shapes.ts';
import { piecesIn, pieceWords } from '../../ai/layouts/frame-lines.ts';
import { Pictures } from '../../ai/pictures/Pictures.ts';
import type { AnyAsking, WindowAsking } from '../../ai/Requests.ts';
import { writeContent } from '../../ai/writers.ts';
import { Refusal, sentenceOf } from '../../Refusal.ts';
import { drawAddress, drawing, drawPicture, sketchPicture } from './pictures.ts';

/** Refuses where no picture could be drawn, before somebody waits for the text. */
export function requirePictures(asking: AnyAsking): void {
  if (asking.desk) asking.desk.require();
  else {
    asking.caller.project(asking.projectId, 'Editor', drawing);
    new Pictures().require();
  }
}

/** What has been written is there also when no picture can be had. */
export async function withoutLoss<Written extends object>(
  illustrate: (asking: AnyAsking, written: Written) => Promise<Written>,
  asking: AnyAsking,
  written: Written,
): Promise<Written> {
  try {
    return await illustrate(asking, written);
  } catch (error) {
    if (asking.signal.aborted || !(error instanceof Refusal)) throw error;
    return { ...written, problem: `The pictures are missing. ${error.message}` };
  }
}

/** Draws the pictures of what a model has written for such a component, or for such an `aitype`. */
export async function illustrate(asked: string, asking: AnyAsking, written: Fields): Promise<Fields> {
  const work = asked === 'genui' ? illustrateScreen : Object.hasOwn(illustrators, asked) && illustrators[asked];
  return work ? withoutLoss(work, asking, written) : written;
}

/** What a component of these kinds gets pictures into, once its fields are written. */
export const illustrators: Readonly<Record<string, (asking: AnyAsking, written: Fields) => Promise<Fields>>> = {
  QZ_Markdown2_ID: illustrateDocument,
  QZ_Document_ID: illustrateDocument,
  gendesigner2: illustrateLayout,
  QZ_Wireframe_ID: illustrateWireframe,
  QZ_VideoMaker_ID: illustrateVideo,
  genmoodboard: illustrateLayout,

  /** A new design names what its picture shows. */
  async QZ_Design_ID(asking, written) {
    const made = JSON.parse(String(written.generateddesign)) as { title?: string; page?: { els?: Fields[] } };
    const { els = [] } = made.page ?? {};
    const empty = [...els.entries()].filter(([, { type, src, lock, hidden }]) => type === 'image' && !src && !lock && !hidden);
    const slots = empty.map(([index, { prompt }]) => ({
      id: `${index}`,
      shows: String(prompt || made.title || 'A picture that suits a design'),
      how: 'No letters in the picture',
    }));
    if (slots.length === 0) return written;
    const { drawn, problem } = await drawEach(asking, slots, '');
    for (const { id, imageID, width: nw, height: nh } of drawn) Object.assign(els[Number(id)] ?? {}, { imageID, nw, nh });
    return { ...written, generateddesign: JSON.stringify(made), ...problem };
  },

  /** Each event without a cover gets one. */
  async QZ_Timeline_ID(asking, written) {
    const timeline = JSON.parse(String(written.generatedtext)) as { events: Fields[]; settings?: { boardTitle?: string } };
    const { events, settings } = timeline;
    const slots = events.flatMap(({ title, coverFileID }, index) =>
      coverFileID ? [] : { id: `${index}`, shows: [title, settings?.boardTitle].filter(Boolean).join(', ') },
    );
    if (slots.length === 0) return written;
    const { drawn, problem } = await drawEach(asking, slots, '');
    for (const { id, imageID } of drawn) Object.assign(events[Number(id)] ?? {}, { coverType: 'image', coverFileID: imageID });
    return { ...written, generatedtext: JSON.stringify(timeline), ...problem };
  },

  /** Each frame without a cover gets one, in which everybody looks as the storyboard says. */
  async QZ_StoryBoard_ID(asking, written) {
    const story: Fields = JSON.parse(String(written.generatedtext));
    const board = readStoryboard({});
    storyboardChanges.replaceboard(board, { data: story });
    const slots = frameOrder(board).flatMap(({ frame }) => {
      const shows = [frame.title, frame.description].filter(Boolean).join('. ');
      const how = [castOf(board, frame), asking.data.pictureStyle].filter(Boolean).join('\n');
      return frame.coverFileID ? [] : { id: frame.id, shows, how };
    });
    if (slots.length === 0) return written;
    const { drawn, problem } = await drawEach(asking, slots, '', slots.length);
    for (const { id: frameId, imageID } of drawn)
      storyboardChanges.setframecover(board, { frameId, coverType: 'image', coverFileID: String(imageID) });
    return { ...written, generatedtext: JSON.stringify({ ...story, scenes: board.scenes }), ...problem };
  },
};

type Fields = Record<string, unknown>;

/** Photos take the place of illustrations. What could not be drawn stays as it is. */
async function illustrateVideo(asking: AnyAsking, written: Fields): Promise<Fields> {
  const made = JSON.parse(String(written.generateddesign)) as { scenes?: DescribedScene[] };
  const { scenes = [] } = made;
  const slots = scenes.flatMap(({ photo }, index) => (photo ? { id: String(index), shows: photo, how: 'No letters in the picture' } : []));
  if (slots.length === 0) return written;
  const { drawn, problem } = await drawEach(asking, slots, '');
  const pictures = new Map(drawn.map(({ id, imageID, width: nw, height: nh }) => [id, { imageID, nw, nh }]));
  const illustrated = scenes.map((scene, index) => ({ ...scene, ...(pictures.has(`${index}`) && { picture: pictures.get(`${index}`) }) }));
  return { ...written, generateddesign: JSON.stringify({ ...made, scenes: illustrated }), ...problem };
}

/** A new screen names what its pictures show. */
async function illustrateWireframe(asking: AnyAsking, written: Fields): Promise<Fields> {
  const answer = JSON.parse(String(written.generatedwireframe)) as Partial<WireframeAnswer>;
  const pictures = (answer.sections ?? []).flatMap(({ rows }) => rows.flat().filter(({ widget, text }) => widget === 'image' && text));
  const slots = pictures.slice(0, mostIllustrations).map(({ text }, index) => ({ id: `${index}`, shows: `${text}, ${answer.title}` }));
  if (slots.length === 0) return written;
  const { drawn, problem } = await drawEach(asking, slots, '');
  for (const { id, imageID } of drawn) Object.assign(pictures[Number(id)] ?? {}, { picture: imageID });
  return { ...written, generatedwireframe: JSON.stringify(answer), ...problem };
}

/** Draws the empty pictures of a wireframe, whose window says what each of them could show. */
export async function fillWireframe(asking: AnyAsking): Promise<Fields> {
  const { userPrompt: wish, pictures } = asking.data;
  const empty = z.array(emptyPicture).parse(pictures);
  const { drawn, problem } = await drawEach(
    asking,
    empty.map(({ id, shows }) => ({ id, shows: [shows, wish].filter(Boolean).join('. ') })),
    'This wireframe has no empty pictures.',
  );
  const steps = drawn.map(({ id, imageID }): ScreenStep => ({ do: 'picture', id, image: String(imageID) }));
  return { generatedwireframe: JSON.stringify({ steps }), ...problem };
}

const emptyPicture = z.object({ id: text, shows: longText });

/** Draws the empty pictures of a design's page. They match: its look says what they have in common, and who comes back in them. */
export async function fillDesign(asking: AnyAsking): Promise<Fields> {
  const { userPrompt: wish, designDoc } = asking.data;
  const { els, look } = cleanPage(designDoc);
  const words = els.flatMap((element) => (element.type === 'text' && !element.hidden ? element : []));
  const heading = words.toSorted((one, other) => other.size - one.size)[0]?.text;
  const title = isRecord(designDoc) ? designDoc.title : undefined;
  const empty = els.filter((element) => element.type === 'image').filter(({ src, hidden, lock }) => !src && !hidden && !lock);
  const told = ({ prompt, name }: (typeof empty)[number]) => {
    const shows = prompt || name || [heading, title].filter(Boolean).join(', ') || 'A picture that suits a design';
    // The people who are named in what the picture shows, as the look describes them.
    const cast = look?.cast?.flatMap(({ id, description }) => (isIn(shows, id) ? `${id}: ${description}` : [])) ?? [];
    const how = [wish, look?.style && `Style: ${look.style}`, ...cast, 'No letters in the picture'].filter(Boolean).join('. ');
    return { shows, how };
  };
  const said = empty.map((slot) => ({ id: slot.id, ...told(slot) }));
  const cast = asking.desk ? [] : await drawCast(asking, look, said);
  const slots = said.map((slot) => ({ ...slot, drawings: cast.flatMap(({ id, ref }) => (isIn(slot.shows, id) ? ref : [])) }));
  const { drawn, problem } = await drawEach(asking, slots, 'This design has no empty pictures.');
  return { generateddesign: JSON.stringify({ pictures: drawn, ...(cast.length > 0 && { cast }) }), ...problem };
}

/** One drawing of each who shows in the pictures, from which all of them are made. A character who has one keeps it. */
async function drawCast(asking: WindowAsking, look: PictureLook | undefined, slots: readonly Slot[]) {
  const cast = [];
  for (const { id, description, ref } of look?.cast ?? []) {
    if (!slots.some(({ shows }) => isIn(shows, id))) continue;
    const how = ['Alone and whole, on a plain white ground. No letters in the picture', look?.style && `Style: ${look.style}`];
    const { reqid, imagemodeltype } = asking.data;
    const data = { reqid, imagemodeltype, prompt: description, instructions: how.filter(Boolean).join('. ') };
    cast.push({ id, description, ref: ref ?? (await drawAddress({ ...asking, data })).address });
  }
  return cast;
}

const isIn = (shows: string, id: string) => new RegExp(`\\b${id.replaceAll(/\W/g, '.')}\\b`, 'i').test(shows);

interface Slot {
  readonly id: string;
  /** The picture is named by it. */
  readonly shows: string;
  readonly how?: string;
  /** The addresses of drawings, one of each character who shows in the picture. */
  readonly drawings?: readonly string[];
}

/** Draws a picture for each slot. Those that fail are missing, as long as there is one. */
export async function drawEach(asking: AnyAsking, slots: readonly Slot[], none: string, most = mostCovers, draw = drawSlot) {
  requirePictures(asking);
  const drawn: (Fields & { readonly id: string })[] = [];
  let failure: unknown;
  for (const slot of slots.slice(0, most)) {
    try {
      drawn.push({ ...(await draw(asking, slot)), id: slot.id });
    } catch (error) {
      asking.signal.throwIfAborted();
      failure = error;
    }
  }
  if (drawn.length === 0) throw failure ?? new Refusal(none);
  if (failure) return { drawn, problem: { problem: `Some pictures are missing. ${sentenceOf(failure)}` } };
  return { drawn, problem: slots.length > most ? { problem: `Only the first ${most} have got pictures. Ask again for the others.` } : {} };
}

/** Has the empty pictures of a layout drawn. */
async function illustrateLayout(asking: AnyAsking, written: Fields): Promise<Fields> {
  const layout = JSON.parse(String(written.generatedui));
  const empty = piecesIn(layout).filter(({ t, iid }) => t === 'QZ_ImageComp' && !iid);
  if (empty.length === 0) return written;
  const slots = empty.map((piece, index) => ({ id: `${index}`, shows: pieceWords(piece) }));
  const { drawn, problem } = await drawEach(asking, slots, '', slots.length);
  for (const { id, imageID, width, height } of drawn)
    Object.assign(empty[Number(id)] ?? {}, { iid: imageID, showAltText: false, oes: { width, height } });
  return { ...written, generatedui: JSON.stringify(layout), ...problem };
}

/** Draws the first pictures of a screen, which name what they show. They come with it. */
export async function illustrateScreen(asking: AnyAsking, written: Fields): Promise<Fields> {
  const html = String(written.html);
  const named = [...html.matchAll(/<img alt="([^"]+)"/g)].slice(0, mostIllustrations);
  if (named.length === 0) return written;
  const slots = named.map(({ 1: shows = '', index }) => ({ id: `${index}`, shows }));
  const sketch = async (_: AnyAsking, { shows }: Slot) => ({ src: await sketchPicture(asking, shows) });
  const { drawn, problem } = await drawEach(asking, slots, '', slots.length, sketch);
  const sources = new Map(drawn.map(({ id, src }) => [id, src]));
  const illustrated = html.replaceAll(/<img (?=alt="[^"]+")/g, (image, index) =>
    sources.has(`${index}`) ? `${image}src="${sources.get(`${index}`)}" ` : image,
  );
  return { ...written, html: illustrated, ...problem };
}

export const mostIllustrations = 4;

/** Drawing one takes a while, and a long timeline is read without them too. */
const mostCovers = 12;

export function drawSlot({ data, ...asking }: AnyAsking, { shows, how = '', drawings = [] }: Slot): Promise<Fields> {
  const { reqid, imagemodeltype } = data;
  const given = drawings.length > 1 ? 'the given pictures' : 'the given picture';
  const instructions = [how, drawings.length > 0 && `Whoever is in ${given} looks the same here`].filter(Boolean).join('. ');
  return drawPicture({ ...asking, data: { reqid, imagemodeltype, prompt: shows, ...(instructions && { instructions }) } }, drawings);
}

/** Has a few pictures drawn for a markdown text, and puts each where the model wants it. They are named by their ids in the library. */
async function illustrateDocument(asking: AnyAsking, written: Fields): Promise<Fields> {
  const { model, data, signal } = asking;
  const blocks = marked.lexer(String(written.generatedDoc)).filter(({ type }) => type !== 'space');
  const content = blocks.map(({ raw }, index) => `${index + 1} ${raw.trim().slice(0, 300)}`).join('\n');
  const request = { asked: 'genillustrations', words: 'Choose the pictures.', content, data, model: data.modeltype, signal };
  const { pictures } = (await writeContent(model, 'illustrations', request)) as { pictures: Picture[] };
  if (pictures.length === 0) return written;
  const slots = pictures.map(({ shows }, index) => ({ id: `${index}`, shows }));
  const { drawn, problem } = await drawEach(asking, slots, '');
  const placed = new Map<number, string[]>();
  for (const { id, imageID } of drawn) {
    const { behind, shows } = pictures[Number(id)] as Picture;
    const place = Math.min(behind, blocks.length);
    placed.set(place, [...(placed.get(place) ?? []), `![${shows.replaceAll(/[[\]\\\s]+/g, ' ').trim()}](${imageID})`]);
  }
  const generatedDoc = blocks.flatMap(({ raw }, index) => [raw.trimEnd(), ...(placed.get(index + 1) ?? [])]).join('\n\n');
  return { ...written, generatedDoc, ...problem };
}

interface Picture {
  readonly behind: number;
  readonly shows: string;
}
