import { tellProblem } from '#common/problems.ts';
import { requireAI } from '#common/utils/ai.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { MenuAction } from '#common/widgets/menu.ts';
import { askingToolbar, jobs } from '../../components/base/converting.ts';
import type { Renderable } from '../../components/base/rendering.ts';
import type { PowerUpEditor } from './PowerUpEditor.ts';

/** A drawing with places for pictures, which AI can fill. */
export interface Illustrated extends Renderable {
  readonly editor: PowerUpEditor;
  readonly isReadonly: boolean;
  readonly kindTitle: string;
  /** Answers whether there was something to fill. */
  fillImages(prompt?: string): boolean;
}

/** Lets the AI fill the empty places of a drawing while the user goes on working. A local file has no service that could draw. */
export function askForPictures(drawing: Illustrated, prompt: string, told: object): boolean {
  const { rtc, FILEMODE } = qz_main;
  if (FILEMODE || !rtc || jobs.has(drawing) || drawing.isReadonly || !requireAI(false)) return false;
  const request = { prompt, fillPictures: true, modify: true, ...told };
  const ask = (signal?: AbortSignal) => rtc.generateAIComp(request, drawing.eid, drawing.NAME, signal);
  const answer = askingToolbar(drawing.editor, [drawing])?.wait?.(drawing, ask) ?? ask();
  answer.then(listAnew, tellProblem);
  return true;
}

/** The service has put a picture into the library: everybody's list shows it. */
export function listAnew(): void {
  qz_main.rtc?.imageSync('addImage');
  qz_main.imageController?.refresh();
}

type Rendered = Renderable & Pick<Illustrated, 'editor' | 'isReadonly'>;

/** The service draws, and puts it into the library of the project, which not everybody may add to. */
export const mayRender = ({ editor, isReadonly }: Rendered): boolean => !isReadonly && !qz_main.FILEMODE && editor.rights.mayUpload;

/** Lets the user have a finished picture made of it. */
export const renderNow = (drawing: Renderable): void => void qz_main.rtc?.renderPicture(drawing).catch(tellProblem);

export const renderItem = (drawing: Renderable): MenuAction => ({
  label: 'Render as a picture',
  icon: 'photo-edit',
  run: () => renderNow(drawing),
});

/** `isFull` says that no picture is missing. */
export function pictureItems(drawing: Illustrated, isFull: () => boolean): readonly MenuAction[] {
  if (!mayRender(drawing)) return [];
  const fill = () => {
    if (isFull()) display_ActionIndicator(`This ${drawing.kindTitle.toLowerCase()} has no empty pictures`);
    else drawing.fillImages();
  };
  return [{ label: 'Fill the pictures', icon: 'photo', run: fill }, renderItem(drawing)];
}
