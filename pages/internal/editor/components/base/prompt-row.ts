import { html } from 'lit';
import { toolButton } from '#common/widgets/controls.ts';

/** A prompt field in the place of a toolbar's buttons, which begins with `words`. */
export function promptRow(placeholder: string, send: () => void, cancel: () => void, words = '', tools: unknown = ''): unknown {
  const press = (event: KeyboardEvent) => {
    if (event.key === 'Escape') cancel();
    if (event.key !== 'Enter') return;
    // The same key would press the button of a dialog that opens now.
    event.preventDefault();
    send();
  };
  return html`<span class="qz-field editor-prompt"
      ><input aria-label="Prompt" placeholder=${placeholder} .value=${words} @keydown=${press}
    /></span>
    ${tools}${toolButton('Send', 'sparkles', send)}${toolButton('Cancel', 'x', cancel)}`;
}
