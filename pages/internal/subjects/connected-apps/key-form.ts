/*
 * Renders the sign-in form from the fields that an app lists, and the line that tells how the
 * sign-in goes. What is typed is kept in `SigningIn`, which gets each input and the submit. It
 * also looks for `.app-key` and `aria-invalid="true"` to move the focus, so its selectors must
 * change along with this markup.
 */
import './connected-apps.css';
import { html, nothing, type TemplateResult } from 'lit';
import { live } from 'lit/directives/live.js';
import { icon } from '#common/icons.ts';
import type { App, KeyField } from '#contract/automations/catalogue.ts';
import type { Message, SigningIn } from './SigningIn.ts';

/** The form that the user fills in to sign in to an app. */
export function keyForm(apps: SigningIn, app: App): TemplateResult {
  const send = (event: Event) => {
    event.preventDefault();
    apps.submit(app);
  };
  const leave = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    // Keeps Escape from handlers further out, so that it closes the form and not also what
    // surrounds it.
    event.stopPropagation();
    apps.closeForm();
  };
  const field = ({ key, label, required, isSecret, help }: KeyField) => {
    const write = ({ currentTarget }: Event) => apps.write(key, (currentTarget as HTMLInputElement).value);
    // `live` compares with what the input really holds, not with the last rendered value, so the
    // box follows `typed` even after the user's own typing.
    return html`<label class="qz-label">
      ${label}${required ? ' *' : ''}<span class="qz-field"><input type=${isSecret ? 'password' : 'text'} autocomplete="off" spellcheck="false" aria-required=${Boolean(required)} aria-invalid=${apps.missing === key} .value=${live(apps.typed[key] ?? '')} @input=${write} /></span>
      ${help ? html`<small class="qz-quiet">${help}</small>` : nothing}
    </label>`;
  };
  // `novalidate` leaves the check to `submit`, which also counts a required field of mere blanks
  // as missing.
  return html`<form data-private class="app-key" novalidate @submit=${send} @keydown=${leave}>
    ${(app.form ?? []).map(field)}
    <p class="qz-line"><button class="qz-btn is-main">Connect ${app.name}</button><button class="qz-btn" type="button" @click=${() => apps.closeForm()}>Cancel</button></p>
    <p class="qz-quiet">${app.name} checks it straight away.</p>
  </form>`;
}

/** The line that says how a sign-in goes, or has gone. */
export function messageLine({ busy, text, error }: Message): TemplateResult | undefined {
  // A message shows one state: busy goes before an error, and an error before text.
  if (busy) return html`<p class="app-message" role="status"><i class="qz-spinner"></i>${busy}</p>`;
  if (error) return html`<p class="qz-error" role="alert">${error}</p>`;
  return text ? html`<p class="app-message" role="status">${icon('check')}${text}</p>` : undefined;
}
