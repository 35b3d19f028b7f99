import { html, nothing, type TemplateResult } from 'lit';
import { ref } from 'lit/directives/ref.js';
import { problemText } from '#common/problems.ts';
import { focusWhenShown } from '#common/utils/focus.ts';
import { type Dialog, type DialogOptions, openDialog } from '#common/widgets/dialog.ts';
import { dropDown } from '#common/widgets/fields/choices.ts';

export interface AnswerForm extends Pick<DialogOptions<void>, 'title' | 'named'> {
  note: string;
  label: string;
  /** Values with their texts; without them the answer is typed. */
  choices?: Record<string, string>;
  value?: string;
  action: string;
  /** What the button says while the deed is under way. */
  running?: string;
  danger?: boolean;
  /**
   * Rejects with what the user should read; the dialog then stays, with what was typed. A text that it answers takes the place of the form.
   */
  run(value: string): Promise<unknown>;
}

/** Asks for one value and stays until the deed is done. */
export async function openFormDialog(form: AnswerForm): Promise<void> {
  const { title, named, note, label, choices, action, danger } = form;
  let value = form.value ?? Object.keys(choices ?? {})[0] ?? '';
  let problem = '';
  let outcome = '';
  let isRunning = false;

  const field = (dialog: Dialog<void>): TemplateResult => {
    const write = (given: string) => {
      value = given;
      problem = '';
      dialog.redraw();
    };
    if (choices) return html`<div class="qz-label">${label}${dropDown<string>(label, { value, write }, choices)}</div>`;
    const type = ({ currentTarget }: Event) => write((currentTarget as HTMLInputElement).value);
    const select = ({ currentTarget }: Event) => (currentTarget as HTMLInputElement).select();
    return html`<label class="qz-label">${label}<span class="qz-field is-large"><input autofocus value=${form.value ?? nothing} @input=${type} @focus=${select} /></span></label>`;
  };
  const submit = async (dialog: Dialog<void>) => {
    if (isRunning) return;
    isRunning = true;
    dialog.redraw();
    try {
      const answer = await form.run(value);
      if (typeof answer === 'string') outcome = answer;
      else if (answer !== false) dialog.close();
    } catch (error) {
      problem = problemText(error);
    }
    isRunning = false;
    dialog.redraw();
  };

  await openDialog({
    title,
    named,
    width: 420,
    body: (dialog) =>
      outcome
        ? html`<p role="status">${outcome}</p>`
        : html`<div class="qz-form">
      <p class="qz-quiet">${note}</p>
      ${field(dialog)}${problem ? html`<p class="qz-error" role="alert">${problem}</p>` : nothing}
    </div>`,
    footer: (dialog) =>
      outcome
        ? html`<button class="qz-btn is-main is-large" ${ref(focusWhenShown)} @click=${() => dialog.close()}>Done</button>`
        : html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
      <button class="qz-btn is-large ${danger ? 'is-danger' : 'is-main'}" ?disabled=${isRunning} @click=${() => submit(dialog)}>
        ${isRunning ? html`<i class="qz-spinner"></i>` : nothing}${(isRunning && form.running) || action}
      </button>`,
  });
}
