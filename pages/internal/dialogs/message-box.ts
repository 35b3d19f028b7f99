/*
 * Shows one message with its buttons, all read from the page's query string, and answers through
 * the shell with the index of the button pressed. Escape answers with cancelId.
 */
import { html, render } from 'lit';
import { shell } from '#common/shell.ts';
import { startWindow } from '#common/start-window.ts';
import type { MessageBox } from '#contract/main/dialogs.ts';

const box: MessageBox = JSON.parse(decodeURIComponent(location.search.slice(1)));
/**
 * With the buttons Cancel and Delete and no ids given, Escape answers 0, and Delete, at index 1,
 * is the main button.
 */
const { message, detail = '', buttons = ['OK'], cancelId = 0, defaultId = buttons.length - 1 } = box;

const button = (label: string, index: number) => html`
  <button class="qz-btn is-large ${index === defaultId ? 'is-main' : ''}" @click=${() => shell.answerDialog(index)}>${label}</button>
`;

startWindow();
render(
  html`
    <main class="dialog-window" role="alertdialog" aria-labelledby="message" aria-describedby="detail">
      <h1 id="message">${message}</h1>
      <p id="detail" class="detail">${detail}</p>
      <div class="buttons">${buttons.map(button)}</div>
    </main>
  `,
  document.body,
);
document.querySelector<HTMLElement>('.is-main')?.focus({ preventScroll: true });
fit();
// The window gets its first size while the page loads.
window.addEventListener('resize', fit);
document.addEventListener('keydown', ({ key }) => {
  if (key === 'Escape') void shell.answerDialog(cancelId);
});

/** A long message makes the window higher. */
function fit(): void {
  // With 40 pixels hidden, a window 500 wide outside and 400 inside grows by 50. The resize that
  // follows runs fit again, which stops once nothing is hidden.
  const { scrollHeight, clientHeight } = document.querySelector('main') as HTMLElement;
  // The interface may be enlarged, and the window is not.
  const missing = Math.ceil(((scrollHeight - clientHeight) * outerWidth) / innerWidth);
  if (missing > 0) void shell.setWindowBounds({ height: outerHeight + missing });
}
