import { announce } from '#common/widgets/announce.ts';
import { saying as sayingOf } from '#common/widgets/saying.ts';
import { toldItems } from '../../components/base/told.ts';
import type { EditorController } from '../EditorController.ts';

type Run = (editor: EditorController) => unknown;

export const nameOfSelected = ({ selectedItems }: EditorController): string => (selectedItems.length > 0 ? toldItems(selectedItems) : '');

/** A command on what is selected on the canvas, which says what it has done. */
export const saying = (done: string, run: Run): Run => sayingOf(done, run, nameOfSelected);

/** The same for an undo or redo, which may find nothing. */
export const sayingStep =
  (done: string, nothing: string, from: 'undo' | 'redo'): Run =>
  ({ editManager }) =>
    editManager.replay(from, (entry) => entry !== undefined && announce(entry ? done : nothing));
