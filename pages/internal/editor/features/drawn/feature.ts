import { offersAI } from '#common/utils/ai.ts';
import { isTextField, targetOf } from '#common/utils/focus.ts';
import { PAINT_TAG } from '#contract/paint-object.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { loadAITools } from '../../generating/load-ai-tools.ts';
import type { Feature } from '../Feature.ts';

const open = (editor: EditorController) => async () => (await import('./drawing-dialog.ts')).openDrawingDialog(editor);

/** The AI draws what the user describes, or changes what is selected. */
export const drawn: Feature = {
  notInSuggestMode: true,
  notOffline: true,
  start: followPastes,
  menus: {
    page: (editor) => [editor.isEditing && offersAI() && { label: 'Draw with AI…', icon: 'sparkles', run: open(editor) }],
    selection: (editor) => [editor.isEditing && offersAI() && { label: 'Change with AI…', icon: 'sparkles', run: open(editor) }],
  },
};

/** A screen that was copied from a wireframe becomes components here. */
function followPastes(editor: EditorController): void {
  const paste = (event: ClipboardEvent) => {
    const text = event.clipboardData?.getData('text/plain') ?? '';
    if (!text.startsWith(PAINT_TAG) || !editor.hasKeys || isTextField(targetOf(event))) return;
    // The canvas would make a table of it.
    event.stopPropagation();
    void loadAITools(editor).then((tools) => tools.pasteWireframeScreen(text.slice(PAINT_TAG.length)), reportError);
  };
  addEventListener('paste', paste, { capture: true, signal: editor.lifetime });
}
