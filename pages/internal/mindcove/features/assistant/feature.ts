import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { assistantFeature } from '#editor/features/assistant/feature.ts';
import type { Feature } from '#editor/features/Feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';

const controller = new Lazy('hvoController', async () => (await import('./BoardAssistant.ts')).BoardAssistant);
const { feature, toggle } = assistantFeature(controller, 'board');

/** Veka on a board, who is called from the end of the pill. */
export const boardAssistant: Feature = {
  ...feature,
  parts: {
    ...feature.parts,
    barMiddle: () => [html`<i class="qz-split"></i>`, launcher()],
    reviewTools: () => (qz_main.rtc ? launcher() : nothing),
  },
};

const launcher = () =>
  html`<button id="qzVekaLauncher" class="qz-btn is-plain" title="Ask AI (Ctrl + J)" aria-pressed=${qz_main.hvoController?.isOpen ?? false} @click=${toggle}>
    ${qz_main.hvoController?.isWorkingUnseen ? html`<i class="qz-spinner"></i>` : html`${icon('sparkles', 'large')}AI`}
  </button>`;
