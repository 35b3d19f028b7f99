import type { WritableEditor } from '../canvas/WritableEditor.ts';

const kept = 'panel-of-changed-window';

/** The window loads anew when one of its sources is saved: the panel that a developer works on is open again. */
export function keepPanel(editor: WritableEditor): void {
  import.meta.hot?.on('vite:beforeFullReload', () => sessionStorage.setItem(kept, editor.currentNavBarEditorShown));
  const panel = sessionStorage.getItem(kept);
  sessionStorage.removeItem(kept);
  // A window that starts with a panel opens the last one.
  if (panel) editor.currentNavBarEditorShown = editor.lastNavBar = panel;
}
