import type { EditorController } from '../canvas/EditorController.ts';

const kept = 'panel-of-changed-window';

/** The window loads anew when one of its sources is saved: the panel that a developer works on is open again. */
export function keepPanel(editor: EditorController): void {
  import.meta.hot?.on('vite:beforeFullReload', () => sessionStorage.setItem(kept, editor.currentNavBarEditorShown));
  editor.currentNavBarEditorShown = sessionStorage.getItem(kept) ?? '';
  sessionStorage.removeItem(kept);
}
