import { html } from 'lit';
import { openDialog } from '#common/widgets/dialog.ts';

/** Asks which version to keep of a file that another program has changed since it was opened; undefined when the user cancels. */
export function askForChanged(path: string): Promise<'copy' | 'replace' | undefined> {
  const name = path.replace(/^.*[/\\]/, '');
  return openDialog<'copy' | 'replace'>({
    title: `Another program has changed “${name}”`,
    isQuestion: true,
    width: 460,
    body: () => 'A copy keeps both versions. Replacing the file loses what the other program has written into it.',
    footer: (dialog) =>
      html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
        <button class="qz-btn is-large is-danger" @click=${() => dialog.close('replace')}>Replace</button>
        <button class="qz-btn is-large is-main" autofocus @click=${() => dialog.close('copy')}>Save a copy…</button>`,
  });
}
