import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import type { EditorController } from '../canvas/EditorController.ts';

/** The undo and redo buttons. They keep their place while one only plays, so that the mode switch does not move under the pointer. */
export function undoButtons({ page, EDITOR, isEditing, editManager }: EditorController): unknown {
  if (!EDITOR) return nothing;
  const style = isEditing ? nothing : 'visibility: hidden';
  const undo = () => editManager.replay('undo');
  const redo = () => editManager.replay('redo');
  return html`<button class="qz-tool" style=${style} aria-label="Undo" ?disabled=${!page?.undo.length} @click=${undo}>
      ${icon('arrow-back-up')}
    </button>
    <button class="qz-tool" style=${style} aria-label="Redo" ?disabled=${!page?.redo.length} @click=${redo}>
      ${icon('arrow-forward-up')}
    </button>`;
}
