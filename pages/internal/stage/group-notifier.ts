import './group-notifier.css';
import { html, render } from 'lit';

/** The bar that says in which group somebody is, and leads out of it. */
export function groupNotifier(close: () => void): HTMLElement {
  const notifier = Object.assign(document.createElement('div'), { className: 'qz-float editor-group-notifier' });
  render(html`<button class="qz-btn is-plain" title="Esc key to Close" @click=${close}>Close group</button>`, notifier);
  return notifier;
}
