import { announce } from '#common/widgets/announce.ts';
import { toldItems } from '../../components/base/told.ts';
import type { QZ_UndoDAO } from '../../model/undo/QZ_UndoDAO.ts';
import type { EditorController } from '../EditorController.ts';

type Run = (editor: EditorController) => unknown;

/** Does something with what is selected, and says so to those who cannot see it: "Deleted Buy milk". */
export const saying =
  (done: string, run: Run): Run =>
  (editor) => {
    const { selectedItems } = editor;
    const items = toldItems(selectedItems);
    const answer = run(editor);
    if (selectedItems.length > 0 && answer !== false) announce(`${done} ${items}`);
    return answer;
  };

/** The same for an undo or redo, which may find nothing. */
export const sayingStep =
  (done: string, nothing: string, run: () => QZ_UndoDAO | null | undefined): Run =>
  () => {
    const entry = run();
    if (entry !== undefined) announce(entry ? done : nothing);
    return entry;
  };
