import { QZ_ImageManager } from '#common/managers.ts';
import { problemText } from '#common/problems.ts';
import { projectImageURL } from '#common/records/asset-addresses.ts';
import { incompleteReply } from '#common/remote.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { ElementOf } from '#contract/powerups/design.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { convertPrompt } from '../../components/base/GeneratingToolbar.ts';
import { askForPictures, listAnew } from '../base/ai-pictures.ts';
import type { Design } from './Design.ts';
import type { QZ_Design_ID } from './QZ_Design_ID.ts';

/** The page that shows, for programs that can take so much; empty without one. */
export function aiData({ page, text: title }: Pick<QZ_Design_ID, 'page' | 'text'>): string {
  if (!page) return '';
  const { w, h, bg, els, bgImg, look } = page;
  return JSON.stringify({ w, h, bg, els, ...(bgImg && { bgImg }), ...(look && { look }), ...(title && { title }) });
}

export const conversionPrompt = (design: QZ_Design_ID, prompt: string, toCompName: string): string =>
  convertPrompt(prompt, toCompName, 'design', aiData(design), 'a graphic design: text, shapes and pictures positioned on a canvas; ');

/** The places for pictures that are still empty. */
export const emptySlots = ({ page }: Pick<QZ_Design_ID, 'page'>): ElementOf<'image'>[] =>
  page?.els.filter((element) => element.type === 'image').filter(({ src, hidden, lock }) => !src && !hidden && !lock) ?? [];

export function fillPictures(design: QZ_Design_ID, prompt = ''): boolean {
  if (emptySlots(design).length === 0) return false;
  const told = { userPrompt: prompt, designDoc: JSON.parse(aiData(design)) };
  return askForPictures(design, prompt || 'Fill the image slots with pictures', told);
}

const tryAgain = "Couldn't remove the background. Please try again.";

/** Has a picture of this project cut out, which then stands in its place. The user goes on working meanwhile. */
export async function removeBackground(design: Design, id: string, src: string): Promise<void> {
  const { editor, isReadonly } = design;
  const { projectObj: project } = editor;
  if (isReadonly) return;
  if (qz_main.FILEMODE) {
    display_ActionIndicator("Background removal isn't available on a local file");
    return;
  }
  const [, projectid = '', imageId = ''] = /\/projects\/([^/]+)\/images\/([\w-]+)(?=$|[?#])/.exec(src) ?? [];
  if (!project || !imageId || projectid !== project.id) {
    display_ActionIndicator("Background removal works on pictures from this board's images or made with AI", 5000);
    return;
  }
  if (!(await editor.use('imageController'))?.mayUpload()) return;
  const newId = guidGenerator();
  const address = projectImageURL({ id: imageId, clientid: project.company, projectid });
  const remove = () => QZ_ImageManager.removeBackgroundImage(project.id, project.company, imageId, newId, address);
  try {
    const answer = await (qz_main.rtc?.glowing(design.eid, remove) ?? remove());
    if (!answer) throw new Error(tryAgain);
    listAnew();
    const exchanged = { id, from: src, src: src.replace(`/images/${imageId}`, `/images/${newId}`) };
    // The user may have gone to another page of the project.
    const { onPage: page } = design;
    if (page) QZ_ChangeManager.edit([design], () => design.change('exchangePicture', exchanged), { page });
  } catch (error) {
    const { message } = error as Error;
    display_ActionIndicator(message === incompleteReply ? tryAgain : problemText(error), 6000);
  }
}
