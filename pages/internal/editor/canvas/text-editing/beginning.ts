import type { Point } from '#common/utils/geometry.ts';
import { keysWaitFor } from '#common/utils/keys.ts';
import type { QZ_Text } from '../../components/shapes/QZ_Text.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { QZ_MetaUndo } from '../../model/undo/QZ_MetaUndo.ts';
import type { QZ_UndoDAO } from '../../model/undo/QZ_UndoDAO.ts';
import type { WritableEditor } from '../WritableEditor.ts';

export interface BegunText {
  readonly text: QZ_Component;
  /** The step that has placed the text. */
  readonly step: QZ_UndoDAO | undefined;
}

/** A double click where nothing lies begins a text, whose first line stands there. Without a word in it, the text is gone when it is left. */
export async function writeAt(editor: WritableEditor, { x, y }: Point): Promise<void> {
  const text = await keysWaitFor(editor.newComponent('QZ_Text'));
  if (!text || !editor.isHandlingPointer) return;
  editor.startWith(text, { text: '' });
  const { fontSize, lineHeight, height } = text as QZ_Text;
  editor.placeComponent(text, { x: Math.round(x), y: Math.round(y - Math.max(height, fontSize * lineHeight) / 2) });
  editor.begun = { text, step: editor.page?.undo.at(-1) };
}

/** The text and its words came as one step; one that was left empty leaves none. */
export function endBegunText(editor: WritableEditor): void {
  const { begun, page } = editor;
  editor.begun = null;
  if (!begun || !page || begun.text.onPage !== page) return;
  const { undo } = page;
  if (Reflect.get(begun.text, 'text')) {
    if (begun.step && undo.at(-2) === begun.step) undo.push(new QZ_MetaUndo(undo.splice(-2)));
    return;
  }
  QZ_ChangeManager.edit([begun.text], () => editor.removeComponent(begun.text));
  QZ_ChangeManager.delLastUndo();
  if (begun.step && undo.at(-1) === begun.step) undo.pop();
}
