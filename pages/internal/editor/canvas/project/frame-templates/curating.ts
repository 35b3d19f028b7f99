/*
 * Sends staff actions on frame templates to the service, and gets pictures of frames. `staffCall`
 * rejects on failure, while `shotOf` turns a failed drawing into undefined, so its callers have to
 * check the answer. `shotOf` has the picture drawn by the service or in this window, depending on
 * the store; `ownMedia` leaves it to the frame itself.
 */
import { QZ_PackManager } from '#common/managers.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { fetchFromService } from '#common/remote.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import type { StaffAction, StaffAnswers, StaffFields } from '#contract/frame-templates.ts';
import { writeLibrary } from '#editor/model/saved/copy-document.ts';
import type { EditorController } from '../../EditorController.ts';
import { drawSheetPicture, pictureFile } from '../../sheets/draw-sheet.ts';
import { itemsSheet } from '../../sheets/sheets.ts';
import { QZ_FramePaletteTemplates, type TemplatedFrame, type TemplateMedia } from './FrameTemplates.ts';

/** Calls the service for those who look after the templates. Rejects with a sentence for them. */
export async function staffCall<Action extends StaffAction>(action: Action, data: StaffFields<Action>): Promise<StaffAnswers[Action]> {
  const response = await fetchFromService(`${QZ_Global.getNodeServerURL()}/call/api/templates/staff`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json; charset=UTF-8' },
    body: JSON.stringify({ action, ...data }),
  }).catch(() => undefined);
  const answer = await response?.json().catch(() => undefined);
  // A lost connection and an unreadable body both get here as undefined. A sentence from the
  // service goes before the general one.
  if (!response?.ok || !answer) throw new Error(answer?.error || 'Templates could not be saved right now.');
  // These two only read. After any other action the addresses carry a new `changed` value, and
  // categories are fetched anew.
  if (action !== 'categories' && action !== 'get') QZ_FramePaletteTemplates.forget();
  return answer;
}

/** Has a frame drawn, and answers the id under which the service has the picture; undefined when that fails. */
export async function shotOf(editor: EditorController, comp: TemplatedFrame): Promise<string | undefined> {
  const { page, projectObj, store } = editor;
  if (!page || !projectObj) return undefined;
  const [items, id] = [editor.withContents([comp]), guidGenerator()];
  try {
    // A function, like `library` below, so that only the way chosen does its work, and does it
    // within the `try`.
    const draw = async () => {
      const { x, y, width, height } = comp;
      const sheet = { ...itemsSheet(items, page), area: { x, y, width, height }, isTemplate: true };
      const picture = pictureFile(await drawSheetPicture(editor, sheet));
      return store?.keepExport?.(new File([picture], 'frame.png', { type: 'image/png' }), `app/lattico/fileexport/${id}.png`);
    };
    const library = () => writeLibrary(items, page);
    const answer = await (store?.drawsPages
      ? QZ_PackManager.exportComponentAsImage(QZ_UserSession.getUser(), library(), id, projectObj, page.eid, '1x', false, false)
      : draw());
    // A store without `keepExport` gives undefined, which counts as a failure just as 'fail' does.
    return answer && answer !== 'fail' ? id : undefined;
  } catch (error) {
    console.warn('template picture', error);
    return undefined;
  }
}

/**
 * The frame must have `getTemplateMedia`: its `done` is what settles the promise. A failure may
 * arrive as `error` in the media.
 */
export const ownMedia = (comp: TemplatedFrame, progress: (share: number) => void): Promise<TemplateMedia | undefined> =>
  new Promise((resolve) => {
    comp.getTemplateMedia?.(progress, resolve);
  });
