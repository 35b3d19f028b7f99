/*
 * Draws the tag of the app applied to a prompt, or nothing without one. An expired app offers to
 * sign in again, and one with tips an icon that opens the shared tips popup.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { appPicture } from '#subjects/connected-apps/app-picture.ts';
import type { AIConnectors } from './AIConnectors.ts';
import { tipsPopup } from './tips-popup.ts';

/** The app of a prompt, with what could be asked and a way to take it off. */
export function appPill(connectors: AIConnectors, surface: string, leave: () => unknown, id?: string): unknown {
  const app = connectors.activeApp(surface);
  if (!app) return nothing;
  const { name, expired, guidance } = app;
  // The popup hangs on an icon inside this pill, so it goes before the pill does.
  const remove = () => {
    tipsPopup.hide();
    connectors.clear(surface);
    leave();
  };
  // Serves both hovering and clicking; only a click moves the focus into the tips.
  const show = ({ currentTarget, type }: Event) =>
    tipsPopup.show(currentTarget as HTMLElement, {
      name,
      tips: guidance?.tips ?? [],
      takesFocus: type === 'click',
      pick: (tip) => connectors.inject(tip, surface, id),
    });
  // Opens the dialog first, since its cards show the messages and the key form of the sign-in.
  const reconnect = () => {
    connectors.open(surface);
    connectors.connect(app);
  };
  return html`<span class="qz-tag app-pill" id=${id ?? nothing}>
    ${appPicture(app.id)}<span class="qz-clip">${name}</span>
    ${
      expired
        ? html`<button class="app-pill-reconnect" @click=${reconnect}>Reconnect</button>`
        : guidance && guidance.tips.length > 0
          ? html`<button class="qz-tool is-small" aria-label="What to ask ${name}" @click=${show} @pointerenter=${show} @pointerleave=${() => tipsPopup.hideSoon()}>${icon('info-circle')}</button>`
          : nothing
    }
    <button class="qz-tool is-small" aria-label="Remove ${name}" @click=${remove}>${icon('x')}</button>
  </span>`;
}
