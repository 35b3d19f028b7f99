import { html, nothing } from 'lit';
import type { DraftRecord } from '../../../../contract/main/files.ts';
import { shell } from '../../common/shell.ts';
import { openDialog } from '../../common/widgets/dialog.ts';
import { openDraftWindow, openFileWindow } from './file-windows.ts';

/** After a crash: what no file has, until each is opened or deleted. The next start offers the rest again. */
export async function offerLeftDrafts(): Promise<void> {
  let drafts = await shell.takeLeftDrafts();
  if (drafts.length === 0) return;
  await openDialog({
    title: drafts.length === 1 ? 'Quazel ended before this was saved' : 'Quazel ended before these were saved',
    width: 460,
    body: (dialog) => {
      const without = (gone: DraftRecord) => {
        drafts = drafts.filter((draft) => draft !== gone);
        if (drafts.length === 0) dialog.close();
        dialog.redraw();
      };
      const open = (draft: DraftRecord) => {
        void (draft.file ? openFileWindow(draft.file) : openDraftWindow(draft));
        without(draft);
      };
      const remove = (draft: DraftRecord) => {
        void shell.deleteLeftDraft(draft.id);
        without(draft);
      };
      return html`<p>They are kept on this computer until you open and save them.</p>
        ${drafts.map(
          (draft) => html`<div class="qz-row">
            <span class="qz-clip qz-grow"><b>${draft.title}</b><small>${draft.file || nothing} ${new Date(draft.date).toLocaleString()}</small></span>
            <button class="qz-btn" @click=${() => remove(draft)}>Delete</button>
            <button class="qz-btn is-main" @click=${() => open(draft)}>Open</button>
          </div>`,
        )}`;
    },
    footer: (dialog) => html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Later</button>`,
  });
}
