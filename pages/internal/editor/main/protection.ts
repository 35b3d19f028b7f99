import { html } from 'lit';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import type { QZ_Main } from './QZ_Main.ts';

/** The password of a local project file. */
export const protectionOperations = {
  /** Asks for a password, twice, and saves the file under it. */
  async encryptFile(): Promise<void> {
    const password = await askNewPassword();
    if (!password) return;
    if (await this.protect(password)) display_ActionIndicator('File is encrypted. Will ask for password while opening.');
  },

  async removeEncryption(): Promise<void> {
    const detail = 'On removing encryption, password protection will be disabled for this file.';
    if (
      !(await confirm(`Do you want to remove encryption for this .${qz_main.IDEAMODE ? 'board' : 'wire'} file?`, {
        action: 'Remove',
        detail,
      }))
    )
      return;
    if (await this.protect(null)) display_ActionIndicator('File is decrypted. Will not ask for password while opening.');
  },

  /** False when the file could not be saved, which the user is told: it is what it was before. */
  async protect(password: string | null): Promise<boolean> {
    const editor = this.editorController;
    const { WIRE_ENCRYPTED, WIRE_ENCRYPT_KEY } = qz_main;
    Object.assign(qz_main, { WIRE_ENCRYPTED: password !== null, WIRE_ENCRYPT_KEY: password ?? 'nopass' });
    QZ_ChangeManager.CHANGED(true);
    const isSaved = await editor.saveProject();
    if (!isSaved) Object.assign(qz_main, { WIRE_ENCRYPTED, WIRE_ENCRYPT_KEY });
    // What a password protects is not put aside in the clear.
    else if (password !== null) await editor.dropDrafts();
    return isSaved;
  },

  /** The entries of the project's menu that fit the file; none for a project of the service. */
  protectionItems(): MenuItem[] {
    if (!this.FILEMODE) return [];
    const protect = () => void this.encryptFile();
    if (!qz_main.WIRE_ENCRYPTED) return [{ label: 'Protect with password…', icon: 'lock', run: protect }];
    return [
      { label: 'Change password…', icon: 'lock', run: protect },
      { label: 'Remove password…', icon: 'lock-open', run: () => void this.removeEncryption() },
    ];
  },
} satisfies ThisType<QZ_Main>;

function askNewPassword(): Promise<string | undefined> {
  const typed = { password: '', again: '' };
  const field = (name: keyof typeof typed, label: string) => {
    const write = ({ currentTarget }: Event) => {
      typed[name] = (currentTarget as HTMLInputElement).value.trim();
    };
    return html`<label class="qz-label">
      ${label}<span class="qz-field is-large"><input type="password" autocomplete="new-password" ?autofocus=${name === 'password'} @input=${write} /></span>
    </label>`;
  };
  return openDialog<string>({
    title: 'Protect this file with a password',
    width: 400,
    body: () => [field('password', 'Password'), field('again', 'Password again')],
    footer: (dialog) => {
      const use = () => {
        if (!typed.password) return alert('Password key cannot be empty');
        if (typed.password !== typed.again) return alert('Password keys do not match');
        return dialog.close(typed.password);
      };
      return html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
        <button class="qz-btn is-main is-large" @click=${use}>Protect</button>`;
    },
  });
}
