import { html, nothing } from 'lit';
import { incompleteReply } from '../../common/remote.ts';
import { emptyState } from '../../common/widgets/empty-state.ts';
import type { EditorController } from '../EditorController.ts';

/** Stands in the place of what could not be fetched. */
export function canvasMessage(editor: EditorController): unknown {
  const { page, loadingProblem } = editor;
  if (!loadingProblem) return nothing;
  const again = () => (page ? editor.viewPage(page, true) : location.reload());
  return html`<div class="editor-message">
    ${emptyState(`This ${page ? 'page' : 'project'} could not be opened`, {
      icon: 'wifi-off',
      text: loadingProblem === incompleteReply ? 'The service does not answer.' : loadingProblem,
      actions: html`<button class="qz-btn is-main" @click=${again}>Try again</button>`,
    })}
  </div>`;
}
