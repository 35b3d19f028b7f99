import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { OneStep } from '#editor/model/undo/OneStep.ts';
import type { QZ_VideoMaker_ID } from './QZ_VideoMaker_ID.ts';

/**
 * Changes a video when something has come for it. The user may have taken back the step that it belongs to meanwhile: then nobody wants
 * it.
 */
export function editLater(video: QZ_VideoMaker_ID, change: () => unknown, step?: OneStep): void {
  const { onPage: page } = video;
  if (!page || step?.stands(page.undo) === false) return;
  const edit = () => QZ_ChangeManager.edit([video], change);
  if (step) step.add(page.undo, edit);
  else edit();
}
