import type { EditorController } from '../../canvas/EditorController.ts';
import type { Feature } from '../Feature.ts';

const open = (editor: EditorController) => async () => (await import('./drawing-dialog.ts')).openDrawingDialog(editor);

/** The AI draws what the user describes, or changes what is selected. */
export const drawn: Feature = {
  notInSuggestMode: true,
  notOffline: true,
  menus: {
    page: (editor) => [editor.isEditing && !qz_main.FILEMODE && { label: 'Draw with AI…', icon: 'sparkles', run: open(editor) }],
    selection: (editor) => [editor.isEditing && !qz_main.FILEMODE && { label: 'Change with AI…', icon: 'sparkles', run: open(editor) }],
  },
};
