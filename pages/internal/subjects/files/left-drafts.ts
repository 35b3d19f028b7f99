/*
 * Shows the drafts left behind as rows of a dialog, each with a button to open and one to delete
 * it. The rows are drawn from one local list, which shrinks as drafts are dealt with; every
 * removal redraws the dialog, and the last one closes it.
 */
import { html } from 'lit';
import { shell } from '#common/shell.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { confirm } from '#common/widgets/questions.ts';
import { userLocale } from '#contract/locale.ts';
import type { DraftRecord } from '#contract/main/files.ts';
import { openDraftWindow, openFileWindow } from './file-windows.ts';

/** Offers the drafts that a crash has left, until each is opened or deleted. The next start offers the rest again. */
export async function offerLeftDrafts(): Promise<void> {
  let drafts = await shell.takeLeftDrafts();
  if (drafts.length === 0) return;
  await openDialog({
    title: drafts.length === 1 ? 'Quazel ended before this was saved' : 'Quazel ended before these were saved',
    width: 460,
    body: (dialog) => {
      const without = (gone: DraftRecord) => {
        // Compares the objects themselves, which works because each row hands over the very draft
        // it was drawn from.
        drafts = drafts.filter((draft) => draft !== gone);
        if (drafts.length === 0) dialog.close();
        dialog.redraw();
      };
      const open = (draft: DraftRecord) => {
        // A draft with a file opens through that file, one without as a new project. The row goes
        // at once, without waiting for the window.
        void (draft.file ? openFileWindow(draft.file) : openDraftWindow(draft));
        without(draft);
      };
      const remove = async (draft: DraftRecord) => {
        if (!(await confirm(`Delete the unsaved work on “${draft.title}”?`, { action: 'Delete', danger: true }))) return;
        // The row goes only after the deletion; if that fails, the draft stays on offer.
        await shell.deleteLeftDraft(draft.id);
        without(draft);
      };
      return html`<p>What was not saved is kept on this computer until you open and save it.</p>
        ${drafts.map(
          (draft, index) => html`<div class="qz-line" style="margin-top: var(--qz-3)">
            <span class="qz-clip qz-grow"><b title=${draft.file}>${draft.title}</b><small class="qz-quiet">${new Date(draft.date).toLocaleString(userLocale())}</small></span>
            <button class="qz-btn" @click=${() => remove(draft)}>Delete</button>
            <button class="qz-btn is-main" ?autofocus=${index === 0} @click=${() => open(draft)}>Open</button>
          </div>`,
        )}`;
    },
    footer: (dialog) => html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Later</button>`,
  });
}
