/*
 * Shows a password dialog and resolves with what was typed. The input and the button share one
 * variable: each input event stores the trimmed text, and the button closes the dialog with it.
 * Given a kind to import, the dialog words itself for that and adds a Cancel button.
 */
import { html, nothing } from 'lit';
import { openDialog } from '#common/widgets/dialog.ts';
import { alert } from '#common/widgets/questions.ts';
import type { ProjectFileKind } from './kinds.ts';

/** The password of a protected file, trimmed; undefined when the user cancels. That of an import is asked for over the open dialog. */
export function askPassword(imported?: ProjectFileKind): Promise<string | undefined> {
  let typed = '';
  const write = ({ currentTarget }: Event) => {
    typed = (currentTarget as HTMLInputElement).value.trim();
  };
  return openDialog<string>({
    title: 'Enter encryption key',
    width: 400,
    isQuestion: imported !== undefined,
    body: () => html`<label class="qz-label">
      If file is encrypted, then enter its password to ${imported ? `import .${imported}` : 'open'} file
      <span class="qz-field is-large"><input type="password" autofocus @input=${write} /></span>
    </label>`,
    footer: (dialog) => {
      // Text of spaces alone is trimmed to nothing, so it brings the alert and leaves the dialog
      // open.
      const open = () => (typed ? dialog.close(typed) : alert('Encryption key cannot be empty'));
      return html`${imported ? html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>` : nothing}
        <button class="qz-btn is-main is-large" @click=${open}>${imported ? 'Import' : 'Open file'}</button>`;
    },
  });
}
