import { html, nothing } from 'lit';
import { Unanswered } from '#common/remote.ts';
import { storeUnfinished } from '#common/unfinished.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { busyLine } from '#common/widgets/progress.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { homeLabel } from './home-button.ts';

/** The message in the place of a page that could not be fetched, or comes late. */
export function canvasMessage(editor: EditorController): unknown {
  const { page, loadingProblem, pageloaded, glimpse } = editor;
  // The page before would stand there under the name of the next.
  if (!loadingProblem) return pageloaded || glimpse ? nothing : html`<div class="editor-message is-late">${busyLine('Loading')}</div>`;
  const isUnanswered = loadingProblem instanceof Unanswered;
  // A user who has lost access finds none of the pages.
  const isOfPage = page && !qz_main.rtc?.refusal;
  const again = () => {
    if (page) return editor.viewPage(page, true);
    // A page that guards its window would close it.
    return storeUnfinished().then(() => {
      qz_main.letGo?.();
      location.reload();
    });
  };
  const leave = html`<button class="qz-btn" @click=${() => qz_main.openDashboard?.()}>${homeLabel()}</button>`;
  return html`<div class="editor-message">
    ${emptyState(`This ${isOfPage ? 'page' : 'project'} could not be opened`, {
      icon: isUnanswered ? 'wifi-off' : 'alert-triangle',
      text: isUnanswered ? 'The service does not answer.' : loadingProblem.message,
      actions: html`${isOfPage ? nothing : leave} <button class="qz-btn is-main" @click=${again}>Try again</button>`,
    })}
  </div>`;
}
