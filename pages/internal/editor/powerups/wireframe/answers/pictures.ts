/*
 * Holds the wording of the render dialog and starts the request that fills a screen's empty
 * picture slots, sending the whole page along with the list of slots.
 */
import type { RenderCopy } from '#editor/components/base/rendering.ts';
import { askForPictures } from '../../base/ai-pictures.ts';
import type { QZ_Wireframe_ID } from '../QZ_Wireframe_ID.ts';
import { pageIn } from './prompts.ts';
import { emptyPictures } from './told-screen.ts';

/** The texts of the render dialog for a screen. */
export const renderCopy: RenderCopy = {
  placeholder: 'What should the app look like? (optional)',
  warn: 'The AI could not look at your screen, so the picture may differ from it.',
  pill: 'Finished screen',
  styles: [
    { id: 'app', title: 'Polished', desc: 'As a finished app' },
    { id: 'bold', title: 'Bold', desc: 'Strong colours, large letters' },
    { id: 'dark', title: 'Dark', desc: 'Light words on a dark ground' },
    { id: 'inhand', title: 'In use', desc: 'A photo of it on its device' },
  ],
};

export function fillWireframePictures(wireframe: QZ_Wireframe_ID, prompt = ''): boolean {
  const [page, pictures] = [pageIn(wireframe), emptyPictures(wireframe)];
  // False means that nothing was asked: the frame has no readable widgets, or no unlocked slot is
  // still empty.
  if (!page || pictures.length === 0) return false;
  const { device, wireTheme, wireMode, wireAccent } = wireframe;
  const told = { userPrompt: prompt, wireframeDoc: page, pictures, device, wireTheme, wireMode, wireAccent };
  // Without a prompt the default wording goes into this argument only; userPrompt in the details
  // stays empty.
  return askForPictures(wireframe, prompt || 'Fill the image slots with photos', told);
}
