import { html, nothing } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import type { EditorController } from '../canvas/EditorController.ts';

const comfort = 'What you do now is kept, and goes to the others when the connection is back.';

/**
 * The notice that the window is disconnected from the others, or always will be; nothing while the failed saving or the banner over the
 * canvas says so.
 */
export function connectionState({ failedSaves }: EditorController): unknown {
  // A blank board goes to the trash as one leaves it.
  if (qz_main.derezBarController?.isLeaving) return nothing;
  const { refusal, socketDisconnected, banner, isSignedOut } = qz_main.rtc ?? {};
  // A user without access has fewer buttons in the bar, so there is room for the whole sentence.
  if (refusal) return html`<div class="editor-refusal">${problemSign('lock', refusal)}</div>`;
  // When the network is gone, what needs it is hidden at once, and so this sign shows at once.
  const isCut = socketDisconnected || (qz_main.OFFLINE && qz_main.rtc !== undefined);
  return isCut && failedSaves === 0 && !banner && !isSignedOut ? problemSign('wifi-off', 'Connection lost', comfort) : nothing;
}

/** A sign for a problem. Text for which the bar has no room stands in the tooltip. */
export const problemSign = (name: IconName, text: unknown, detail = String(text)): unknown =>
  html`<span class="editor-problem" role="status" title=${detail}>${icon(name)}<span class="qz-clip">${text}</span></span>`;
