import './settings-dialog.css';
import { html, nothing, type TemplateResult } from 'lit';
import { openDialog } from '#common/widgets/dialog.ts';

/** Settings that show on the page as they are changed: the dialog stands aside and does not dim it. */
export async function openSettings(title: string, groups: (redraw: () => void) => unknown, button: unknown = nothing): Promise<void> {
  await openDialog({
    title,
    width: 360,
    body: (dialog) => html`<div class="editor-own-settings">${groups(() => dialog.redraw())}</div>`,
    footer: (dialog) => html`${button}<button class="qz-btn is-large" @click=${() => dialog.close()}>Done</button>`,
  });
}

/** A group of settings, with its controls in two columns. */
export const settingsGroup = (title: string, controls: unknown): TemplateResult =>
  html`<section aria-label=${title}><h3>${title}</h3><div class="qz-section-body">${controls}</div></section>`;
