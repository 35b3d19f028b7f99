import { html, nothing } from 'lit';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';

interface Line {
  readonly label: string;
  readonly value?: string;
  readonly action: string;
  /** A further button, before the others. */
  readonly more?: unknown;
}

/** Asks for one line, and stays with what was typed until `take` answers that it has it. */
export async function askLine(title: string, line: Line, take: (text: string) => Promise<boolean>): Promise<void> {
  let text = line.value ?? '';
  let isBusy = false;
  const type = ({ currentTarget }: Event) => {
    text = (currentTarget as HTMLInputElement).value;
  };
  const submit = async (dialog: Dialog<void>) => {
    if (isBusy) return;
    isBusy = true;
    dialog.redraw();
    if (await take(text)) return dialog.close();
    isBusy = false;
    dialog.redraw();
  };
  const selectAll = ({ currentTarget }: Event) => (currentTarget as HTMLInputElement).select();
  await openDialog({
    title,
    width: 400,
    body: () => html`<label class="qz-label">
      ${line.label}<span class="qz-field is-large"><input autofocus maxlength="500" value=${line.value ?? ''} @input=${type} @focus=${selectAll} /></span>
    </label>`,
    footer: (dialog) => html`${line.more}<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
      <button class="qz-btn is-main is-large" @click=${() => submit(dialog)}>${isBusy ? html`<i class="qz-spinner"></i>` : nothing}${line.action}</button>`,
  });
}
