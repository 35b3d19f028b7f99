import { html } from 'lit';
import { openDialog } from '../widgets/dialog.ts';
import { alert } from '../widgets/questions.ts';

/** The password of a protected file, trimmed; undefined when the user cancels. */
export function askPassword(): Promise<string | undefined> {
  let typed = '';
  const write = ({ currentTarget }: Event) => {
    typed = (currentTarget as HTMLInputElement).value.trim();
  };
  return openDialog<string>({
    title: 'Enter encryption key',
    width: 400,
    body: () => html`<label class="qz-label">
      If file is encrypted, then enter its password to open file
      <span class="qz-field is-large"><input type="password" autofocus @input=${write} /></span>
    </label>`,
    footer: (dialog) => {
      const open = () => (typed ? dialog.close(typed) : alert('Encryption key cannot be empty'));
      return html`<button class="qz-btn is-main is-large" @click=${open}>Open file</button>`;
    },
  });
}
