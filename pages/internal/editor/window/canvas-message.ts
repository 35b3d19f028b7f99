import { html, nothing } from 'lit';
import { emptyState } from '../../common/widgets/empty-state.ts';
import type { EditorController } from '../EditorController.ts';

/** Stands in the place of a page that could not be fetched. */
export function canvasMessage(editor: EditorController): unknown {
  if (!editor.loadingFails) return nothing;
  const again = () => editor.page && editor.viewPage(editor.page, true);
  return html`<div class="editor-message">
    ${emptyState('This page could not be loaded', {
      icon: 'wifi-off',
      text: 'The service does not answer. What you have not saved is kept.',
      actions: html`<button class="qz-btn is-main" @click=${again}>Try again</button>`,
    })}
  </div>`;
}
