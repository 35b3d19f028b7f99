import { html, nothing } from 'lit';
import { icon } from '../../common/icons.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';

export function undoButtons({ page, isEditing }: EditorController): unknown {
  if (!isEditing) return nothing;
  return html`<button class="qz-tool" aria-label="Undo" ?disabled=${!page?.undo.length} @click=${QZ_ChangeManager.execUndo}>
      ${icon('arrow-back-up')}
    </button>
    <button class="qz-tool" aria-label="Redo" ?disabled=${!page?.redo.length} @click=${QZ_ChangeManager.execRedo}>
      ${icon('arrow-forward-up')}
    </button>`;
}
