import { html, nothing } from 'lit';
import { openDialog } from './dialog.ts';
import { withQuotedNames } from './quoted-names.ts';

export interface QuestionOptions {
  /** What the main button says: the deed, not "Yes". */
  action?: string;
  /** A second, quieter text. */
  detail?: string;
  /** Ends it when what it is about is over. */
  until?: AbortSignal;
}

/** Shows a message. Resolves when the user has read it. */
export async function alert(text: string, { action = 'OK', detail, until }: QuestionOptions = {}): Promise<void> {
  await openDialog({
    title: text,
    isQuestion: true,
    until,
    width: 400,
    body: detail === undefined ? undefined : () => withQuotedNames(detail),
    footer: (dialog) => html`<button class="qz-btn is-main is-large" autofocus @click=${() => dialog.close()}>${action}</button>`,
  });
}

interface ConfirmOptions extends QuestionOptions {
  danger?: boolean;
  refusal?: string;
  isUnasked?: boolean;
}

/**
 * `danger` marks what destroys: the button is red and Cancel, which `refusal` may call otherwise, has the focus. Where the question comes
 * `isUnasked`, perhaps in the middle of typing, no button has it: Enter gives neither answer.
 */
export async function confirm(
  text: string,
  { action = 'OK', refusal = 'Cancel', detail, danger = false, isUnasked = false, until }: ConfirmOptions = {},
): Promise<boolean> {
  const answer = await openDialog<boolean>({
    title: text,
    isQuestion: true,
    hasFocus: isUnasked && !danger,
    until,
    width: 400,
    body: detail === undefined ? undefined : () => withQuotedNames(detail),
    footer: (dialog) =>
      html`<button class="qz-btn is-large" ?autofocus=${danger} @click=${() => dialog.close(false)}>${refusal}</button>
        <button class="qz-btn is-large ${danger ? 'is-danger' : 'is-main'}" ?autofocus=${!danger && !isUnasked} @click=${() => dialog.close(true)}>
          ${action}
        </button>`,
  });
  return answer === true;
}

/** Asks before the user leaves a form that they have begun by another way than its buttons, or a drawing by any. */
export const mayGiveUp = (isBegun: boolean, deed: 'written' | 'drawn' = 'written'): boolean | Promise<boolean> =>
  !isBegun || confirm(`Give up what you have ${deed}?`, { action: 'Give up', danger: true });

/** Asks whether to save before the user leaves work that only they can save. False when they do not want it; undefined when they stay. */
export function askToSave(text: string, detail?: string): Promise<boolean | undefined> {
  return openDialog<boolean>({
    title: text,
    isQuestion: true,
    width: 400,
    body: detail === undefined ? undefined : () => withQuotedNames(detail),
    footer: (dialog) =>
      html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
        <button class="qz-btn is-large" @click=${() => dialog.close(false)}>Don't save</button>
        <button class="qz-btn is-main is-large" autofocus @click=${() => dialog.close(true)}>Save</button>`,
  });
}

/** Asks for one line of text, trimmed; `undefined` when the user cancels. An empty text is refused. */
export function askText(
  title: string,
  { label, value = '', action = 'OK', longest, head }: { label: string; value?: string; action?: string; longest?: number; head?: unknown },
): Promise<string | undefined> {
  let text = value;
  return openDialog<string>({
    title,
    width: 400,
    body: (dialog) => {
      const write = ({ currentTarget }: Event) => {
        text = (currentTarget as HTMLInputElement).value;
        dialog.redraw();
      };
      return html`${head}<label class="qz-label">
        ${label}<span class="qz-field is-large"><input autofocus maxlength=${longest ?? nothing} value=${value} @input=${write} @focus=${selectAll} /></span>
      </label>`;
    },
    footer: (dialog) =>
      html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
        <button class="qz-btn is-main is-large" ?disabled=${text.trim() === ''} @click=${() => dialog.close(text.trim())}>${action}</button>`,
  });
}

const selectAll = ({ currentTarget }: Event): void => (currentTarget as HTMLInputElement).select();
