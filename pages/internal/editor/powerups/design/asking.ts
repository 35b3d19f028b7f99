/*
 * Prepares what the AI is told about a design, and starts the work on its pictures. The page that
 * shows is turned into JSON, which goes into conversion prompts and into requests to fill empty
 * picture slots. Cutting out a background runs apart from that: it waits for a new image and then
 * exchanges the address in the design.
 */
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { ElementOf } from '#contract/powerups/design.ts';
import { convertPrompt } from '../../components/base/GeneratingToolbar.ts';
import { withoutBackground } from '../../components/pictures/cut-out.ts';
import { askForPictures } from '../base/ai-pictures.ts';
import type { Design } from './Design.ts';
import type { QZ_Design_ID } from './QZ_Design_ID.ts';

/** The page that shows, for programs that can take so much; empty without one. */
export function designAIData({ page, text: title }: Pick<QZ_Design_ID, 'page' | 'text'>): string {
  // The empty string is no valid JSON, so whoever parses the result needs a page first.
  if (!page) return '';
  const { w, h, bg, els, bgImg, look } = page;
  return JSON.stringify({ w, h, bg, els, ...(bgImg && { bgImg }), ...(look && { look }), ...(title && { title }) });
}

export const designConversionPrompt = (design: QZ_Design_ID, prompt: string, toCompName: string): string =>
  convertPrompt(prompt, toCompName, 'design', designAIData(design), 'a graphic design: text, shapes and pictures positioned on a canvas; ');

/** The places for pictures that are still empty. */
export const emptySlots = ({ page }: Pick<QZ_Design_ID, 'page'>): ElementOf<'image'>[] =>
  page?.els.filter((element) => element.type === 'image').filter(({ src, hidden, lock }) => !src && !hidden && !lock) ?? [];

export function fillDesignPictures(design: QZ_Design_ID, prompt = ''): boolean {
  // Also covers a missing page, which has no slots, so the parsing below never meets an empty
  // string.
  if (emptySlots(design).length === 0) return false;
  const told = { userPrompt: prompt, designDoc: JSON.parse(designAIData(design)) };
  // The default wording is used just for this argument; `userPrompt` stays empty if the user wrote
  // nothing.
  return askForPictures(design, prompt || 'Fill the image slots with pictures', told);
}

/** Has a picture of this project cut out, which then stands in its place. The user goes on working meanwhile. */
export async function removeBackground(design: Design, id: string, src: string): Promise<void> {
  const { editor, isReadonly } = design;
  const { projectObj: project } = editor;
  if (isReadonly) return;
  if (qz_main.FILEMODE) {
    display_ActionIndicator("Background removal isn't available on a local file");
    return;
  }
  // The id has to end the path: '/projects/p1/images/a-7?w=200' gives p1 and a-7, while 'a-7.png'
  // doesn't match. Without a match both are empty and the notice below appears.
  const [, projectid = '', imageId = ''] = /\/projects\/([^/]+)\/images\/([\w-]+)(?=$|[?#])/.exec(src) ?? [];
  if (!project || !imageId || projectid !== project.id) {
    display_ActionIndicator("Background removal works on pictures from this board's images or made with AI", 5000);
    return;
  }
  const newId = await withoutBackground(design.eid, imageId);
  // `onPage` is read after the wait, as the design may have changed meanwhile. Just the id is
  // swapped, so a query such as '?w=200' survives.
  if (newId && design.onPage)
    design.change('exchangePicture', { id, from: src, src: src.replace(`/images/${imageId}`, `/images/${newId}`) });
}
