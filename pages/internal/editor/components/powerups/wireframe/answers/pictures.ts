/*
 * Sends a wireframe's empty pictures to be filled and builds the menu entries for pictures. One
 * request carries the page, the empty slots and the look; its failure is told to the user here,
 * while its result is not handled here. The menu entries depend on the wireframe having content
 * and on the permission to upload.
 */
import { tellProblem } from '../../../../../common/problems.ts';
import { QZ_Permission } from '../../../../../common/QZ_Permission.ts';
import { requireAI } from '../../../../../common/utils/ai.ts';
import { display_ActionIndicator } from '../../../../../common/utils/notices.ts';
import type { MenuAction } from '../../../../../common/widgets/menu.ts';
import { askingToolbar, jobs } from '../../../base/converting.ts';
import type { RenderCopy } from '../../../base/rendering.ts';
import type { QZ_Wireframe_ID } from '../QZ_Wireframe_ID.ts';
import { pageIn } from './prompts.ts';
import { emptyPictures } from './told-screen.ts';

/** What the dialog says of a screen. */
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

/** A file of this machine has no service that could draw. */
export function fillPictures(wireframe: QZ_Wireframe_ID, prompt = ''): boolean {
  // True says that a request has gone out, not that it succeeded. The checks stop at the first
  // that fails, and requireAI stands last, so it is called only when nothing else is in the way.
  const [page, pictures] = [pageIn(wireframe), emptyPictures(wireframe)];
  const { rtc, FILEMODE } = qz_main;
  if (FILEMODE || !rtc || jobs.has(wireframe) || !page || pictures.length === 0 || wireframe.isReadonly || !requireAI()) return false;
  const { eid, NAME, device, wireTheme, wireMode, wireAccent } = wireframe;
  // A missing prompt is replaced by a standing sentence in prompt, while userPrompt keeps what was
  // really given, even if that is empty.
  const request = {
    ...{ prompt: prompt || 'Fill the image slots with photos', userPrompt: prompt, fillPictures: true, modify: true },
    ...{ wireframeDoc: page, pictures, device, wireTheme, wireMode, wireAccent },
  };
  const ask = (signal?: AbortSignal) => rtc.generateAIComp(request, eid, NAME, signal);
  // A toolbar that can wait is given the function to run, with room for a signal. If there is no
  // such toolbar, or it gives nothing back, the request is sent directly and without a signal.
  const answer = askingToolbar(wireframe.editor, [wireframe])?.wait?.(wireframe, ask) ?? ask();
  answer.catch(tellProblem);
  return true;
}

/** What is drawn goes into the library of the project, which not everybody may add to. */
export function pictureItems(wireframe: QZ_Wireframe_ID): readonly MenuAction[] {
  if (wireframe.isBlank || QZ_Permission.deny(wireframe.editor.projectObj, 'canUploadImage')) return [];
  // Slots are counted at the click and not when the menu is built, so the entry also stands for a
  // wireframe without any and then says why nothing happens.
  const fill = () => {
    if (emptyPictures(wireframe).length === 0) display_ActionIndicator('This wireframe has no empty pictures');
    else wireframe.fillImages();
  };
  const render = () => void qz_main.rtc?.renderPicture(wireframe).catch(tellProblem);
  return [
    { label: 'Fill the pictures', icon: 'photo', run: fill },
    { label: 'Render as a picture', icon: 'photo-edit', run: render },
  ];
}
