import { html } from 'lit';
import { AI_PROMPT_MAXLEN } from '#common/utils/ai.ts';
import { checkBox, textArea } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import type { PickedElement } from '#contract/powerups/prototype.ts';

/** What shall change: the element that was picked, or all of its screen; or a new screen that it opens. */
export type EditScope = 'element' | 'screen' | 'add';

export interface Wish {
  readonly kind: EditScope;
  readonly prompt: string;
  readonly enableImages: boolean;
}

/** Asks what the AI shall do with a picked element of the prototype with this id. Nothing when the user leaves it. */
export function askForChange({ label, qzid }: PickedElement, cid: string, canIllustrate: boolean): Promise<Wish | undefined> {
  let [prompt, enableImages] = ['', false];
  const end = (dialog: Dialog<Wish>, kind: EditScope) => {
    const words = prompt.trim();
    // A new screen needs no words: the element says enough.
    if (words || kind === 'add') dialog.close({ kind, prompt: words, enableImages });
    else document.querySelector<HTMLElement>('.prototype-wish textarea')?.focus();
  };
  const button = (dialog: Dialog<Wish>, kind: EditScope, text: string) =>
    html`<button class="qz-btn ${kind === 'element' ? 'is-main' : ''} is-large" @click=${() => end(dialog, kind)}>${text}</button>`;
  return openDialog<Wish>({
    title: 'Edit with AI',
    about: `${cid} ${qzid}`,
    width: 560,
    body: () => html`<div class="qz-form prototype-wish">
      <p class="qz-quiet qz-clip">${label}</p>
      ${textArea('What shall change?', { value: prompt, write: (text) => (prompt = text), preview: (text) => (prompt = text) }, { maxLength: AI_PROMPT_MAXLEN })}
      ${canIllustrate ? checkBox('Draw new pictures', { value: enableImages, write: (value) => (enableImages = value) }) : ''}
    </div>`,
    footer: (dialog) => [
      button(dialog, 'add', 'Add a screen it opens'),
      button(dialog, 'screen', 'Change the screen'),
      button(dialog, 'element', 'Change this element'),
    ],
  });
}
