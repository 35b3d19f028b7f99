/*
 * Asks for a new project title in a small dialog and hands it to the editor. What is typed lives
 * in a local variable, which the buttons' handlers share for as long as the dialog is open.
 */
import { html } from 'lit';
import { openDialog } from '#common/widgets/dialog.ts';
import type { EditorController } from '../../canvas/EditorController.ts';

/** Opens the dialog that renames the project. It stays open while what was typed is no title. */
export function openRenameDialog(editor: EditorController): Promise<unknown> {
  let title = editor.projectObj?.title ?? '';
  const type = ({ target }: Event) => {
    title = (target as HTMLInputElement).value;
  };
  const select = ({ target }: Event) => (target as HTMLInputElement).select();
  return openDialog({
    title: 'Rename project',
    width: 400,
    body: () =>
      html`<label class="qz-label">Title<span class="qz-field is-large"><input autofocus value=${title} @input=${type} @focus=${select} /></span></label>`,
    // Only a truthy answer from renameProject closes the dialog; Cancel closes it without asking.
    footer: (dialog) =>
      html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
        <button class="qz-btn is-main is-large" @click=${async () => (await editor.renameProject(title)) && dialog.close()}>Rename</button>`,
  });
}
