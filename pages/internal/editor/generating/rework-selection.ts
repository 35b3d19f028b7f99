/*
 * Has the AI work from selected components: it either makes another screen or fills the empty
 * pictures among them. A remix is asked for with words alone, while other new screens also get a
 * drawing of the selection. The caller's signal goes along with each AI request, so that a run can
 * be stopped.
 */
import { problemText } from '#common/problems.ts';
import { QZ_Image } from '#common/records/QZ_Image.ts';
import type { Rework } from '#contract/ai/hands.ts';
import { uploadPromptPicture } from '#subjects/assistant/upload-prompt-picture.ts';
import type { QZ_ImageComp } from '../components/pictures/QZ_ImageComp.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { RoomController } from '../room/RoomController.ts';
import { pageWords, referenceOf, saidBy } from './about.ts';
import { likeThe } from './batch/ask-for.ts';

interface Selection {
  readonly members: readonly QZ_Component[];
  readonly prompt: string;
  readonly signal: AbortSignal;
}

/** How many pictures are drawn at a time. */
const mostPictures = 12;

/** Another screen comes beside what is selected, in its colours, its width and with its pictures. */
export async function reworkSelection(room: RoomController, deed: Rework, selection: Selection): Promise<void> {
  if (deed === 'fillimage') return fillPictures(room, selection);
  const { members, prompt, signal } = selection;
  const { editor } = room;
  const reference = referenceOf(members);
  const content = reference && `The screen that is there, which is to be made anew:\n${reference.words}`;
  const told = { prompt, userPrompt: prompt, content, ...likeThe(reference) };
  if (deed === 'remix') return void (await room.aiToolSync(told, 'genui', signal));
  // Without an export controller there is no drawing, and the request goes out without `imageurl`.
  const picture = await (await editor.use('exportController'))?.drawItems(members, 1);
  const { id = '', company = '' } = editor.projectObj ?? {};
  const send = async (drawn: Blob) =>
    (await uploadPromptPicture(new File([drawn], 'selection.png', { type: drawn.type }), id, company)).imageUrl;
  // A blob has to be uploaded first; anything else is passed on as it came.
  const imageurl = picture instanceof Blob ? await send(picture) : picture;
  await room.aiToolSync({ ...told, convert: true, hifi: true, ...(imageurl && { imageurl }) } as typeof told, 'genuiscreen', signal);
}

/** One after the other, each for what its place and the screen say. */
async function fillPictures(room: RoomController, { members, prompt, signal }: Selection): Promise<void> {
  const empty = members.filter((each) => each.NAME === 'QZ_ImageComp' && !Reflect.get(each, 'imageID'));
  if (empty.length === 0) throw new Error('There is no empty picture in the selection.');
  // What the other members say describes the screen to which the pictures should fit.
  const texts = members.filter((each) => !empty.includes(each));
  const screen = pageWords(texts, 300).replaceAll('\n', ', ');
  let problem = '';
  for (const picture of empty.slice(0, mostPictures)) {
    const shows = saidBy(picture);
    // "Image" counts as saying nothing. With the prompt "Warm" and the screen words "Home, Shop"
    // this gives "Warm. A picture that suits this screen. The screen says: Home, Shop"; an empty
    // prompt is dropped.
    const words = [prompt, shows && shows !== 'Image' ? shows : 'A picture that suits this screen', `The screen says: ${screen}`];
    const data = { prompt: words.filter(Boolean).join('. ') };
    try {
      const answer = await room.askAI('gencompdata', { comptype: picture.NAME, data }, picture.eid, signal);
      // `Object` turns a missing answer into an empty object, so the defaults apply and the
      // picture stays empty.
      const { imageID = '', width = 0, height = 0 } = Object(answer.data) as { imageID?: string; width?: number; height?: number };
      const image = Object.assign(new QZ_Image(), { id: imageID, width, height });
      // `true` keeps the box as it was drawn.
      if (imageID && picture.onPage) QZ_ChangeManager.edit([picture], (each) => (each as QZ_ImageComp).setPicture(image, true));
    } catch (error) {
      // A stop by the user ends the whole run. Any other failure is kept while the next picture is
      // tried, and the last one is thrown at the end.
      signal.throwIfAborted();
      problem = problemText(error);
    }
  }
  // Comes before the throw, so it also happens when some of the pictures failed.
  qz_main.imageController?.refresh();
  if (problem) throw new Error(problem);
}
