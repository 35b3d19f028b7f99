/*
 * Makes the button that counts the waiting clips and toggles their card; its count label also
 * heads that card.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import type { QZ_ClipBoxController } from './QZ_ClipBoxController.ts';

export const countLabel = (count: number): string => `${count} ${count === 1 ? 'clip' : 'clips'}`;

/** The button that tells how many clips wait, and opens their card. */
export function clipsLauncher(box: QZ_ClipBoxController): unknown {
  const { rows, busy } = box;
  // Without clips there is no button at all, even if an import is still running; with them, a
  // running import disables it.
  if (rows.length === 0) return nothing;
  const label = busy ? 'Importing…' : countLabel(rows.length);
  return html`<button id="qzClipBoxLauncher" class="qz-btn is-plain clips-launcher" aria-haspopup="dialog" ?disabled=${busy} @click=${() => (box.isOpen ? box.close() : box.open())}>
    ${busy ? html`<i class="qz-spinner"></i>` : icon('scissors')}${label}
  </button>`;
}
