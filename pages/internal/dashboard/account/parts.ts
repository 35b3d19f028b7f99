/*
 * Holds the pieces from which the account tabs are built: sections, labelled fields, a form with
 * one button and a confirmation dialog. `form` collects its fields by name and hands them to
 * `send`. `askAndSend` goes through checking and sending by itself, and resolves with the answer
 * of `send`.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { tellProblem } from '#common/problems.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { alert } from '#common/widgets/questions.ts';

export const section = (title: string, note: string, content: unknown): TemplateResult =>
  html`<section><h2 class="qz-heading">${title}</h2><p class="qz-quiet">${note}</p>${content}</section>`;

/**
 * The value is bound as an attribute, so it is the field's default: a redraw leaves what the user
 * has typed, and resetting the form brings this value back.
 */
export const accountField = (label: string, name: string, { value = '', type = 'text', longest = 1000 } = {}): TemplateResult =>
  html`<label class="qz-label"
    >${label}<span class="qz-field is-large"><input name=${name} type=${type} value=${value} maxlength=${longest} spellcheck="false" /></span
  ></label>`;

/** Fields with their one button, which rests until `send` is through. */
export function form<Name extends string>(
  fields: unknown,
  action: string,
  send: (values: Record<Name, string>, form: HTMLFormElement) => Promise<unknown>,
): TemplateResult {
  const submit = async (event: SubmitEvent) => {
    event.preventDefault();
    // Taken before the first await, because the browser clears `currentTarget` once the event has
    // been dispatched.
    const element = event.currentTarget as HTMLFormElement;
    // The form's own busy mark is the lock: a second submit is dropped until the first `send` has
    // settled.
    if (element.ariaBusy) return;
    element.ariaBusy = 'true';
    // The catch covers whatever `send` rejects with, so callers may let errors through, and the
    // busy mark goes away either way.
    await send(Object.fromEntries(new FormData(element)) as Record<Name, string>, element).catch(tellProblem);
    element.ariaBusy = null;
  };
  return html`<form class="account-form" novalidate @submit=${submit}>${fields}<button class="qz-btn is-large">${action}</button></form>`;
}

interface Confirmation {
  title: string;
  label: string;
  type: 'password' | 'text';
  action: string;
  danger?: boolean;
  /** Stands in the place of field and buttons while `send` runs. */
  progress: string;
  /** False, after the user was told why, asks again. */
  accepts(text: string): boolean | Promise<boolean>;
  send(text: string): Promise<string>;
}

/** Asks for a password or a word before a grave step, and answers what the service says to it; undefined when the user cancels. */
export function askAndSend({ title, label, type, action, danger, progress, accepts, send }: Confirmation): Promise<string | undefined> {
  // Moves from asking to checking and on to sending; a refused text leads from checking back to
  // asking. A further click while a check runs finds another state than asking and does nothing.
  let state: 'asking' | 'checking' | 'sending' = 'asking';
  const proceed = async (dialog: Dialog<string>) => {
    const box = document.querySelector('#account-confirmation') as HTMLInputElement;
    if (state !== 'asking') return;
    state = 'checking';
    const text = box.value;
    if (!(await Promise.resolve(accepts(text)).catch(tellProblem))) {
      state = 'asking';
      box.value = '';
      return box.focus();
    }
    // The dialog can be closed while `accepts` is still waiting. Nothing may be sent then, as the
    // user has cancelled.
    if (dialog.lifetime.aborted) return;
    state = 'sending';
    dialog.redraw();
    // A rejected `send` becomes the answer 'fail', so callers have to treat that word as a
    // refusal. Undefined is left to mean a cancel.
    dialog.close(await send(text).catch(() => 'fail'));
  };
  const cancelByEscape = (event: KeyboardEvent, dialog: Dialog<string>) => {
    if (event.key !== 'Escape') return;
    // The same key would go on to close the settings beneath.
    event.preventDefault();
    dialog.close();
  };
  return openDialog<string>({
    title,
    width: 420,
    stays: true,
    body: (dialog) =>
      state === 'sending'
        ? busyLine(progress)
        : html`<label class="qz-label" @keydown=${(event: KeyboardEvent) => cancelByEscape(event, dialog)}
            >${label}<span class="qz-field"><input id="account-confirmation" type=${type} autofocus /></span
          ></label>`,
    footer: (dialog) =>
      state === 'sending'
        ? nothing
        : html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
            <button class="qz-btn is-large ${danger ? 'is-danger' : 'is-main'}" @click=${() => proceed(dialog)}>${action}</button>`,
  });
}

/**
 * Made for `accepts`: it tells the reason, waits until that is closed, and gives the false that
 * asks again.
 */
export async function refuse(text: string): Promise<false> {
  await alert(text);
  return false;
}
