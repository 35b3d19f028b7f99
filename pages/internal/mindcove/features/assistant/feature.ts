import { html } from 'lit';
import { icon } from '../../../common/icons.ts';
import { assistant } from '../../../editor/features/assistant/feature.ts';
import type { Feature } from '../../../editor/features/Feature.ts';

const toggle = assistant.keys?.always?.['Ctrl+j'];

/** Veka on a board, who is called from the end of the pill. */
export const boardAssistant: Feature = {
  ...assistant,
  parts: {
    barMiddle: (editor) => html`<i class="qz-split"></i>
      <button id="qzVekaLauncher" class="qz-btn is-plain" title="Ask AI (Ctrl + J)" aria-pressed=${qz_main.hvoController?.isOpen ?? false} @click=${() => toggle?.(editor)}>
        ${qz_main.hvoController?.isWorkingUnseen ? html`<i class="qz-spinner"></i>` : html`${icon('sparkles', 'large')}AI`}
      </button>`,
  },
};
